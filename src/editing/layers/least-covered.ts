import type { Box } from '#geometry/crop-framing.ts';
import { clamp, roundTo } from '#shared/numbers.ts';

const STEP = 0.002;

const shared = (from: number, size: number, otherFrom: number, otherSize: number) =>
  clamp(Math.min(from + size, otherFrom + otherSize) - Math.max(from, otherFrom), 0, 1);

/** Returns how much of the others a box covers, as a share of the frame. */
export const coveredArea = ({ x, y, w, h }: Box, others: readonly Box[]): number =>
  roundTo(
    others.reduce((sum, box) => sum + shared(x, w, box.x, box.w) * shared(y, h, box.y, box.h), 0),
    9,
  );

/** Returns the top edge between two heights at which a box covers least of the others, the nearest of equal ones. */
export function leastCoveredTop(box: Box, others: readonly Box[], top: number, bottom: number): number {
  const tops = Array.from({ length: Math.floor((bottom - top) / STEP) + 1 }, (_, step) => {
    const y = top + step * STEP;
    return { y, covered: coveredArea({ ...box, y }, others), way: Math.abs(y - box.y) };
  });
  const [best] = tops.sort((one, other) => one.covered - other.covered || one.way - other.way);
  return roundTo(best?.y ?? top, 3);
}
