// Finds and replaces words of a title that a user names in a request.
import { literal } from '#shared/letters.ts';
import { PARTICLES, particleAfter } from '#shared/particles.ts';

const PARTICLE = `(${PARTICLES.join('|')})?`;

/** Finds words in a title, ignoring spaces and capitals. Returns null when they aren't in it. */
function mentionIn(title: string, words: string): RegExp | null {
  const letters = [...words.replace(/\s/g, '')];
  if (letters.length === 0) return null;
  const text = letters.map(literal).join('\\s*');
  const [before, after] = [letters[0]!, letters.at(-1)!].map((letter) => /[\p{L}\p{N}]/u.test(letter));
  const [starts, ends] = [
    before ? String.raw`(?<![\p{L}\p{N}])` : '',
    after ? String.raw`(?![\p{L}\p{N}])` : '',
  ];
  const whole = `${starts}${text}${PARTICLE}${ends}`;
  const part = String.raw`(?<!\d(?=\d))${text}(?!(?<=\d)\d)(?:${PARTICLE}(?![\p{L}\p{N}]))?`;
  // A single syllable must be a whole word, because it occurs inside too many others, as 음 does in 마음.
  const forms = /^[가-힣]$/.test(letters.join('')) ? [whole] : [whole, part];
  return forms.map((form) => new RegExp(form, 'giu')).find((form) => title.search(form) >= 0) ?? null;
}

export const standsIn = (title: string, words: string) => mentionIn(title, words) !== null;

/**
 * Replaces or removes words of a title. A particle behind them is adapted to the word that now comes before it. Returns
 * null when `from` isn't in the title.
 */
export function withTitleWords(title: string, from: string, to: string): string | null {
  const mention = mentionIn(title, from);
  if (!mention) return null;
  return title.replace(mention, (...found) => {
    const particle: string = found[1] ?? '';
    const before =
      to ||
      title.slice(
        0,
        found.find((each) => typeof each === 'number'),
      );
    return /[\p{L}\p{N}]$/u.test(before) ? to + particleAfter(before, particle) : to;
  });
}
