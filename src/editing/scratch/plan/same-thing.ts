import { isAlike } from '#editing/proposals/hook-lines.ts';
import { withoutNumbers } from '#shared/scratch/prices.ts';
import type { ScratchPlanRequest } from '../asking/plan-request.ts';

type Material = ScratchPlanRequest['input'];
type Pictures = readonly { base64: string }[];

const areAlike = (one: string, other: string) => isAlike(withoutNumbers(one), withoutNumbers(other));
const isShared = (one: Pictures, other: Pictures) =>
  one.some(({ base64 }) => other.some((each) => each.base64 === base64));
const isEqual = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** Nothing is said by what only one of them has. */
const compared = <T>(one: T | undefined, other: T | undefined, fits: (one: T, other: T) => boolean) =>
  one === undefined || other === undefined ? [] : [fits(one, other)];

/**
 * Whether two materials are about the same thing. Whoever enters one again may leave out a photo or a price, mark the
 * photos in another way, or write another date.
 */
export function isSameThing(before: Material, now: Material): boolean {
  const found = [
    ...compared(before.text, now.text, areAlike),
    ...compared(before.product?.name, now.product?.name, areAlike),
    ...compared(before.link?.url, now.link?.url, isEqual),
    ...compared(before.doc?.name, now.doc?.name, areAlike),
    ...compared(before.photos, now.photos, isShared),
    ...compared(before.pages, now.pages, isShared),
    ...compared(before.videos, now.videos, isEqual),
  ];
  return found.length > 0 && found.every(Boolean);
}
