// Titles a scene: with one of its own sentences where a stranger understands one, else with what it speaks of.
import { OPENING_WORD, roleOf } from '#captions/korean-words.ts';
import { lettersOf } from '#shared/letters.ts';
import { bareWord } from '#shared/particles.ts';
import { OPENERS } from '../script/speech-words.ts';
import { hookLineScore, isAlike } from './hook-lines.ts';
import { phrasesOf } from './phrases.ts';
import { countsOf, subjectOf, type Talk } from './scene-subject.ts';
import { hasHangul } from './search/search-words.ts';
import {
  advises,
  answersHimself,
  asksAgreement,
  asksTheRoom,
  beginsTorn,
  concludes,
  endsWithVerb,
  explains,
  goesOn,
  hesitates,
  isCourtesy,
  isFinished,
  isInQuote,
  isQuestion,
  meansMe,
  meansSomebody,
  points,
  prepares,
  tellsEvent,
} from './sentence-roles.ts';

interface Line {
  text: string;
  nouns: ReadonlySet<string>;
}
interface Headline {
  text: string;
  nouns: readonly string[];
  isPhrase: boolean;
  /** What the headline is worth in any scene. */
  score: number;
}
export interface TitledLine extends Line {
  headlines: readonly Headline[];
}

const MAX_CHARS = 30;
/** Latin letters are narrower than syllables. */
const MAX_LATIN_CHARS = 45;
const roomFor = (text: string) => (/^[\p{Script=Latin}\P{L}]*$/u.test(text) ? MAX_LATIN_CHARS : MAX_CHARS);
/** Fewer letters rarely tell what a scene is about. */
const FEWEST_LETTERS = 10;

/** A title needs no speaker and no exclamation in front. */
const NEEDLESS =
  /^(?:우?와[,!]*|저는|제가|나는|어쨌든|아무튼|하여튼|그냥|혹시|아니면|거기다|그렇죠|맞아요|즉|막|탁)$/;

/** Verbs that only join a noun to the next verb: 책을 통해서, 나를 위해. */
const VERB_AS_PARTICLE = /[통위대관의인비]해서?$/;

/** Ways to stress what was said. A title says it plainly. */
const STRESS: readonly [RegExp, string][] = [
  [/(?<=[가-힣]다) 이 ?말(?:이[에예]요|이야|입니다)$/, ''],
  [/(?<=[가-힣])단 ?말(?:이[에예]요|이야|입니다|이[죠지])$/, '다'],
];

/**
 * Shortens a sentence to a headline. What a Korean sentence says stands at its end, so whole clauses go from its
 * beginning until the rest can be read at a glance. The rest must begin with a noun. Returns an empty text when that is
 * impossible.
 */
function shorten({ text, nouns }: Line): string {
  const plain = STRESS.reduce(
    (rest, [tail, plainly]) => rest.replace(tail, plainly),
    text.replace(/[.,…。、]+$/, ''),
  );
  const words = plain.split(' ');
  const first = words.findIndex(
    (word) => !NEEDLESS.test(word) && !OPENING_WORD.test(word) && !OPENERS.has(bareWord(word)),
  );
  const beginsWell = (at: number) =>
    !VERB_AS_PARTICLE.test(words[at - 1]!) &&
    roleOf(words[at - 1]!, words[at - 2]) === 'clause' &&
    [...nouns].some((noun) => words[at]!.startsWith(noun));
  for (let at = first; at >= 0 && at < words.length; at++) {
    const title = words.slice(at).join(' ');
    if (title.length <= roomFor(title) && (at <= first || beginsWell(at))) return title;
  }
  return '';
}

const SENTENCE_GAP = /(?<=[.?!…]["'”’]?)\s+/;

/** What somebody does can be the subject, too: "남의 눈을 의식하고 사는 것은 …". */
const DEED = /^(?:것은|것이|건|게)$/;
/** Before this verb, a noun with 이 or 가 tells what somebody becomes: 부자가 되고 싶어요. */
const COMPLETES = /^[되된될됩됐돼]/;
function namesSubject(title: string, nouns: ReadonlySet<string>): boolean {
  // Other languages can't leave it out.
  if (!hasHangul(title)) return true;
  const words = title.split(' ');
  const isNamed = (word: string) => [...nouns].some((noun) => word.startsWith(noun));
  return words.some((word, at) =>
    DEED.test(word)
      ? words.slice(0, at).some(isNamed)
      : ['topic', 'subject'].includes(roleOf(word, words[at - 1])) &&
        isNamed(word) &&
        !COMPLETES.test(words[at + 1] ?? ''),
  );
}

/** More than all else can be worth: a viewer can't know what is meant. */
const POINTLESS = 12;
const SHORT_ANSWER = 10;
const isReplyOfRoom = (text: string) => text !== '' && (isQuestion(text) || text.length < SHORT_ANSWER);

/** Returns the whole sentences of a line that are understood alone and short enough for a title. */
function statementsOf({ text, nouns }: Line, next: string): Headline[] {
  return (
    text
      .split(SENTENCE_GAP)
      // Who asks twice in a row, or gets a short answer, speaks to those in the room.
      .filter((part, at, parts) => !isQuestion(part) || !isReplyOfRoom(parts[at + 1] ?? next))
      .filter((part) => isFinished(part) && endsWithVerb(part) && !/^아니면 /.test(part))
      .filter((part) => !prepares(part) && !asksAgreement(part) && !isCourtesy(part))
      .map((part) => ({ part, title: shorten({ text: part, nouns }) }))
      .filter(({ title }) => title !== '' && !isInQuote(title))
      .map(({ part, title }) => ({
        text: title,
        isPhrase: false,
        nouns: [...nouns].filter((noun) => title.includes(noun)),
        score:
          2 +
          Math.min(2, (hookLineScore(title)?.score ?? 0) / 2) +
          (concludes(title) ? 1 : 0) -
          (goesOn(title) ||
          points(title) ||
          beginsTorn(title, nouns) ||
          asksTheRoom(title) ||
          answersHimself(title) ||
          hesitates(title)
            ? POINTLESS
            : 0) -
          (meansSomebody(title) ? 4 : 0) -
          (meansMe(title) ? 2 : 0) -
          (tellsEvent(title) ? 2 : 0) -
          (explains(title) ? 4 : 0) -
          (namesSubject(title, nouns) || advises(title) ? 0 : 3) -
          Math.max(0, FEWEST_LETTERS - lettersOf(title).length) -
          (part.length > roomFor(part) ? 1 : 0),
      }))
  );
}

export const headlinesOf = (line: Line, next = ''): Headline[] => [
  ...statementsOf(line, next),
  ...phrasesOf(line.text, line.nouns).map((phrase) => ({
    ...phrase,
    isPhrase: true,
    score: phrase.hasVerb ? 1.5 : 0,
  })),
];

/** What somebody is told to have said: "담배는 몸에 해롭습니다" */
const QUOTED = /["“‘']([^"“”‘’']+)["”’']/g;

/**
 * Returns what a line asks, and what somebody in it says, if a stranger understands it. The answer isn't needed: it is what
 * the viewer stays for.
 */
function askedOrSaid({ text, nouns }: Line): { text: string; nouns: readonly string[] }[] {
  const quoted = [...text.matchAll(QUOTED)].flatMap(([, said]) => said!.split(SENTENCE_GAP));
  const asked = text.split(SENTENCE_GAP).filter(isQuestion);
  return [...asked, ...quoted]
    .filter((part) => isFinished(part) && (part.endsWith('?') || endsWithVerb(part)))
    .filter(
      (part) =>
        ![goesOn, points, asksTheRoom, answersHimself, hesitates, meansSomebody, isCourtesy].some((is) =>
          is(part),
        ),
    )
    .map((part) => shorten({ text: part, nouns }))
    .filter((title) => lettersOf(title).length >= FEWEST_LETTERS && !isInQuote(title))
    .map((title) => ({ text: title, nouns: [...nouns].filter((noun) => title.includes(noun)) }))
    .filter(
      (title) => title.nouns.length > 0 && namesSubject(title.text, nouns) && !beginsTorn(title.text, nouns),
    );
}

/** Headlines of less are shown only when a scene has nothing else to name. */
const CLEAR_SCORE = 4;
const PHRASE_SCORE = 3;
/** Still better than two nouns. */
const FAIR_SCORE = 1;
/** What a title is worth that only names what the scene speaks of. */
export const NAMES_SUBJECT = -7;

/**
 * Returns the title that tells best what the scene is about, but none of those that other scenes have. `worth` tells how
 * well a stranger understands it.
 */
export function sceneTitle(
  scene: readonly TitledLine[],
  talk: Talk,
  taken: readonly string[] = [],
): { title: string; worth: number } {
  const opening = scene[0]!;
  const counts = countsOf(scene);
  const aboutness = (nouns: readonly string[]) =>
    nouns.length === 0 ? -6 : nouns.reduce((sum, noun) => sum + Math.min(3, counts.get(noun) ?? 0), 0);
  const headlines = scene
    .flatMap((line) => line.headlines.map((headline) => ({ ...headline, line })))
    .filter(({ text }) => !taken.includes(text))
    .map(({ text, nouns, score, isPhrase, line }) => {
      const repeats = line === opening || isAlike(text, opening.text);
      return { text, isPhrase, repeats, own: score, score: score + Math.min(6, aboutness(nouns)) };
    })
    .toSorted((one, other) => other.score - one.score);
  const heard = scene
    .flatMap(askedOrSaid)
    .filter(({ text }) => !taken.includes(text))
    .toSorted((one, other) => aboutness(other.nouns) - aboutness(one.nouns));
  const statements = headlines.filter(({ isPhrase }) => !isPhrase);
  // The first sentence shows as a caption while the title stands above it, so another one goes first.
  const clear = statements.filter(({ score }) => score >= CLEAR_SCORE);
  const statement = clear.find(({ repeats }) => !repeats) ?? clear[0];
  if (statement)
    return {
      title: statement.text,
      worth: statement.repeats ? 0 : Math.min(3, statement.score - CLEAR_SCORE) / 2,
    };
  if (heard[0]) return { title: heard[0].text, worth: -2 };
  const fair = statements.find(({ score }) => score >= FAIR_SCORE);
  if (fair) return { title: fair.text, worth: -4 };
  const phrase = headlines.find(({ isPhrase, score }) => isPhrase && score >= PHRASE_SCORE);
  if (phrase) return { title: phrase.text, worth: -5 };
  const subject = subjectOf(scene, talk, taken);
  if (subject) return { title: subject, worth: NAMES_SUBJECT };
  // In a short talk hardly any noun is said twice, so only the sentence itself counts.
  const [plain] = statements.toSorted(
    (one, other) => Number(one.repeats) - Number(other.repeats) || other.own - one.own,
  );
  if (plain) return { title: plain.text, worth: -8 };
  const room = opening.text.slice(0, roomFor(opening.text));
  const isWhole = room === opening.text;
  const title = isWhole ? room : `${room.slice(0, Math.max(room.lastIndexOf(' '), room.length / 2))}…`;
  return { title, worth: -9 };
}
