/** The box that a mosaic layer blurs, and the strength, in pixels of the frame. */
import { clamp } from '#shared/numbers.ts';
import type { BlurLayer } from '#shared/project/project-types.ts';

const MIN_BLUR_CROP = 4;
/** The radius at strength 1, as a share of the frame's width, so that videos of all sizes look alike. */
const RADIUS_SHARE = { pixels: 10, ofWidth: 720 };

interface BlurGeometry {
  cropW: number;
  cropH: number;
  cropX: number;
  cropY: number;
  radius: number;
}

const radiusOf = (strength: number, width: number) =>
  (strength * RADIUS_SHARE.pixels * width) / RADIUS_SHARE.ofWidth;

/** Rounds to an even size, because colour planes have half the resolution. */
function toEvenSize(value: number, limit: number): number {
  return Math.max(MIN_BLUR_CROP, 2 * Math.floor(Math.min(Math.round(value), limit) / 2));
}

/** A box that extends over an edge is moved inside and keeps its size. */
export function getBlurGeometry(
  layer: Pick<BlurLayer, 'x' | 'y' | 'w' | 'h' | 'strength'>,
  width: number,
  height: number,
): BlurGeometry {
  const cropW = toEvenSize(layer.w * width, width);
  const cropH = toEvenSize(layer.h * height, height);
  const wanted = Math.round(radiusOf(layer.strength ?? 1, width));
  // ffmpeg fails when the radius is larger than half a colour plane.
  const ceiling = Math.floor(Math.min(cropW, cropH) / 4) - 1;
  return {
    cropW,
    cropH,
    cropX: clamp(Math.round(layer.x * width), 0, Math.max(0, width - cropW)),
    cropY: clamp(Math.round(layer.y * height), 0, Math.max(0, height - cropH)),
    radius: Math.max(1, Math.min(wanted, ceiling)),
  };
}

/**
 * Returns the Gaussian blur that looks like the export's mosaic, which blurs the box `radius` times and mirrors it at
 * its edges. Colours are blurred twice as far.
 */
export function blurSigma(radius: number): number {
  return radius * Math.sqrt((radius + 1) / 3);
}

/**
 * Returns the strength with which a place of the source looks like a mosaic of this strength on the frame. The frame shows
 * the source enlarged by `scale`.
 */
export function strengthInSource(
  strength: number,
  { frameWidth, sourceWidth, scale }: Record<'frameWidth' | 'sourceWidth' | 'scale', number>,
): number {
  const sigma = blurSigma(radiusOf(strength, frameWidth)) / scale;
  // The radius that has this sigma, to within a hundredth.
  return (Math.cbrt(3 * sigma ** 2) - 1 / 3) / radiusOf(1, sourceWidth);
}

/** Strong blurs are computed on a copy that is smaller by up to this factor, which looks the same and is much faster. */
const MOST_SHRUNK = 4;
/** On the copy, blur and box are at least this large. */
const LEAST_SIGMA_PX = 4;
const LEAST_SIDE_PX = 16;

/** The size of a place that is hidden in the source's picture, and its blur, which is computed on a copy `shrunk` times. */
export function getHiddenGeometry(
  place: Pick<BlurLayer, 'w' | 'h' | 'strength'>,
  { width, height }: Record<'width' | 'height', number>,
) {
  const { cropW, cropH, radius } = getBlurGeometry({ ...place, x: 0, y: 0 }, width, height);
  const shortSide = Math.min(cropW, cropH);
  const room = Math.min(blurSigma(radius) / LEAST_SIGMA_PX, shortSide / LEAST_SIDE_PX);
  const shrunk = clamp(Math.floor(room), 1, MOST_SHRUNK);
  // The place stays covered when its corner is rounded to an even pixel.
  const sideOf = (share: number, whole: number) =>
    shrunk * Math.ceil(Math.min(whole, 2 * Math.ceil((whole * share) / 2) + 2) / shrunk);
  return { w: sideOf(place.w, width), h: sideOf(place.h, height), radius, shrunk };
}
