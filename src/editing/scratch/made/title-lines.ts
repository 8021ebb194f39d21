// Lays out the words above a made video, so that they end where its pictures and cards begin.
import { getCaptionLineMeasure, layoutPhraseLines } from '#captions/caption-lines.ts';
import { breakCosts, TORN } from '#captions/korean-breaks.ts';
import type { TitleBlock } from '#shared/project/project-types.ts';
import { splitLabel } from '#shared/scratch/prices.ts';

/**
 * Width of a title line in caption characters. The first value fits every template's font, the second only some of
 * them.
 */
const ROOMS = [10.5, 14] as const;
/** The same for words that need more than two rows. They have smaller letters. */
const LONG_ROOMS = [
  { rows: 3, room: ROOMS[0] },
  { rows: 4, room: 12 },
  { rows: 5, room: 15 },
] as const;

/** How closely the two words belong together between which the lines break. */
function tearOf([first = '', second]: readonly string[]): number {
  const words = first.split(' ');
  return second ? breakCosts([...words, ...second.split(' ')])[words.length]! : 0;
}

/** Joins rows as they follow each other in the text. A Japanese one has no spaces. */
const joinedAsIn = (text: string, rows: readonly string[]) =>
  rows.reduce((joined, row) => (text.includes(joined + row) ? joined + row : `${joined} ${row}`), '');

type TitleLines = Pick<TitleBlock, 'line1' | 'line2'>;

/** Breaks a hook as captions are broken. A line wider than the title would be broken a second time. */
export function titleLinesOf(hook: string): TitleLines {
  const isWide = (line: string) => getCaptionLineMeasure(line) > ROOMS[0];
  const fitting = ROOMS.flatMap((room) => {
    const lines = layoutPhraseLines(hook, room, 2, true);
    return lines && !lines.every(isWide) ? [lines] : [];
  });
  const [least] = fitting.toSorted((one, other) => tearOf(one) - tearOf(other));
  const sound = fitting.find((lines) => tearOf(lines) < TORN) ?? least;
  if (sound) return { line1: sound[0], line2: sound[1] };

  for (const { rows, room } of LONG_ROOMS) {
    const lines = layoutPhraseLines(hook, room, rows, true);
    const half = Math.floor(rows / 2);
    if (!lines) continue;
    const [upper, lower] = [lines.slice(0, half), lines.slice(half)].map((part) => joinedAsIn(hook, part));
    return { line1: upper, line2: lower };
  }
  const [upper, lower] = splitLabel(hook);
  return { line1: upper, line2: lower };
}
