/** Converts points and boxes of a picture to their place on the frame. All values are shares. */
import type { Box } from '#geometry/crop-framing.ts';
import { clamp } from '#shared/numbers.ts';
import type { Point } from '#shared/render/caption-types.ts';
import type { PictureFit, PictureShot } from '#shared/scratch/shots.ts';
import { BANDS, PRODUCT_Y, REEL, round3 } from '../reel-plan.ts';
import type { PictureSize } from '../reel-scene.ts';

/** The visible part of the frame: 1/z of its width and height, around a centre. */
export interface ViewWindow {
  z: number;
  cx: number;
  cy: number;
}

export type PictureFraming = Pick<PictureShot, 'fit' | 'crop' | 'alignY'>;

export const FRAME_SIZE: PictureSize = { w: REEL.width, h: REEL.height };
const BIG_AREA = 0.004;
const BIG_BOXES_MAX = 8;
const HAIR = 1e-6;

/** Returns the scale from the picture's pixels to those of the frame. */
export function fitScale({ w, h }: PictureSize, fit: PictureFit, crop?: Box): number {
  if (fit === 'cover') return Math.max(REEL.width / w, REEL.height / h, REEL.width / (w * (crop?.w ?? 1)));
  return Math.min(REEL.width / w, (REEL.height * BANDS[fit].height) / h);
}

function toFrame({ x, y }: Point, src: PictureSize, fit: PictureFit, alignY: number): Point {
  const scale = fitScale(src, fit);
  const [width, height] = [src.w * scale, src.h * scale];
  const band = BANDS[fit === 'cover' ? 'contain' : fit];
  const free = REEL.height * band.height - height;
  const top = REEL.height * band.top + free * (fit === 'contain' ? alignY : 0.5);
  return {
    x: round3((x * width + (REEL.width - width) / 2) / REEL.width),
    y: round3((y * height + top) / REEL.height),
  };
}

export function boxToFrame(
  box: Box,
  src: PictureSize,
  { fit, crop, alignY = PRODUCT_Y }: PictureFraming,
): Box {
  if (crop && fit === 'cover') {
    const [x, y] = [(box.x - crop.x) / crop.w, (box.y - crop.y) / crop.h];
    return { x: round3(x), y: round3(y), w: round3(box.w / crop.w), h: round3(box.h / crop.h) };
  }
  const { x, y } = toFrame(box, src, fit, alignY);
  const far = toFrame({ x: box.x + box.w, y: box.y + box.h }, src, fit, alignY);
  return { x, y, w: round3(far.x - x), h: round3(far.y - y) };
}

export const bigBoxes = (boxes: readonly Box[]): Box[] =>
  boxes.filter(({ w, h }) => w > 0 && h > 0 && w * h >= BIG_AREA).slice(0, BIG_BOXES_MAX);

/** Returns the middle of the rectangle around all large boxes. */
export function boxesCenter(boxes: readonly Box[]): Point | undefined {
  const big = bigBoxes(boxes);
  if (big.length === 0) return undefined;
  const middle = (edges: number[]) => (Math.min(...edges) + Math.max(...edges)) / 2;
  return {
    x: middle(big.flatMap(({ x, w }) => [x, x + w])),
    y: middle(big.flatMap(({ y, h }) => [y, y + h])),
  };
}

/** Returns the nearest centre at which a window with this zoom lies inside the frame. */
export const insideFrame = (centre: number, z: number): number => clamp(centre, 0.5 / z, 1 - 0.5 / z);

/** Whether the window shows only a part of the box. */
export function cutsBox({ z, cx, cy }: ViewWindow, box: Box): boolean {
  const axes = (
    [
      [cx, box.x, box.w],
      [cy, box.y, box.h],
    ] as const
  ).map(([centre, from, size]) => {
    const low = insideFrame(centre, z) - 0.5 / z;
    const [high, to] = [low + 1 / z, from + size];
    return { inside: from >= low - HAIR && to <= high + HAIR, outside: to <= low || from >= high };
  });
  return !axes.every(({ inside }) => inside) && !axes.some(({ outside }) => outside);
}
