/** Finds what is said in a speech in a copy of it that begins later, because its user has cut away the beginning. */
import { median } from './numbers.ts';
import { roundSeconds, type SourceSpan } from './project/project-types.ts';

export type SaidLine = SourceSpan & { text: string };

/** How far apart the same line may be in both, beside the seconds that were cut away. */
const SAME_WITHIN_SEC = 1;
/** How much of the copy must be known, and how much of the earlier speech it must still have. */
const LEAST_SHARE = { known: 0.75, left: 0.5 };

/**
 * Returns what tells where a stretch of the earlier speech lies in its copy. It gives null for a stretch that isn't all
 * there. Null for another speech.
 */
export function placeInCopy(
  earlier: readonly SaidLine[],
  copy: readonly SaidLine[],
): ((span: SourceSpan) => SourceSpan | null) | null {
  const startOf = new Map(copy.map(({ text, start }) => [text, start]));
  const moves = earlier.flatMap(({ text, start }) => (startOf.has(text) ? startOf.get(text)! - start : []));
  // Most speeches are others, and comparing all lines would take long.
  if (moves.length < LEAST_SHARE.left * earlier.length) return null;
  const later = median(moves);
  const isThere = ({ text, start }: SaidLine) =>
    copy.some((line) => Math.abs(line.start - start - later) <= SAME_WITHIN_SEC && line.text === text);
  const there = new Set(earlier.filter(isThere));
  if (there.size < LEAST_SHARE.known * copy.length || there.size < LEAST_SHARE.left * earlier.length)
    return null;
  return ({ start, end }) => {
    const said = earlier.filter((line) => line.start < end && line.end > start);
    if (said.length === 0 || !said.every((line) => there.has(line))) return null;
    return { start: Math.max(0, roundSeconds(start + later)), end: roundSeconds(end + later) };
  };
}
