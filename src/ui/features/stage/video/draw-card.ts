import type { Box } from '#geometry/crop-framing.ts';
import { GLASS, PHONE, type Rgb, softEdgeAlpha, type VideoCardGeometry } from '#layers/card/video-card.ts';
import type { Surface } from '../picture/draw-plan.ts';

export interface StageCard {
  /** In pixels of the exported video. */
  geometry: VideoCardGeometry;
  border: Rgb | null;
  /** Pixels of the stage for each pixel of the exported video. */
  scale: number;
}

const css = (colour: Rgb, alpha = 1) => `rgb(${colour.join(' ')} / ${alpha})`;

/** The card's outline, extended outwards or inwards. */
function outline(path: Path2D, { x, y, w, h }: Box, radius: number, by: number): Path2D {
  path.roundRect(x - by, y - by, w + 2 * by, h + 2 * by, Math.max(0, radius + by));
  return path;
}

/** Returns a mask that is opaque where the video is visible. */
function edgeMask({ w, h }: Box, { geometry, scale }: StageCard): OffscreenCanvas {
  const mask = new OffscreenCanvas(w, h);
  const surface = mask.getContext('2d')!;
  const radius = geometry.radius * scale;
  if (!geometry.feather) {
    surface.fill(outline(new Path2D(), { x: 0, y: 0, w, h }, radius, 0));
    return mask;
  }
  const pixels = surface.createImageData(w, h);
  for (let at = 0; at < w * h; at += 1) {
    const alpha = softEdgeAlpha(at % w, Math.floor(at / w), pixels, radius, geometry.feather * scale);
    pixels.data[4 * at + 3] = 255 * alpha;
  }
  surface.putImageData(pixels, 0, 0);
  return mask;
}

/** Returns a function that cuts the card's corners off a video on its own surface. The mask is cached. */
export function createCardCutter(): (video: Surface, dest: Box, card: StageCard) => void {
  let kept: { key: string; mask: OffscreenCanvas } | null = null;
  return (video, dest, card) => {
    const key = [dest.w, dest.h, card.scale, card.geometry.radius, card.geometry.feather].join();
    if (kept?.key !== key) kept = { key, mask: edgeMask(dest, card) };
    video.globalCompositeOperation = 'destination-in';
    video.drawImage(kept.mask, 0, 0);
    video.globalCompositeOperation = 'source-over';
  };
}

export function drawCardEdge(target: Surface, dest: Box, { geometry, border, scale }: StageCard): void {
  const { frame, pad = 0 } = geometry;
  const radius = geometry.radius * scale;
  const ring = (from: number, to: number, colour: string) => {
    const inner = outline(new Path2D(), dest, radius, from * scale);
    target.fillStyle = colour;
    target.fill(outline(inner, dest, radius, to * scale), 'evenodd');
  };
  if (border) ring(-geometry.border, 0, css(border));
  if (frame === 'glass') {
    ring(0, pad - GLASS.rim, css([255, 255, 255], GLASS.alpha));
    ring(pad - GLASS.rim, pad, css([255, 255, 255], GLASS.rimAlpha));
  } else if (frame === 'phone') {
    const { bezel, rimColour, rim, notch } = PHONE;
    ring(0, pad, css(bezel));
    ring(pad - rim, pad, css(rimColour));
    const width = dest.w * notch.width;
    const height = Math.max(pad * scale * notch.leastHeight, dest.w * notch.height);
    target.beginPath();
    target.roundRect(dest.x + (dest.w - width) / 2, dest.y, width, height, height / 2);
    target.fillStyle = css(bezel);
    target.fill();
  }
}
