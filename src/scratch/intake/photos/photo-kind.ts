/** Determines the kind of a photo from its shape, its edges and its share of text. The text itself is never read. */
import type { Box } from '#geometry/crop-framing.ts';
import { clamp, positiveOr, roundTo } from '#shared/numbers.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { PhotoKind } from '#shared/scratch/read-types.ts';

/** A picture with a larger share of text is a banner or a detail picture. */
const TEXT_SHARE_MAX = 0.15;
/** A part of a detail picture is only used when its share of text is smaller than this. */
const SLICE_TEXT_MAX = 0.08;
const SCREEN_TEXT_MIN = 0.02;
/**
 * The text detector sometimes takes a bottle or a cup for a letter, and a field of grass for a line. Their boxes are larger
 * and higher than that of a line or a column of text, or thicker. `area` is a share of the picture, `thickness` one of its
 * longer side.
 */
const OBJECT = { area: 0.05, tallness: 1.5, thickness: 0.25 } as const;
/** An edge with less variance than this counts as a plain background. */
const PLAIN_EDGE = 0.02;
const SLICES_MAX = 6;
const SPANS_MAX = 12;
/** Ratios are height divided by width. */
const LONG_RATIO = 3;
const TEXT_DETAIL_RATIO = 2;
const SCREEN_RATIO = { min: 1.9, max: 2.4 };
const GRID = 100;

const PRESELECTED: readonly PhotoKind[] = ['product', 'lifestyle', 'screen'];

/** A 9:16 part of a long picture. Positions are shares of its height. */
export interface Span {
  top: number;
  bottom: number;
}

const tallness = ({ width, height }: Size) => positiveOr(height, 1) / positiveOr(width, 1);

export const isLong = (size: Size) => tallness(size) > LONG_RATIO;
export const isScreenShaped = (size: Size) =>
  tallness(size) >= SCREEN_RATIO.min && tallness(size) <= SCREEN_RATIO.max;

/** Measured on a grid, so that overlapping boxes count only once. */
export function textShareOf(boxes: readonly Box[]): number {
  const cells = new Uint8Array(GRID * GRID);
  const from = (edge: number) => clamp(Math.floor(edge * GRID), 0, GRID);
  const to = (edge: number) => clamp(Math.ceil(edge * GRID), 0, GRID);
  for (const { x, y, w, h } of boxes) {
    if (!(w > 0 && h > 0)) continue;
    for (let row = from(y); row < to(y + h); row += 1) {
      cells.fill(1, row * GRID + from(x), row * GRID + to(x + w));
    }
  }
  return roundTo(cells.reduce((sum, cell) => sum + cell, 0) / cells.length, 3);
}

function kindOf(size: Size, textShare: number, edgeVariance: number): PhotoKind {
  const isWordy = textShare > TEXT_SHARE_MAX;
  if (isScreenShaped(size) && textShare > SCREEN_TEXT_MIN) return 'screen';
  if (isLong(size) || (isWordy && tallness(size) > TEXT_DETAIL_RATIO)) return 'detail';
  if (isWordy) return 'banner';
  return edgeVariance < PLAIN_EDGE ? 'product' : 'lifestyle';
}

export function classifyPhoto(photo: Size & { boxes: readonly Box[]; edgeVariance?: number }) {
  const isObject = ({ w, h }: Box) => {
    const [width, height] = [w * photo.width, h * photo.height];
    const isThick = Math.min(width, height) > OBJECT.thickness * Math.max(photo.width, photo.height);
    return isThick || (w * h > OBJECT.area && tallness({ width, height }) > OBJECT.tallness);
  };
  const textShare = textShareOf(photo.boxes.filter((box) => !isObject(box)));
  const kind = kindOf(photo, textShare, photo.edgeVariance ?? 1);
  return { kind, textShare, pick: PRESELECTED.includes(kind) };
}

/**
 * Divides a long picture into 9:16 parts. When there are too many, evenly spread ones are returned, including the first
 * and the last.
 */
export function detailSpans(width: number, height: number): Span[] {
  const share = Math.min(1, (width * 16) / 9 / height);
  const count = Math.max(1, Math.floor(1 / share + 1e-9));
  const take = Math.min(count, SPANS_MAX);
  return Array.from({ length: take }, (_, index) => {
    const slot = take === count ? index : Math.round((index * (count - 1)) / (take - 1));
    return { top: slot * share, bottom: Math.min(1, (slot + 1) * share) };
  });
}

/**
 * Returns the parts with little text, each with its index in `detailSpans`. Parts without a list of boxes weren't
 * examined and are skipped.
 */
export function sliceDetail(
  picture: Size & { boxesPerSlice: readonly (readonly Box[] | null)[] },
): (Span & { position: number })[] {
  return detailSpans(picture.width, picture.height)
    .map((span, position) => ({ ...span, position }))
    .filter(({ position }) => {
      const boxes = picture.boxesPerSlice[position];
      return boxes && textShareOf(boxes) < SLICE_TEXT_MAX;
    })
    .slice(0, SLICES_MAX);
}

/**
 * A page lists its best pictures first. So half of the selection are the first ones, and the rest is a sample of the
 * others.
 */
export function spreadPick<Item>(list: readonly Item[], max = 10): Item[] {
  const room = Math.max(0, Math.floor(max));
  if (list.length <= room) return [...list];
  const first = Math.ceil(room / 2);
  const rest = list.slice(first);
  const want = room - first;
  const spread = Array.from({ length: want }, (_, k) => rest[Math.floor(((k + 0.5) * rest.length) / want)]!);
  return [...list.slice(0, first), ...spread];
}
