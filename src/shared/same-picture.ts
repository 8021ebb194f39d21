/**
 * Knows a picture again after another program has compressed or shrunk it, for example a messenger. All of its data is
 * different then. The next photo of a series, the product in another colour and another price on a menu are other pictures:
 * one of their tiles at least is hardly alike.
 */
import { likeness } from './likeness.ts';

/** Pixels. Pictures are compared as squares of this size. */
export const LOOK_EDGE = 256;
const TILE = 8;
const TILE_PIXELS = TILE ** 2;
const TILE_VALUES = 3 * TILE_PIXELS;
/** Green comes first, since it's nearly the brightness, and keeps its details when a picture is compressed. */
const CHANNELS = [1, 0, 2];
const LEAST_LIKENESS = 0.85;
/** In a tile that varies less, the traces of compressing count too much. */
const LEAST_VARIANCE = 200;
/** With fewer tiles to compare, pictures are too blurred or empty to tell. */
const LEAST_TILES = 32;

/** The colours of a picture's tiles, one tile after another. */
export type Look = Uint8Array;

/** `pixels` has four bytes for each pixel. */
export function lookOf(pixels: Uint8Array | Uint8ClampedArray): Look {
  const look = new Uint8Array(3 * LOOK_EDGE ** 2);
  for (let at = 0; at < LOOK_EDGE ** 2; at += 1) {
    const [x, y] = [at % LOOK_EDGE, Math.floor(at / LOOK_EDGE)];
    const tile = Math.floor(y / TILE) * (LOOK_EDGE / TILE) + Math.floor(x / TILE);
    const place = tile * TILE_VALUES + (y % TILE) * TILE + (x % TILE);
    for (const [order, channel] of CHANNELS.entries())
      look[place + order * TILE_PIXELS] = pixels[4 * at + channel]!;
  }
  return look;
}

const isSteady = (spread: number, _sum: number, count: number) => spread < LEAST_VARIANCE * count;

export function showSame(one: Look, other: Look): boolean {
  let compared = 0;
  for (let from = 0; from < one.length; from += TILE_VALUES) {
    const inGreen = likeness(one, from, other, from, TILE_PIXELS, isSteady);
    const inColour = likeness(one, from, other, from, TILE_VALUES, isSteady);
    if (Math.min(inGreen ?? 1, inColour ?? 1) < LEAST_LIKENESS) return false;
    if (inGreen !== null) compared += 1;
  }
  return compared >= LEAST_TILES;
}
