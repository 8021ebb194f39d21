/** The box that a mosaic layer blurs, and how strongly, in pixels of the frame. */
import { clamp } from '#shared/numbers.ts';
import type { BlurLayer } from '#shared/project/project-types.ts';
import { blurStrengthOf, shareOf } from './layer-values.ts';

const MIN_BLUR_CROP = 4;
/** The radius of strength 1, as a share of the frame's width: films of all sizes look alike. */
const RADIUS_SHARE = { pixels: 10, ofWidth: 720 };

interface BlurGeometry {
  cropW: number;
  cropH: number;
  cropX: number;
  cropY: number;
  radius: number;
}

/** Even, so that the colour planes, which are half as large, stay whole. */
function toEvenSize(value: number, limit: number): number {
  return Math.max(MIN_BLUR_CROP, 2 * Math.floor(Math.min(Math.round(value), limit) / 2));
}

/** A box that reaches over an edge is moved inside and keeps its size. */
export function getBlurGeometry(
  layer: Pick<BlurLayer, 'x' | 'y' | 'w' | 'h' | 'strength'>,
  width: number,
  height: number,
): BlurGeometry {
  const cropW = toEvenSize(shareOf(layer.w) * width, width);
  const cropH = toEvenSize(shareOf(layer.h) * height, height);
  const wanted = Math.round(
    (blurStrengthOf(layer.strength) * RADIUS_SHARE.pixels * width) / RADIUS_SHARE.ofWidth,
  );
  // ffmpeg stops at a radius above half a colour plane.
  const ceiling = Math.floor(Math.min(cropW, cropH) / 4) - 1;
  return {
    cropW,
    cropH,
    cropX: clamp(Math.round(shareOf(layer.x) * width), 0, Math.max(0, width - cropW)),
    cropY: clamp(Math.round(shareOf(layer.y) * height), 0, Math.max(0, height - cropH)),
    radius: Math.max(1, Math.min(wanted, ceiling)),
  };
}

/**
 * The Gaussian blur that looks like the film's, which blurs the box `radius` times over and mirrors it at its edges.
 * Colours are blurred twice as far.
 */
export function blurSigma(radius: number): number {
  return radius * Math.sqrt((radius + 1) / 3);
}
