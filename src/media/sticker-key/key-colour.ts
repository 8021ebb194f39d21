/**
 * Compares colours in BT.601 chroma. Whether a pixel matches the background depends on its hue and strength, not on its
 * brightness.
 */
import { clamp } from '#shared/numbers.ts';

export type Rgb = readonly [number, number, number];
export type KeyName = 'green' | 'magenta';

/** Distances are measured in the Cb-Cr plane. The server checks a sticker's border with the same first five values. */
export const STICKER_LIMITS = {
  /** Width of the border, and margin of the final cut, as a share of the shorter side. */
  band: 0.02,
  minBand: 2,
  /** The border's colour must be at least this close to pure green or magenta. */
  keyNear: 0.12,
  /** From this distance on, a pixel belongs to the subject. */
  outer: 0.22,
  /** At least this share of the border must be background. */
  bandShare: 0.85,
  /** Up to this distance, a background pixel becomes fully transparent. */
  inner: 0.11,
  /** Enclosed patches of at least this share of the picture count as background. */
  island: 0.001,
  minSubject: 0.05,
  /** At most this share of the visible pixels may be half transparent. */
  maxSoft: 0.25,
  /** A pixel with more alpha than this counts as visible. */
  cropAlpha: 8,
  maxPixels: 4096 * 4096,
} as const;

const cbOf = (r: number, g: number, b: number) => (-0.168736 * r - 0.331264 * g + 0.5 * b) / 255;
const crOf = (r: number, g: number, b: number) => (0.5 * r - 0.418688 * g - 0.081312 * b) / 255;
export const lumaOf = ([r, g, b]: Rgb) => 0.299 * r + 0.587 * g + 0.114 * b;
export const toByte = (value: number) => clamp(Math.round(value), 0, 255);

const KEY_CHROMA: Record<KeyName, { cb: number; cr: number }> = {
  green: { cb: cbOf(0, 255, 0), cr: crOf(0, 255, 0) },
  magenta: { cb: cbOf(255, 0, 255), cr: crOf(255, 0, 255) },
};
/** Length of the vector of pure green or magenta in the Cb-Cr plane. */
export const KEY_ALONG = Math.hypot(KEY_CHROMA.green.cb, KEY_CHROMA.green.cr);

export function keyDistance(r: number, g: number, b: number, key: KeyName): number {
  const { cb, cr } = KEY_CHROMA[key];
  return Math.sqrt((cbOf(r, g, b) - cb) ** 2 + (crOf(r, g, b) - cr) ** 2);
}

/** Returns a value above 0 when the background's colour is mixed into this one. */
export function alongOf([r, g, b]: Rgb, key: KeyName): number {
  const { cb, cr } = KEY_CHROMA[key];
  return (cbOf(r, g, b) * cb + crOf(r, g, b) * cr) / KEY_ALONG;
}

/** Reduces the background's share of a colour to `keep`, and leaves its brightness unchanged. */
export function despill(colour: Rgb, key: KeyName, keep = 0): Rgb {
  const excess = (alongOf(colour, key) - keep) / KEY_ALONG;
  if (excess <= 0) return colour;
  const y = lumaOf(colour);
  const cb = 255 * (cbOf(...colour) - excess * KEY_CHROMA[key].cb);
  const cr = 255 * (crOf(...colour) - excess * KEY_CHROMA[key].cr);
  return [toByte(y + 1.402 * cr), toByte(y - 0.344136 * cb - 0.714136 * cr), toByte(y + 1.772 * cb)];
}

/** Four bytes per pixel, with rows from top to bottom. */
export interface Pixels {
  rgba: Uint8Array;
  width: number;
  height: number;
}

export const colourAt = (rgba: Uint8Array, pixel: number): Rgb => [
  rgba[4 * pixel]!,
  rgba[4 * pixel + 1]!,
  rgba[4 * pixel + 2]!,
];

export interface Key {
  name: KeyName;
  /** The background's real colour, which is rarely pure green or magenta. */
  color: Rgb;
}

/** Returns null unless nearly the whole border has one background colour. */
export function readKey({ rgba, width, height }: Pixels): Key | null {
  const { band, minBand, keyNear, outer, bandShare } = STICKER_LIMITS;
  const shorter = Math.min(width, height);
  const depth = Math.min(Math.max(minBand, Math.round(shorter * band)), Math.floor(shorter / 2));
  const border: Rgb[] = [];
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      if (Math.min(x, y, width - 1 - x, height - 1 - y) < depth) border.push(colourAt(rgba, y * width + x));
    }
  }
  if (border.length === 0) return null;
  const median = (channel: 0 | 1 | 2) =>
    Uint8Array.from(border, (each) => each[channel]).sort()[border.length >> 1]!;
  const color: Rgb = [median(0), median(1), median(2)];
  const name = keyDistance(...color, 'magenta') < keyDistance(...color, 'green') ? 'magenta' : 'green';
  if (keyDistance(...color, name) > keyNear) return null;
  const near = border.filter((each) => keyDistance(...each, name) < outer);
  return near.length / border.length < bandShare ? null : { name, color };
}
