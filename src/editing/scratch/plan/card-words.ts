// Lets the words of a card follow its line: a ranking's 돈가스 must not stay when the line says 냉면 now.
import { bareWord, splitParticle } from '#shared/particles.ts';

const NUMERAL = /\d|^(?:한|두|세|네|다섯|여섯|일곱|여덟|아홉|열|스무)$/;

const stemsOf = (line: string) =>
  line
    .split(/\s+/)
    .map((word) => splitParticle(bareWord(word)).stem)
    .filter(Boolean);

/** Returns the words that differ, without those that both lines begin and end with. */
function changedWords(first: string, now: string): { old: string[]; own: string[]; kept: number } {
  const [old, own] = [stemsOf(first), stemsOf(now)];
  const shorter = Math.min(old.length, own.length);
  let [head, tail] = [0, 0];
  while (head < shorter && old[head] === own[head]) head += 1;
  while (tail < shorter - head && old.at(-1 - tail) === own.at(-1 - tail)) tail += 1;
  return {
    old: old.slice(head, old.length - tail),
    own: own.slice(head, own.length - tail),
    kept: head + tail,
  };
}

/**
 * Returns a card's label for an edited line. A corrected word is corrected on the card, too. The label is empty when the
 * line no longer says what the card says.
 */
export function labelAfterEdit(label: string, first: string, now: string): string {
  const { old, own, kept } = changedWords(first, now);
  const isShown = (word: string) => (word.length > 1 || /\d/.test(word)) && label.includes(word);
  const shown = old.filter(isShown);
  if (shown.length === 0) {
    // The card may say 8쪽 where the line says 여덟 쪽.
    const isRecounted = /\d/.test(label) && old.some((word) => NUMERAL.test(word));
    return isRecounted || old.length > kept ? '' : label;
  }
  if (old.length !== own.length || old.length > kept) return '';
  return old.reduce((words, word, at) => (isShown(word) ? words.replace(word, own[at]!) : words), label);
}
