/**
 * Removes the green or magenta background of a sticker that an AI has painted, and crops the picture to its subject.
 */
import { failed } from '#shared/answer.ts';
import { repairEdges, SOLID_ALPHA } from './edge-repair.ts';
import { type KeyName, keyDistance, type Pixels, readKey, STICKER_LIMITS, toByte } from './key-colour.ts';

type KeyedSticker = ({ ok: true; key: KeyName } & Pixels) | { ok: false; reason: string };

const { inner, outer, island, cropAlpha, minSubject, maxSoft, band, maxPixels } = STICKER_LIMITS;

/**
 * Marks background pixels. Patches in a similar colour count as background when they reach the border or are too large
 * to be part of the subject.
 */
function markBackground(distances: Float32Array, width: number): Uint8Array {
  const count = distances.length;
  const [background, seen, patch] = [new Uint8Array(count), new Uint8Array(count), new Int32Array(count)];
  const leastIsland = Math.max(1, Math.ceil(count * island));
  let size = 0;
  const take = (pixel: number) => {
    if (seen[pixel] || distances[pixel]! >= outer) return;
    seen[pixel] = 1;
    patch[size] = pixel;
    size += 1;
  };
  for (let first = 0; first < count; first += 1) {
    size = 0;
    take(first);
    let pure = 0;
    let reachesBorder = false;
    for (let index = 0; index < size; index += 1) {
      const pixel = patch[index]!;
      const x = pixel % width;
      if (distances[pixel]! < inner) pure += 1;
      reachesBorder ||= x === 0 || x === width - 1 || pixel < width || pixel >= count - width;
      if (x > 0) take(pixel - 1);
      if (x < width - 1) take(pixel + 1);
      if (pixel >= width) take(pixel - width);
      if (pixel < count - width) take(pixel + width);
    }
    if (reachesBorder || pure >= leastIsland)
      for (const pixel of patch.subarray(0, size)) background[pixel] = 1;
  }
  return background;
}

function cutToSubject({ rgba, width, height }: Pixels, key: KeyName): KeyedSticker {
  let [visible, soft, left, top, right, bottom] = [0, 0, width, height, 0, 0];
  for (let pixel = 0; pixel < width * height; pixel += 1) {
    const alpha = rgba[4 * pixel + 3]!;
    if (alpha <= cropAlpha) continue;
    visible += 1;
    if (alpha < SOLID_ALPHA) soft += 1;
    left = Math.min(left, pixel % width);
    right = Math.max(right, (pixel % width) + 1);
    bottom = Math.floor(pixel / width) + 1;
    top = Math.min(top, bottom - 1);
  }
  // A subject in the background's own colour was removed together with it.
  if (visible < width * height * minSubject) return failed('empty');
  if (soft > visible * maxSoft) return failed('soft');

  const margin = Math.round(Math.min(width, height) * band);
  const [x, y] = [Math.max(0, left - margin), Math.max(0, top - margin)];
  const cut = { width: Math.min(width, right + margin) - x, height: Math.min(height, bottom + margin) - y };
  const kept = new Uint8Array(4 * cut.width * cut.height);
  for (let row = 0; row < cut.height; row += 1) {
    const from = 4 * ((y + row) * width + x);
    kept.set(rgba.subarray(from, from + 4 * cut.width), 4 * row * cut.width);
  }
  return { ok: true, key, rgba: kept, ...cut };
}

/** Returns the same result for the same pixels and never changes its input. Takes seconds for a large picture. */
export function keySticker(picture: Pixels): KeyedSticker {
  const { width, height } = picture;
  const count = width * height;
  if (count > maxPixels) return failed('too-big');
  const key = picture.rgba.length >= 4 * count ? readKey(picture) : null;
  if (!key) return failed('no-key');

  const rgba = new Uint8Array(picture.rgba.subarray(0, 4 * count));
  const distances = new Float32Array(count).map((_, pixel) =>
    keyDistance(rgba[4 * pixel]!, rgba[4 * pixel + 1]!, rgba[4 * pixel + 2]!, key.name),
  );
  const background = markBackground(distances, width);
  for (let pixel = 0; pixel < count; pixel += 1) {
    if (!background[pixel]) continue;
    const alpha = toByte(((distances[pixel]! - inner) / (outer - inner)) * 255);
    rgba[4 * pixel + 3] = Math.min(rgba[4 * pixel + 3]!, alpha);
  }
  return cutToSubject(
    { rgba: repairEdges({ rgba, width, height }, background, key), width, height },
    key.name,
  );
}
