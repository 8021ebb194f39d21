// Takes a line's corrected spelling over into texts that have the same misspelt word.
import { changedWords } from '#shared/changed-words.ts';
import { literal } from '#shared/letters.ts';
import { bareWord, PARTICLES, splitParticle } from '#shared/particles.ts';

const wordsOf = (text: string) => text.split(/\s+/).map(bareWord).filter(Boolean);

/**
 * Vowels that sound alike today, which is why people mix them up: 찌게 and 찌개, 되요 and 돼요. So do 않 and 안 before a
 * consonant. Words that only look alike say something else: 있어요 and 없어요, 월요일 and 일요일.
 */
const SAME_SOUNDS = [
  [/[\u1162\u1164\u1166\u1168]/g, '\u1166'],
  [/[\u116b\u116c\u1170]/g, '\u1170'],
  [/\u11ad(?!\u110b)/g, '\u11ab'],
] as const;
const soundOf = (word: string) =>
  SAME_SOUNDS.reduce((letters, [sounds, one]) => letters.replace(sounds, one), word.normalize('NFD'));

/** In fewer letters, another word may sound like a misspelt one: 모레 and 모래. */
const SURE_LETTERS = 3;

const WORD_END = `(?=(?:${PARTICLES.join('|')})?(?![\\p{L}\\p{N}]))`;

/**
 * Returns the function that corrects a text along with its line. It changes only words that the line spells in another way
 * now: 안되요 and 안 돼요, 김치찌게 and 김치찌개, 할수 and 할 수.
 */
export function respellingOf(before: string, after: string): (text: string) => string {
  const { old, next } = changedWords(wordsOf(before), wordsOf(after));
  const [was, is] = [splitParticle(old.join(' ')), splitParticle(next.join(' '))];
  const [one, other] = [was.stem.replaceAll(' ', ''), is.stem.replaceAll(' ', '')];
  const isAlike = one === other || (one.length >= SURE_LETTERS && soundOf(one) === soundOf(other));
  if (!one || was.stem === is.stem || was.particle !== is.particle || !isAlike) return (text) => text;
  const misspelt = new RegExp(`(?<![\\p{L}\\p{N}])${literal(was.stem)}${WORD_END}`, 'gu');
  return (text) => text.replace(misspelt, () => is.stem);
}
