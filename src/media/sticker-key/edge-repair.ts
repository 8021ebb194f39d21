/**
 * Repairs the edge of a sticker, where the colours of subject and background are mixed. Each such pixel gets the colour
 * of the subject beside it.
 */
import { clamp } from '#shared/numbers.ts';
import {
  alongOf,
  colourAt,
  despill,
  KEY_ALONG,
  type Key,
  lumaOf,
  type Pixels,
  type Rgb,
  toByte,
} from './key-colour.ts';

// Distances between colours, in steps of 0 to 255.
/** A pixel farther than this from the line between background and subject colour is no mix of the two. */
const MIX_RESIDUAL = 72;
/** When the subject's colour is closer than this to the background's, mixes can't be measured. */
const MIX_MIN_SPAN = 60;
/** With at least this share of background colour, a pixel counts as a mix even off the line. */
const MIX_KEY_SHARE = 0.3;
const MIX_LUMA = 20;
/** A pixel this similar to the subject beside it belongs to the subject. */
const TWIN_RGB = 30;

// Distances from the background, in pixels.
/** Up to this distance the background's colour may have spilled into the subject. */
const SPILL_BAND = 2.5;
/** From this distance on, the subject's colour is clean. */
const REF_FROM = 2.55;
const RIM_LOOK = 3;
const RING_LOOK = 4;

const UNMIX_FROM_ALPHA = 64;
export const SOLID_ALPHA = 250;

const minus = (one: Rgb, other: Rgb): Rgb => [one[0] - other[0], one[1] - other[1], one[2] - other[2]];
const dot = (one: Rgb, other: Rgb) => one[0] * other[0] + one[1] * other[1] + one[2] * other[2];

/**
 * Returns how much of a colour comes from the subject, and how far the colour lies off the line between background and
 * subject.
 */
function mixOf(own: Rgb, subject: Rgb, key: Rgb): { alpha: number; off: number } | null {
  const [line, way] = [minus(subject, key), minus(own, key)];
  if (Math.hypot(...line) < MIX_MIN_SPAN) return null;
  const share = clamp(dot(way, line) / dot(line, line), 0, 1);
  const off = Math.hypot(...way.map((step, channel) => step - share * line[channel]!));
  return { alpha: Math.round(share * 255), off };
}

/** Returns the alpha of an opaque edge pixel that is really a mix, or null when it is none. */
function mixedEdge(own: Rgb, subject: Rgb, key: Key): number | null {
  const mix = mixOf(own, subject, key.color);
  if (!mix || (mix.off > MIX_RESIDUAL && alongOf(own, key.name) < MIX_KEY_SHARE * KEY_ALONG)) return null;
  const [luma, ends] = [lumaOf(own), [lumaOf(key.color), lumaOf(subject)]];
  const isBetween = luma >= Math.min(...ends) - MIX_LUMA && luma <= Math.max(...ends) + MIX_LUMA;
  return isBetween && mix.alpha < SOLID_ALPHA ? mix.alpha : null;
}

/** Returns the colour that results in `own` when it covers the background with this alpha. */
function unmix(own: Rgb, alpha: number, key: Rgb): Rgb {
  const cover = alpha / 255;
  const channel = (index: 0 | 1 | 2) => toByte((own[index] - (1 - cover) * key[index]) / cover);
  return [channel(0), channel(1), channel(2)];
}

/** `keyed` already has its alpha and is not changed. `background` marks the pixels that were removed. */
export function repairEdges(
  { rgba: keyed, width, height }: Pixels,
  background: Uint8Array,
  key: Key,
): Uint8Array {
  const alphaAt = (pixel: number) => keyed[4 * pixel + 3]!;

  /** Visits the surrounding pixels row by row, with the square of their distances. */
  function eachAround(pixel: number, reach: number, visit: (other: number, distance2: number) => void): void {
    const [x, y] = [pixel % width, Math.floor(pixel / width)];
    for (let row = Math.max(0, y - reach); row <= Math.min(height - 1, y + reach); row += 1) {
      for (let column = Math.max(0, x - reach); column <= Math.min(width - 1, x + reach); column += 1) {
        visit(row * width + column, (row - y) ** 2 + (column - x) ** 2);
      }
    }
  }

  // Inner background pixels are skipped, because the nearest background always touches the subject.
  const edgeDistance = Float32Array.from(background, (mark) => (mark ? 0 : Number.POSITIVE_INFINITY));
  for (let pixel = 0; pixel < background.length; pixel += 1) {
    const isInner =
      background[pixel - 1] &&
      background[pixel + 1] &&
      background[pixel - width] &&
      background[pixel + width];
    if (!background[pixel] || isInner) continue;
    eachAround(pixel, Math.floor(REF_FROM), (other, distance2) => {
      edgeDistance[other] = Math.min(edgeDistance[other]!, Math.sqrt(distance2));
    });
  }

  /** Returns the clean colours around a pixel, the nearest first. */
  function referencesOf(pixel: number, reach: number): Rgb[] {
    const found: { other: number; distance2: number }[] = [];
    eachAround(pixel, reach, (other, distance2) => {
      if (alphaAt(other) === 255 && edgeDistance[other]! >= REF_FROM) found.push({ other, distance2 });
    });
    return found
      .sort((one, next) => one.distance2 - next.distance2)
      .map(({ other }) => colourAt(keyed, other));
  }

  function repairClear(pixel: number, own: Rgb, alpha: number): [Rgb, number] {
    const [subject] = alpha > 0 && background[pixel] ? referencesOf(pixel, RING_LOOK) : [];
    if (!subject)
      return [despill(alpha >= UNMIX_FROM_ALPHA ? unmix(own, alpha, key.color) : own, key.name), alpha];
    return [despill(subject, key.name), Math.min(alpha, mixOf(own, subject, key.color)?.alpha ?? alpha)];
  }

  function repairRim(pixel: number, own: Rgb): [Rgb, number] {
    const references = referencesOf(pixel, RIM_LOOK);
    const [subject] = references;
    if (!subject) return [own, 255];
    const isTwin = references.some((each) => Math.hypot(...minus(each, own)) <= TWIN_RGB);
    const alpha = isTwin ? null : mixedEdge(own, subject, key);
    if (alpha !== null) return [despill(alpha === 0 ? own : subject, key.name), alpha];
    // The subject itself may contain some of the background's colour, which must stay.
    const keep = Math.max(0, ...references.map((each) => alongOf(each, key.name)));
    return [despill(own, key.name, keep), 255];
  }

  const repaired = new Uint8Array(keyed);
  for (let pixel = 0; pixel < background.length; pixel += 1) {
    const alpha = alphaAt(pixel);
    if (alpha === 255 && (background[pixel] || edgeDistance[pixel]! > SPILL_BAND)) continue;
    const own = colourAt(keyed, pixel);
    const [colour, newAlpha] = alpha < 255 ? repairClear(pixel, own, alpha) : repairRim(pixel, own);
    repaired.set(colour, 4 * pixel);
    repaired[4 * pixel + 3] = newAlpha;
  }
  return repaired;
}
