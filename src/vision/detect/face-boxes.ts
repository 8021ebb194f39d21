// Measurements that both detectors share. The hidden page receives their source text, so each function may only use its
// arguments.
import type { Box } from '#geometry/crop-framing.ts';

/**
 * Neighbouring tiles overlap by a fifth of the frame. Within a tile, the small faces of a wide shot are large enough to
 * be detected.
 */
export const CROWD_TILES: readonly Box[] = [0, 0.4].flatMap((y) =>
  [0, 0.4].map((x) => ({ x, y, w: 0.6, h: 0.6 })),
);

/** Removes faces that were found twice where tiles overlap, and incomplete faces at a tile's edge. */
export function mergeFaces(faces: readonly Box[]): Box[] {
  const kept: Box[] = [];
  for (const face of faces.toSorted((one, other) => other.w * other.h - one.w * one.h)) {
    const isKnown = kept.some(({ x, y, w, h }) => {
      const across = Math.min(x + w, face.x + face.w) - Math.max(x, face.x);
      const down = Math.min(y + h, face.y + face.h) - Math.max(y, face.y);
      return across > 0 && across * down > (face.w * face.h) / 2;
    });
    if (!isKnown) kept.push(face);
  }
  return kept;
}

/** Four bytes per pixel: red, green, blue and alpha. */
export interface Pixels {
  data: ArrayLike<number>;
  width: number;
  height: number;
}

/**
 * Returns how much the lower middle of a face, and its eyes and forehead, differ between two frames, from 0 to 1. A nod
 * changes both, speech only the mouth.
 */
export function faceMotion(frame: Pixels, pair: Pixels | null, { x, y, w, h }: Box) {
  const { width, height } = frame;
  if (pair?.width !== width || pair.height !== height) return { mouth: null, head: null };
  const grey = ({ data }: Pixels, at: number) =>
    Math.floor((299 * data[at]! + 587 * data[at + 1]! + 114 * data[at + 2]!) / 1000);
  const span = (from: number, to: number, size: number) =>
    [Math.max(0, Math.floor(from * size)), Math.min(size, Math.ceil(to * size))] as const;
  const band = (from: number, to: number) => {
    const [left, right] = span(x + 0.25 * w, x + 0.75 * w, width);
    const [top, bottom] = span(y + from * h, y + to * h, height);
    let [sum, count] = [0, 0];
    for (let row = top; row < bottom; row++) {
      for (let at = 4 * (row * width + left); at < 4 * (row * width + right); at += 4, count++)
        sum += Math.abs(grey(frame, at) - grey(pair, at));
    }
    return count > 0 ? Math.round((sum / count / 255) * 1e4) / 1e4 : 0;
  };
  return { mouth: band(0.6, 0.95), head: band(0.15, 0.45) };
}
