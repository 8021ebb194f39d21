import type { SourceFrames } from '#ui/editor/looks/source-frames.tsx';
import { createSurface, fitSurface } from '#ui/features/stage/picture/draw-plan.ts';

const SIDE = 8;
/** Mean difference of the colour channels, up to 255. Below it, two pictures count as alike. */
const ALIKE = 24;

function pixelsOf(picture: HTMLCanvasElement): Uint8ClampedArray {
  const small = createSurface();
  small.drawImage(picture, 0, 0, SIDE, SIDE);
  return small.getImageData(0, 0, SIDE, SIDE).data;
}

function greyed(picture: HTMLCanvasElement): HTMLCanvasElement {
  const target = createSurface();
  fitSurface(target, picture.width, picture.height);
  target.filter = 'grayscale(1) brightness(0.8)';
  target.drawImage(picture, 0, 0);
  return target.canvas;
}

/**
 * When two cuts look almost the same, their transition would be invisible in a preview, so the first cut's pictures are
 * shown without colour.
 */
export function tellApart(
  frames: SourceFrames,
  before: readonly number[],
  after: readonly number[],
): SourceFrames {
  const [old, next] = [frames.get(before.at(-1) ?? Number.NaN), frames.get(after[0] ?? Number.NaN)];
  if (!old || !next) return frames;
  const [one, other] = [pixelsOf(old), pixelsOf(next)];
  const difference = one.reduce((sum, channel, at) => sum + Math.abs(channel - other[at]!), 0) / one.length;
  if (difference >= ALIKE) return frames;
  return new Map(
    [...frames].map(([time, picture]) => [time, before.includes(time) ? greyed(picture) : picture]),
  );
}
