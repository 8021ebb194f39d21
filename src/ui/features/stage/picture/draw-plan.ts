// Draws a picture of the source according to its plan, using only canvas functions.

import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { HDR_LIFT } from '#media/ffmpeg/hdr-cube.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { isHdrVideo } from '#ui/kit/films/hdr-video.ts';
import { createCardCutter, drawCardEdge } from '../video/draw-card.ts';
import type { StageBase, StageScene } from './stage-plan.ts';

export type Surface = CanvasRenderingContext2D;

export function createSurface(): Surface {
  return document.createElement('canvas').getContext('2d')!;
}

/** Setting a canvas size clears the canvas, so it is set only when it changes. */
export function fitSurface({ canvas }: Surface, width: number, height: number): void {
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
}

/** Videos store brightness from 16 to 235, so a change in the video is a larger change on the screen. */
const FILM_RANGE = 219;
/** How far video values can go below black, in brightness levels of the screen. */
const BELOW_BLACK = (16 * 255) / FILM_RANGE;

/**
 * Subtracts the same amount from every channel, like the export's brightness filter. A black overlay would darken dark
 * parts too little. No pixel loses more than its own brightness, so a dark red stays red.
 */
function darken(target: Surface, drop: number, loss: Surface): void {
  const level = Math.round((drop * 255 * 255) / FILM_RANGE);
  if (level <= 0) return;
  const { canvas } = target;
  const fill = (surface: Surface, mode: GlobalCompositeOperation, grey: number) => {
    surface.globalCompositeOperation = mode;
    surface.fillStyle = `rgb(${grey} ${grey} ${grey})`;
    surface.fillRect(0, 0, canvas.width, canvas.height);
    surface.globalCompositeOperation = 'source-over';
  };
  fitSurface(loss, canvas.width, canvas.height);
  loss.filter = 'grayscale(1)';
  loss.drawImage(canvas, 0, 0);
  loss.filter = 'none';
  fill(loss, 'lighter', BELOW_BLACK);
  fill(loss, 'darken', level);

  fill(target, 'difference', 255);
  target.globalCompositeOperation = 'lighter';
  target.drawImage(loss.canvas, 0, 0);
  fill(target, 'difference', 255);
}

/** Brightens the place where an HDR video has just been drawn, as the film does. Other pictures stay unchanged. */
export function liftHdr(target: Surface, image: CanvasImageSource, { x, y, w, h }: Box): void {
  if (!isHdrVideo(image)) return;
  const { grey, opacity } = HDR_LIFT;
  target.save();
  target.globalCompositeOperation = 'color-dodge';
  target.globalAlpha = opacity;
  target.fillStyle = `rgb(${grey} ${grey} ${grey})`;
  target.fillRect(x, y, w, h);
  target.restore();
}

/**
 * Draws a rectangle of the stored picture, rotated and mirrored as it is shown. A canvas source may be a smaller copy.
 */
export function drawShown(
  target: Surface,
  image: CanvasImageSource,
  source: Box,
  dest: Box,
  { turn, mirrored, natural }: Pick<StageScene, 'turn' | 'mirrored' | 'natural'>,
): void {
  const copy = image instanceof HTMLCanvasElement ? image : natural;
  const [across, down] = [copy.width / natural.width, copy.height / natural.height];
  const [x, y, w, h] = [source.x * across, source.y * down, source.w * across, source.h * down];
  if (turn === 0 && !mirrored) {
    target.drawImage(image, x, y, w, h, dest.x, dest.y, dest.w, dest.h);
    liftHdr(target, image, dest);
    return;
  }
  const isLying = turn === 90 || turn === 270;
  const width = isLying ? dest.h : dest.w;
  const height = isLying ? dest.w : dest.h;
  target.save();
  target.translate(dest.x + dest.w / 2, dest.y + dest.h / 2);
  if (mirrored) target.scale(-1, 1);
  target.rotate((turn * Math.PI) / 180);
  target.drawImage(image, x, y, w, h, -width / 2, -height / 2, width, height);
  target.restore();
  liftHdr(target, image, dest);
}

type BlurBase = Extract<StageBase, { kind: 'blur' }>;
type ImageBase = Extract<StageBase, { kind: 'image' }>;

/** Videos store colours at half the resolution, so the same blur spreads colours twice as far as brightness. */
const COLOUR_SPREAD = 2;

/** Returns how many extra pixels a picture needs on each side for a blur. */
export const blurReach = (blurPx: number) => Math.max(1, Math.ceil(blurPx * COLOUR_SPREAD * 3));

/** Blurs a picture into `target`, without the `pad` pixels around it. */
export function blurAsFilm(target: Surface, padded: HTMLCanvasElement, pad: number, blurPx: number): void {
  target.filter = `blur(${blurPx * COLOUR_SPREAD}px)`;
  target.drawImage(padded, -pad, -pad);
  target.globalCompositeOperation = 'luminosity';
  target.filter = `blur(${blurPx}px)`;
  target.drawImage(padded, -pad, -pad);
  target.globalCompositeOperation = 'source-over';
  target.filter = 'none';
}

/**
 * Blurs a picture into `target`. The picture's edge pixels are repeated outside, because the blur would otherwise fade
 * the edges. `copy` draws the picture at a given place.
 */
function drawEdgeBlur(
  target: Surface,
  { size, blurPx }: BlurBase,
  scratch: Surface,
  copy: (surface: Surface, dest: Box) => void,
): void {
  const { width, height } = size;
  const pad = blurReach(blurPx);
  const { canvas } = scratch;
  fitSurface(scratch, width + 2 * pad, height + 2 * pad);
  copy(scratch, { x: pad, y: pad, w: width, h: height });
  scratch.drawImage(canvas, pad, pad, width, 1, pad, 0, width, pad);
  scratch.drawImage(canvas, pad, pad + height - 1, width, 1, pad, pad + height, width, pad);
  scratch.drawImage(canvas, pad, 0, 1, canvas.height, 0, 0, pad, canvas.height);
  scratch.drawImage(canvas, pad + width - 1, 0, 1, canvas.height, pad + width, 0, pad, canvas.height);

  fitSurface(target, width, height);
  blurAsFilm(target, canvas, pad, blurPx);
}

const holds = (outer: Box, inner: Box) =>
  inner.x >= outer.x &&
  inner.y >= outer.y &&
  inner.x + inner.w <= outer.x + outer.w &&
  inner.y + inner.h <= outer.y + outer.h;

export interface PlanPainter {
  draw(target: Surface, image: CanvasImageSource, scene: StageScene): void;
}

/** `onReady` is called when a background picture has loaded, so that the stage is drawn again. */
export function createPlanPainter(onReady: () => void): PlanPainter {
  const blurred = createSurface();
  const scratch = createSurface();
  const copied = createSurface();
  const backdrop = createSurface();
  const loss = createSurface();
  const cutCard = createCardCutter();
  /** The background picture that the surface contains now. */
  let shown: ImageBase | null = null;
  const photos = new Map<string, HTMLImageElement>();

  const photoAt = (path: string) => {
    let photo = photos.get(path);
    if (!photo) {
      photo = new Image();
      photo.onload = onReady;
      photo.src = mediaSrc(createMediaProtocolUrl(path));
      photos.set(path, photo);
    }
    return photo.complete && photo.naturalWidth > 0 ? photo : null;
  };

  /** Draws the user's picture over the whole frame. It doesn't change, so it is drawn once and cached. */
  const drawBackdrop = (target: Surface, base: ImageBase) => {
    const { width, height } = target.canvas;
    const photo = photoAt(base.path);
    if (!photo) return;
    if (shown !== base || backdrop.canvas.width !== width || backdrop.canvas.height !== height) {
      fitSurface(backdrop, width, height);
      const scale = Math.max(width / photo.naturalWidth, height / photo.naturalHeight);
      const [w, h] = [photo.naturalWidth * scale, photo.naturalHeight * scale];
      backdrop.imageSmoothingQuality = 'high';
      backdrop.drawImage(photo, (width - w) / 2, (height - h) / 2, w, h);
      darken(backdrop, base.darken, loss);
      shown = base;
    }
    target.drawImage(backdrop.canvas, 0, 0);
  };

  /** Draws the plan's single part on its own surface. */
  const copyVideo = (image: CanvasImageSource, scene: StageScene) => {
    const { source, dest } = scene.drawn.parts[0]!;
    fitSurface(copied, dest.w, dest.h);
    copied.imageSmoothingQuality = 'medium';
    drawShown(copied, image, source, { ...dest, x: 0, y: 0 }, scene);
  };

  /** Draws that surface on the frame, with the shape of a card if there is one. */
  const placeVideo = (target: Surface, { plan: { parts, card } }: StageScene) => {
    const { dest } = parts[0]!;
    if (card) cutCard(copied, dest, card);
    target.drawImage(copied.canvas, dest.x, dest.y);
    if (card) drawCardEdge(target, dest, card);
  };

  /**
   * Draws the video over its own blurred copy. The video's picture is read only once, because that is the slowest step.
   */
  const drawOverItself = (target: Surface, image: CanvasImageSource, scene: StageScene, base: BlurBase) => {
    const { width, height } = target.canvas;
    const { source, dest } = scene.plan.parts[0]!;
    const isInPart = holds(source, base.source);
    copyVideo(image, scene);
    const [across, down] = [dest.w / source.w, dest.h / source.h];
    const { x, y, w, h } = base.source;
    drawEdgeBlur(blurred, base, scratch, (surface, to) => {
      if (!isInPart) return drawShown(surface, image, (scene.drawn.base as BlurBase).source, to, scene);
      const [left, top] = [(x - source.x) * across, (y - source.y) * down];
      surface.drawImage(copied.canvas, left, top, w * across, h * down, to.x, to.y, to.w, to.h);
    });
    darken(blurred, base.darken, loss);
    target.imageSmoothingQuality = 'low';
    target.drawImage(blurred.canvas, 0, 0, width, height);
    placeVideo(target, scene);
  };

  return {
    draw(target, image, scene) {
      const { base } = scene.plan;
      if (base.kind === 'blur') return drawOverItself(target, image, scene, base);
      const { width, height } = target.canvas;
      target.fillStyle = base.kind === 'color' ? base.color : 'black';
      target.fillRect(0, 0, width, height);
      if (base.kind === 'image') drawBackdrop(target, base);
      if (scene.plan.card) {
        copyVideo(image, scene);
        return placeVideo(target, scene);
      }
      target.imageSmoothingQuality = 'medium';
      for (const { source, dest } of scene.drawn.parts) drawShown(target, image, source, dest, scene);
    },
  };
}
