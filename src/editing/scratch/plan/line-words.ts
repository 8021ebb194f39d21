// Compares the words of a line with those of its edited version.
import { commonPairs } from '#shared/common-pairs.ts';
import { canFollow, splitParticle } from '#shared/particles.ts';

export interface Word {
  text: string;
  /** The text without its particle. */
  stem: string;
  particle: string;
}

/** Words without the marks around them. Amounts keep their signs: -5℃, 1/2컵, 3~5분. */
export const WORDS = /(?:(?<![\p{L}\p{N}])[-−](?=\d))?(?:[\p{L}\p{N}%℃°]|(?<=\d)[.,/:~+–-](?=\d))+/gu;
/** After one syllable or a digit, these may also be the end of the noun: 온도, 180도 and 3만. */
const MAY_END_NOUN = /^(?:.|.*\d)[도만로의]$/;

export function wordOf(text: string): Word {
  const { stem, particle } = splitParticle(text);
  const isWhole = MAY_END_NOUN.test(text) || !canFollow(stem, particle);
  return isWhole ? { text, stem: text, particle: '' } : { text, stem, particle };
}

export const wordsIn = (line: string): Word[] => (line.match(WORDS) ?? []).map(wordOf);
export const isAmount = (word: string): boolean => /\d/.test(word);

/** All amounts of a unit have the same sign, so that 5분 corresponds to 7분, not to 180도. */
export const signOf = ({ stem }: Word) => stem.replace(/\d[^\p{L}%℃°]*/gu, '0');

const isAlike = (one: Word, other: Word) =>
  isAmount(one.stem) ? isAmount(other.stem) : !one.particle === !other.particle;

/** Returns for each word of a line the one that stands in its place now, or undefined when that isn't sure. */
export function wordsNow(old: readonly Word[], own: readonly Word[]): (Word | undefined)[] {
  const [before, after] = [old.map(signOf), own.map(signOf)];
  const pairs = commonPairs(before, after);
  const now = old.map((): Word | undefined => undefined);
  for (const [at, place] of pairs) now[at] = own[place];
  // Of a unit that the line says more or less often now, only the same amount beside the same word surely corresponds.
  const timesOf = (signs: readonly string[], sign: string) => signs.filter((each) => each === sign).length;
  for (const [at, sign] of before.entries()) {
    if (!isAmount(sign) || timesOf(before, sign) === timesOf(after, sign)) continue;
    const isBeside = (place: number) =>
      after[place + 1] === before[at + 1] || (at > 0 && after[place - 1] === before[at - 1]);
    now[at] = own.find(({ stem }, place) => stem === old[at]!.stem && isBeside(place));
  }

  // When words have changed places, nothing tells which amount belongs to which of them.
  const isMoved = before.some((sign, at) => !now[at] && !isAmount(sign) && after.includes(sign));
  if (isMoved)
    return old.map((word, at) => (!isAmount(word.stem) && after.includes(before[at]!) ? word : undefined));
  // Another sentence corrects no words.
  if (pairs.length * 2 < old.length) return now;

  let [at, place] = [0, 0];
  for (const [nextAt, nextPlace] of [...pairs, [old.length, own.length] as const]) {
    const isCorrected = nextAt - at === nextPlace - place;
    for (; isCorrected && at < nextAt; at += 1, place += 1)
      if (isAlike(old[at]!, own[place]!)) now[at] = own[place];
    [at, place] = [nextAt + 1, nextPlace + 1];
  }
  return now;
}
