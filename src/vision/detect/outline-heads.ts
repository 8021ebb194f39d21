// Finds heads by the outlines of people, for machines without a face model. A head is the upper end of an outline.
import sharp from 'sharp';
import type { Box } from '#geometry/crop-framing.ts';
import type { PersonSegmenter } from '../masks/person-segmenter.ts';
import type { FaceDetector, FaceSample } from './face-sample.ts';

/** The long side of the frames that are searched, in pixels. */
const SIDE = 256;
const PERSON = 128;
/** Smaller outlines are hands, or errors of the model. */
const LEAST_AREA = 0.012;
/** Height of a head with its hair, in its widths. */
const HEAD_HEIGHT = 1.3;
/** How much narrower than the head the chin is, and how much wider than the chin the shoulders begin. */
const NARROWER = 0.85;
const WIDER = 1.15;
/** The place of the face in the head, in shares of the head. */
const FACE = { top: 0.28, side: 0.14 };

/** Returns the pixels of each outline, from top to bottom. */
function outlinesIn(mask: Uint8Array, width: number): number[][] {
  const seen = new Uint8Array(mask.length);
  const outlines: number[][] = [];
  for (let start = 0; start < mask.length; start += 1) {
    if (seen[start] || mask[start]! < PERSON) continue;
    const outline: number[] = [];
    const open = [start];
    seen[start] = 1;
    for (let at = open.pop(); at !== undefined; at = open.pop()) {
      outline.push(at);
      const x = at % width;
      for (const next of [
        at - width,
        at + width,
        ...(x > 0 ? [at - 1] : []),
        ...(x < width - 1 ? [at + 1] : []),
      ]) {
        if (seen[next] !== 0 || mask[next]! < PERSON) continue;
        seen[next] = 1;
        open.push(next);
      }
    }
    if (outline.length >= LEAST_AREA * mask.length) outlines.push(outline.sort((one, other) => one - other));
  }
  return outlines;
}

/**
 * Goes down an outline until it grows wider again below the chin, or until what was passed is as high as a head of its
 * width. Null when there is no such place.
 */
function headOf(outline: readonly number[], width: number): Box | null {
  const top = Math.floor(outline[0]! / width);
  const rows: number[] = [];
  let middles = 0;
  let [widest, neck] = [0, Number.POSITIVE_INFINITY];
  for (const [count, at] of outline.entries()) {
    const row = Math.floor(at / width) - top;
    if (row > 0 && row === rows.length) {
      const last = rows[row - 1]!;
      widest = Math.max(widest, last);
      // Nearer to the top, a lock of hair makes the outline narrower.
      if (row >= widest && last < NARROWER * widest) neck = Math.min(neck, last);
      if (last > WIDER * neck || row >= HEAD_HEIGHT * widest)
        return { x: middles / count - widest / 2, y: top, w: widest, h: row };
    }
    rows[row] = (rows[row] ?? 0) + 1;
    middles += at % width;
  }
  return null;
}

/** Returns the faces of people in a mask, in shares of the frame. */
export function headsIn(mask: Uint8Array, width: number, height: number): Box[] {
  return outlinesIn(mask, width).flatMap((outline) => {
    const head = headOf(outline, width);
    if (!head) return [];
    const { x, y, w, h } = head;
    return {
      x: (x + FACE.side * w) / width,
      y: (y + FACE.top * h) / height,
      w: ((1 - 2 * FACE.side) * w) / width,
      h: ((1 - FACE.top) * h) / height,
    };
  });
}

async function bitmapOf(jpeg: Uint8Array) {
  const { data, info } = await sharp(jpeg)
    .resize(SIDE, SIDE, { fit: 'inside' })
    .toColourspace('srgb')
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  return { data, width: info.width, height: info.height };
}

/** All frames of a call must have the same size. */
export function createOutlineDetector(segment: PersonSegmenter['segment']): FaceDetector {
  return {
    async detect(jpegs): Promise<FaceSample[] | null> {
      const frames = await Promise.all(jpegs.map(bitmapOf));
      if (!frames[0]) return [];
      const { width, height } = frames[0];
      const masks = await segment(
        frames.map(({ data }) => data),
        width,
        height,
      );
      return masks?.map((mask) => ({ width, height, faces: headsIn(mask, width, height) })) ?? null;
    },
    available: async () => true,
    dispose() {},
  };
}
