// Takes a line's corrected spelling over into texts that have the same misspelt word.
import { literal } from '#shared/letters.ts';
import { bareWord, PARTICLES, splitParticle } from '#shared/particles.ts';

const wordsOf = (text: string) => text.split(/\s+/).map(bareWord).filter(Boolean);

/** The words in which two lines differ, without those that both begin and end with. */
export function changedWords(was: readonly string[], is: readonly string[]) {
  const shortest = Math.min(was.length, is.length);
  let head = 0;
  while (head < shortest && was[head] === is[head]) head += 1;
  let tail = 0;
  while (tail < shortest - head && was.at(-1 - tail) === is.at(-1 - tail)) tail += 1;
  return { head, tail, old: was.slice(head, was.length - tail), next: is.slice(head, is.length - tail) };
}

/** The first consonant of each syllable, and all other characters as they are. */
const frameOf = (word: string) => [...word].map((letter) => letter.normalize('NFD')[0]).join('');

/** In fewer letters, another word may look like a misspelt one: 산에 and 손에. */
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
  const isAlike = one === other || (one.length >= SURE_LETTERS && frameOf(one) === frameOf(other));
  if (!one || was.stem === is.stem || was.particle !== is.particle || !isAlike) return (text) => text;
  const misspelt = new RegExp(`(?<![\\p{L}\\p{N}])${literal(was.stem)}${WORD_END}`, 'gu');
  return (text) => text.replace(misspelt, () => is.stem);
}
