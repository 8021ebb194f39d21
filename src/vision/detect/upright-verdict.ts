import type { Rotation } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';

export const UPRIGHT_TURNS = [0, 90, 180, 270] as const;
export const UPRIGHT_MIN_TOTAL = 3;

/**
 * Returns the rotation that turns a source upright. Returns 0 in doubt, since a wrong suggestion is worse than none.
 */
export function uprightVerdict(counts: unknown, total: unknown): Rotation {
  const [straight, ...turned] = UPRIGHT_TURNS.map((turn) => asRecord(counts)?.[turn] as number);
  if (typeof total !== 'number' || straight! > 1) return 0;
  if (
    ![total, straight!, ...turned].every((count) => Number.isInteger(count) && count >= 0 && count <= total)
  )
    return 0;
  const [best = 0, second = 0] = turned.toSorted((one, other) => other - one);
  const isClear = best >= Math.max(UPRIGHT_MIN_TOTAL, total / 2) && second <= best / 2;
  return isClear ? UPRIGHT_TURNS[1 + turned.indexOf(best)]! : 0;
}
