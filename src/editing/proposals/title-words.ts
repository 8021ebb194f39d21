// Tells of whom or of what a short sentence speaks.
import { roleOf, type WordRole } from '#captions/korean-words.ts';
import { bareWord, splitParticle } from '#shared/particles.ts';
import { FINAL, splitSyllable } from '#shared/syllables.ts';
import { hasHangul } from './search/search-words.ts';
import { namesThing } from './topic-words.ts';

/** What somebody does can be the subject, too: "남의 눈을 의식하고 사는 것은 …", "이치를 깨닫는게 …". */
export const DEED = /^(?:것은|것이|거는|건|게)$|[는은](?:것[은이]|거는|건|게)$/;
/** So many words tell enough without a noun: "망하는 걸 숨기는 거는 …". */
const DEED_WORDS = 3;
/** Before these verbs, a noun with 이 or 가 tells what somebody becomes or isn't: 부자가 되고 싶어요. */
export const COMPLETES = /^(?:[되된될됩됐돼]|아[니닌닙])/;
/** These say only that something is there or how it is, so that the sentence must also tell where or whose. */
const SAYS_LITTLE =
  /^(?:안 ?)?(?:있|없|많|적[어은습]|좋|나[쁘빠]|[크커]|작|필요|생[기겨긴깁]|따[르릅라]|나[요와]|납니다|다[르릅]|쉽|어[렵려]|힘[들듭]|괜찮|심[하해]|강[하해]|않|아니|[들듭든듦])/;
export const CONDITION = /(?:[가-힣]면|려면|때[는에]?|때마다|수록)[,]?$/;
export const OBLIGES = /야 ?(?:[돼되됩하해]|[합한])\S*$/;
/** Tells the viewer what to do. */
export const ADVISES = /(?:[가-힣](?<!계)세요|마라|[면서] ?안 ?(?:[돼되]요?|됩니다))$/;

export interface Word {
  text: string;
  role: WordRole;
  stem: string;
  isThing: boolean;
}
/** Verbs in the past have ㅆ before their last ending. 있 and 겠 do, too. */
export const isPast = (word: string) =>
  [...word].some((letter) => splitSyllable(letter)?.final === FINAL.ㅆ && !/[있겠]/.test(letter));
/** "결정을 하세요" is only "decide". */
const DOES = /^(?:안|못)?[하해했할합받](?!나)\S*$/;
/** Adverbs that end like a noun with its particle. */
const ADVERB_LIKE =
  /^(?:혹은|또는|저절로|억지로|의외로|주로|따로|바로|함부로|대체로|실제로|진짜로|정말로|때로|홀로|절대로|참으로|스스로|새로|별로|제대로|마음대로|그대로|[대위통관의]해서?는?)$/;
const NOUN_ROLES: readonly WordRole[] = ['topic', 'subject', 'object', 'case', 'linked', 'bare'];

export function wordsOf(title: string, nouns: ReadonlySet<string>): Word[] {
  const texts = title.split(' ');
  return texts.map((text, at): Word => {
    const bare = bareWord(text);
    const { stem, particle } = splitParticle(bare);
    const isKnown = nouns.has(stem.toLowerCase());
    const next = texts[at + 1] ?? '';
    const found = roleOf(text, texts[at - 1]);
    // 나가는 could be a topic, but not before a noun.
    const describes =
      found === 'topic' &&
      /는$/.test(bare) &&
      !isKnown &&
      (at === texts.length - 2 || NOUN_ROLES.includes(roleOf(next, text)));
    const role = ADVERB_LIKE.test(bare) ? 'adverb' : describes && !DEED.test(bare) ? 'modifier' : found;
    const isNoun = particle !== '' && NOUN_ROLES.includes(role) && !isPast(stem);
    const isDone = role === 'object' && at === texts.length - 2 && DOES.test(next);
    return {
      text,
      role,
      stem,
      isThing: (isKnown || isNoun) && role !== 'adverb' && !isDone && namesThing(stem),
    };
  });
}
export const thingsIn = (words: readonly Word[]) => [
  ...new Set(words.filter(({ isThing }) => isThing).map(({ stem }) => stem)),
];

/** Whether it says of whom or of what it speaks. */
export function tellsWho(title: string, words: readonly Word[]): boolean {
  // Other languages can't leave it out.
  if (!hasHangul(title)) return true;
  const named = words.map(({ text, role, isThing }, at) => {
    const before = words.slice(0, at);
    const isTold = before.some((earlier) => earlier.isThing);
    if (DEED.test(text)) return isTold || at >= DEED_WORDS;
    // "사람은" alone says nothing, but "커피 때문에 망한 사람은" does.
    const isDescribed = role === 'topic' && isTold && before.at(-1)!.role === 'modifier';
    return isDescribed || (isThing && !COMPLETES.test(words[at + 1]?.text ?? ''));
  });
  const has = (roles: readonly WordRole[], from = 0, to = words.length) =>
    words.some(({ role }, at) => at >= from && at < to && roles.includes(role) && named[at]);
  if (has(['topic']) || words.some(({ text }, at) => DEED.test(text) && named[at])) return true;
  if (ADVISES.test(title)) return has(['object', 'case', 'subject']);
  const isEnd = ({ text, role }: Word) => role === 'clause' || CONDITION.test(text);
  const last = words.slice(0, -1).findLastIndex(isEnd) + 1;
  // What is true under a condition is true of everybody. Only a duty is somebody's: "어른이 결정하면 따라야 돼요".
  if (last > 0 && CONDITION.test(words[last - 1]!.text) && named.slice(0, last).some(Boolean))
    return has(['subject', 'object'], last) || !(OBLIGES.test(title) && has(['subject']));
  const isPlaced = words.some(({ text, isThing }) => isThing && /에는?$/.test(text));
  return has(['subject'], last) && (isPlaced || !SAYS_LITTLE.test(words.at(-1)!.text));
}
