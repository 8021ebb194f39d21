// Finds what could stand above a scene: sentences that a stranger understands, what the speaker gives the reason of, and
// what is asked of him. A headline must be certain: one that leaves out who or what is meant, or that the speaker takes
// back at once, costs more than a clever one wins.
import { roleOf } from '#captions/korean-words.ts';
import { lettersOf } from '#shared/letters.ts';
import { particleAfter, splitParticle } from '#shared/particles.ts';
import { FINAL, splitSyllable } from '#shared/syllables.ts';
import { sentencesIn } from '../script/speech.ts';
import { clearnessOf, FEWEST_LETTERS, isAdded, isUnclear, type Line, type Said } from './clear-sentences.ts';
import { phrasesOf } from './phrases.ts';
import { plainly, shorten } from './plain-sentences.ts';
import {
  advertises,
  asksAgreement,
  asksTheRoom,
  asksWhat,
  beginsTorn,
  endsWithVerb,
  isCourtesy,
  isFinished,
  isQuestion,
  meansMe,
  prepares,
} from './sentence-roles.ts';
import { COMPLETES, tellsWho, thingsIn, wordsOf } from './title-words.ts';

export interface Headline {
  text: string;
  /** What it speaks of. */
  things: readonly string[];
  kind: 'says' | 'why' | 'asks' | 'names';
  /** What the headline is worth in any scene. */
  score: number;
}

type Spoken = Omit<Said, 'title' | 'words'>;

/**
 * Puts what the speaker adds back to its place: "아이들이 눈치를 봐요, 아빠 없음에 대해서." A place or time may as well begin
 * another thought: "그런데 친구 집에서."
 */
function withAdded(said: Spoken): Spoken {
  const { part, after = '' } = said;
  const added = plainly(after);
  const isPart = isAdded(after) && /에 대해서?$/.test(added) && after.startsWith(added) && !isUnclear(added);
  return isPart ? { ...said, part: `${added} ${shorten(part)}`, after: '' } : said;
}

/** Whole sentences that are short enough. */
function says(said: Spoken): Headline[] {
  const { part, after, nouns } = withAdded(said);
  if (isQuestion(part) || asksAgreement(part) || asksTheRoom(part) || /^아니면 /.test(part)) return [];
  if (!isFinished(part) || !endsWithVerb(part) || prepares(part) || isCourtesy(part) || advertises(part))
    return [];
  const title = shorten(part);
  if (!title) return [];
  const words = wordsOf(title, nouns);
  const score = clearnessOf({ part, after, nouns, title, words });
  return [{ text: title, kind: 'says', things: thingsIn(words), score }];
}

/** What follows from a reason: "그래서 절을 하는 거예요", "이해받으려고 하기 때문에 스트레스를 받는 거예요". */
const REASONED = /^(?:.*때문에,?|그래서|그러니까) (.+)$/;
const RESULT = /^(.*[가-힣][는은한된간온난] ?)(?:거|것이?)(?:[예에]요|야|[죠지]요?|입니다)$/;
/** 는다 and ㄴ다 before a noun are 는: 나빠진다 becomes 나빠지는. */
function beforeNoun(clause: string): string {
  if (/는다$/.test(clause)) return clause.slice(0, -1);
  const verb = /다$/.test(clause) ? splitSyllable(clause.at(-2)) : null;
  if (verb?.final !== FINAL.ㄴ) return '';
  const open = String.fromCharCode(clause.charCodeAt(clause.length - 2) - FINAL.ㄴ);
  return `${clause.slice(0, -2)}${open}는`;
}
/** A topic inside of a description becomes its subject: "현대인은" is "현대인이". */
function withSubject(clause: string): string {
  const words = clause.split(' ');
  const topic = words.findIndex(
    (word, at) => at < words.length - 1 && roleOf(word, words[at - 1]) === 'topic',
  );
  if (topic < 0) return clause;
  const { stem } = splitParticle(words[topic]!);
  return words.with(topic, stem + particleAfter(stem, '이')).join(' ');
}
const MOST_WHY_CHARS = 24;
/** Names what the speaker gives the reason of: "절을 하는 이유". */
function why({ part, nouns }: Spoken): Headline[] {
  const [, result = ''] = plainly(part).match(REASONED) ?? [];
  // A plain 다 is mostly somebody else's thought, unless the speaker stresses it.
  const isStressed = !/다[.]?$/.test(part);
  const clause = (result.match(RESULT)?.[1] ?? (isStressed ? beforeNoun(result) : '')).trim();
  const title = `${withSubject(clause)} 이유`;
  const words = wordsOf(title, nouns);
  const isWhole = words.some(
    ({ role, isThing }, at) =>
      ['subject', 'object'].includes(role) && isThing && !COMPLETES.test(words[at + 1]!.text),
  );
  if (!clause || !isWhole || isUnclear(title) || beginsTorn(title, nouns)) return [];
  if (/[다라냐자]는 이유$/.test(title) || title.length > MOST_WHY_CHARS) return [];
  return [{ text: title, kind: 'why', things: thingsIn(words), score: 5 }];
}

const ASKS_HOW = /(?:^|\s)(?:왜|어떻게)(?=\s)/;
const ASKS_ALL = /(?:까요|나요|[은인한된던건운른간]가요|습니까|[됩합입]니까|려면)\?$/;
/** Asks what everybody may, must or should do: "영수증은 꼭 모아야 하나요?" */
const ASKS_RULE = /(?:[야도] ?|면 ?(?:안 ?)?)[되돼된될하할해]\S*[요까]\?*$/;
const SHORT_ANSWER = 10;
/** What somebody asks. A viewer of the scene wants to hear the answer. */
function asks({ part, after, nouns }: Spoken): Headline[] {
  if (!isQuestion(part) || (!asksWhat(part) && !ASKS_ALL.test(part))) return [];
  const isAnswered = !!after && !isQuestion(after) && after.length >= SHORT_ANSWER;
  const title = shorten(part);
  const words = wordsOf(title, nouns);
  const things = thingsIn(words);
  const isOfAll =
    ASKS_RULE.test(title) &&
    words.some(({ role, isThing }) => isThing && role !== 'case' && role !== 'linked');
  if (lettersOf(title).length < FEWEST_LETTERS || !(isOfAll || tellsWho(title, words))) return [];
  // What a guest did is clear only to those who know him.
  if (/셨\S*\?$|실 \S+ 있\S*\?$/.test(title) || (things.length < 2 && !isOfAll && !ASKS_HOW.test(title)))
    return [];
  if (isUnclear(title) || meansMe(title) || asksTheRoom(title) || beginsTorn(title, nouns)) return [];
  const asked = /[까냐요]$/.test(title) ? `${title}?` : title;
  return [{ text: asked, kind: 'asks', things, score: isAnswered ? 4 : 1 }];
}

export function headlinesOf({ text, nouns }: Line, next = ''): Headline[] {
  const parts = sentencesIn(text);
  const sentences = parts.flatMap((part, at) => {
    const said = { part, nouns, after: parts[at + 1] ?? sentencesIn(next)[0]! };
    return [...says(said), ...why(said), ...asks(said)];
  });
  // A noun only names something: "불이 켜지는 소리" doesn't tell what the scene says about it.
  const phrases = phrasesOf(text, nouns).map(
    ({ text: title, nouns: things }): Headline => ({ text: title, things, kind: 'names', score: -3 }),
  );
  return [...sentences, ...phrases];
}
