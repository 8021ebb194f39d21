/**
 * How players show a video, read from ffprobe's description of its stream. Phones store upright videos lying, together
 * with a rotation, and camcorders store pixels that aren't square.
 */
import { asRecord } from '#shared/record.ts';
import type { Size } from '#shared/render/render-types.ts';

/** Encoders may store an aspect that differs slightly from square pixels. Up to this difference it is ignored. */
const SQUARE_TOLERANCE = 0.01;

/** Width divided by height of one stored pixel. */
export function pixelAspectOf(stream: unknown): number {
  const [width = 0, height = 0] = String(asRecord(stream)?.sample_aspect_ratio).split(':').map(Number);
  return width > 0 && height > 0 && Math.abs(width / height - 1) > SQUARE_TOLERANCE ? width / height : 1;
}

/** The rotation that players apply: 0, 90, 180 or 270 degrees, clockwise. */
export function shownTurn(stream: unknown): number {
  const { side_data_list: sideData, tags } = asRecord(stream) ?? {};
  const rotations = Array.isArray(sideData) ? sideData.map((entry) => asRecord(entry)?.rotation) : [];
  const counterclockwise = rotations.find((value) => Number.isFinite(value));
  const degrees =
    counterclockwise === undefined ? Number(asRecord(tags)?.rotate) || 0 : -Number(counterclockwise);
  return (((Math.round(degrees / 90) % 4) + 4) % 4) * 90;
}

export const isStoredLying = (stream: unknown): boolean => shownTurn(stream) % 180 === 90;

/** The aspect at which players show the video. */
export function shownAspect(stream: unknown): number | null {
  const { width, height } = asRecord(stream) ?? {};
  const [w, h] = [Number(width) * pixelAspectOf(stream), Number(height)];
  if (!(w > 0 && h > 0)) return null;
  return isStoredLying(stream) ? h / w : w / h;
}

/** The size at which players show the video, in square pixels. */
export function shownSize(stream: unknown): Size | null {
  const { width, height } = asRecord(stream) ?? {};
  const [w, h] = [Math.round(Number(width) * pixelAspectOf(stream)), Number(height)];
  if (!(w > 0 && h > 0)) return null;
  return isStoredLying(stream) ? { width: h, height: w } : { width: w, height: h };
}
