import { isAlike } from '#editing/proposals/hook-lines.ts';
import { withoutNumbers } from '#shared/scratch/prices.ts';
import type { ScratchPlanRequest } from '../asking/plan-request.ts';

type Material = ScratchPlanRequest['input'];
type Pictures = readonly { base64: string }[];

const areAlike = (one: string, other: string) => isAlike(withoutNumbers(one), withoutNumbers(other));
const isShared = (one: Pictures, other: Pictures) =>
  one.some(({ base64 }) => other.some((each) => each.base64 === base64));

type Link = NonNullable<Material['link']>;
/** Shops add to the address how a visitor has come. */
const placeOf = ({ url }: Link) => url.replace(/^https?:\/\/(?:www\.|m\.)?|[?#].*/g, '');
/** What an address asks for can also name the product, which then has another title. */
const isSameLink = (one: Link, other: Link) =>
  one.url === other.url || (placeOf(one) === placeOf(other) && one.title === other.title);

type Document = NonNullable<Material['doc']>;
/** A file may have been renamed, or corrected and saved anew. */
const isSameDocument = (one: Document, other: Document) =>
  one.name === other.name ||
  (one.text && other.text ? areAlike(one.text, other.text) : one.pdf !== undefined && one.pdf === other.pdf);

type Videos = NonNullable<Material['videos']>;
const timesIn = ({ seconds, clips }: Videos[number]) =>
  JSON.stringify([seconds, clips.map(({ start, end }) => [start, end])]);
const isVideoShared = (one: Videos, other: Videos) =>
  one.some((video) => other.some((each) => timesIn(each) === timesIn(video)));

/** Nothing is said by what only one of them has. */
const compared = <T>(one: T | undefined, other: T | undefined, fits: (one: T, other: T) => boolean) =>
  one === undefined || other === undefined ? [] : [fits(one, other)];

/**
 * Whether two materials are about the same thing. Whoever enters one again may leave out a photo or a price, mark the
 * photos in another way, write another date, or copy the link from an advertisement.
 */
export function isSameThing(before: Material, now: Material): boolean {
  const found = [
    ...compared(before.text, now.text, areAlike),
    ...compared(before.product?.name, now.product?.name, areAlike),
    ...compared(before.link, now.link, isSameLink),
    ...compared(before.doc, now.doc, isSameDocument),
    ...compared(before.photos, now.photos, isShared),
    ...compared(before.pages, now.pages, isShared),
    ...compared(before.videos, now.videos, isVideoShared),
  ];
  return found.length > 0 && found.every(Boolean);
}
