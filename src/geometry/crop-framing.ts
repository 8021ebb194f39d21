/**
 * Decides which part of the source is shown. There are three crops: one removes black bars, one fills the box of a
 * layout, and one zooms into the picture before a layout that shows it whole. The preview uses these functions, too.
 */

import { clamp, decimalText, fixedText, positiveOr } from '#shared/numbers.ts';
import {
  type FaceSummary,
  MAX_VIDEO_ZOOM,
  MIN_VIDEO_ZOOM,
  type SourceCrop,
} from '#shared/project/project-types.ts';
import type { FacePath, FramePart, Size, VideoFilterOptions } from '#shared/render/render-types.ts';
import { axisExpr, type EaseExpressions, easeExprs } from './face-path.ts';

export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

export const DEFAULT_SOURCE_ASPECT = 16 / 9;

/** The longer side, in pixels, of the canvas on which the zoom of a whole source changes. */
const EASE_FIT_LONG = 1920;

const share = (value: number) => clamp(value, 0, 1);
const escapeCommas = (expression: string) => expression.replaceAll(',', '\\,');

/** Converts an align in percent to a share from 0 to 1. Without a value it is the middle. */
export function alignRatio(percent: number | null | undefined): number {
  return typeof percent === 'number' && Number.isFinite(percent) ? share(percent / 100) : 0.5;
}

function zoomOf(framing: FramePart): number {
  return Number.isFinite(framing.zoom) ? clamp(framing.zoom!, MIN_VIDEO_ZOOM, MAX_VIDEO_ZOOM) : 1;
}

type FramingChoices = Pick<
  VideoFilterOptions,
  'dualFrame' | 'segmentFrame' | 'faceFraming' | 'videoZoom' | 'videoAlignX' | 'videoAlignY'
>;

const moved = (align: number | null | undefined) =>
  typeof align === 'number' && Number.isFinite(align) && align !== 50;

/**
 * The framing for a layout that fills its box: that of the cut, or else of the face, or else of the clip. Null for
 * none.
 */
export function pickFillFraming(options: FramingChoices): FramePart | null {
  const { segmentFrame, faceFraming, videoZoom, videoAlignX, videoAlignY } = options;
  const own = segmentFrame ?? faceFraming;
  if (own) return own;
  const zoom = Number.isFinite(videoZoom) && videoZoom! > 1 ? videoZoom! : 1;
  if (zoom === 1 && !moved(videoAlignX) && !moved(videoAlignY)) return null;
  return { zoom, alignX: videoAlignX, alignY: videoAlignY };
}

/**
 * The framing of the crop before a layout: that of the cut, or else of the face, or else of the clip. With two frames
 * it is always the clip's, because each frame has a framing of its own.
 */
export function pickFrontFraming(options: FramingChoices): FramePart {
  const { dualFrame, segmentFrame, faceFraming, videoZoom, videoAlignX, videoAlignY } = options;
  const own = dualFrame ? null : (segmentFrame ?? faceFraming);
  return own ?? { zoom: videoZoom, alignX: videoAlignX, alignY: videoAlignY };
}

/** The window's place as two ffmpeg expressions; null when the window doesn't move. */
function movingPlace(path: FacePath | undefined): { x: string; y: string } | null {
  if (!path?.keys.length) return null;
  const place = (axis: 'alignX' | 'alignY') => `(${escapeCommas(axisExpr(path.keys, axis))})`;
  return { x: place('alignX'), y: place('alignY') };
}

const stillPlace = (alignX: number | undefined, alignY: number | undefined) => ({
  x: fixedText(alignRatio(alignX), 3),
  y: fixedText(alignRatio(alignY), 3),
});

/**
 * Fills a box with a part of the source that has the box's shape. ffmpeg computes that part, so the source's size
 * needn't be known here.
 */
export function framedFill(width: number, height: number, framing: FramePart): string {
  const zoom = fixedText(zoomOf(framing), 3);
  const ratio = fixedText(width / height, 6);
  const { path } = framing;
  const ease = easeExprs(path);
  if (ease) {
    const { baseW, baseH } = path!.ease!;
    return easedCanvas({ width, height }, ease, { w: baseW || 1, h: baseH || 1 }, `min(iw,ih*${ratio})`);
  }
  const { x, y } = movingPlace(path) ?? stillPlace(framing.alignX, framing.alignY);
  const size = `crop='min(iw\\,ih*${ratio})/${zoom}':'min(iw/${ratio}\\,ih)/${zoom}'`;
  return `${size}:'(iw-ow)*${x}':'(ih-oh)*${y}',scale=${width}:${height}`;
}

/** The crop filter before a layout, beginning with a comma. Empty when the whole source is shown. */
export function buildSourceCropFilter(
  zoom: number | undefined,
  alignX: number | undefined = 50,
  alignY: number | undefined = 50,
  path?: FacePath,
): string {
  const ease = easeExprs(path);
  if (ease) {
    return `,${easedCanvas(easeFitSize(path!.ease!.aspect), ease, { w: 1, h: 1 }, 'iw')}`;
  }
  if (zoom === undefined || !Number.isFinite(zoom) || zoom <= 1) return '';
  const factor = fixedText(Math.min(MAX_VIDEO_ZOOM, zoom), 3);
  const size = `,crop=iw/${factor}:ih/${factor}`;
  const moving = movingPlace(path);
  const { x, y } = moving ?? stillPlace(alignX, alignY);
  const [left, top] = [`(iw-iw/${factor})*${x}`, `(ih-ih/${factor})*${y}`];
  return moving ? `${size}:'${left}':'${top}'` : `${size}:${left}:${top}`;
}

function easeFitSize(sourceAspect: number | undefined): Size {
  const aspect = positiveOr(sourceAspect, DEFAULT_SOURCE_ASPECT);
  const even = (value: number) => 2 * Math.round(value / 2);
  return aspect >= 1
    ? { width: EASE_FIT_LONG, height: even(EASE_FIT_LONG / aspect) }
    : { width: even(EASE_FIT_LONG * aspect), height: EASE_FIT_LONG };
}

let easedCanvases = 0;

/**
 * A zoom that changes over time. ffmpeg sets the size of a crop only once, so the source is scaled for every frame and
 * laid over a canvas of the box's size, beyond which nothing is visible. The canvas is a copy of the source, so that it
 * has its times and frame rate. Each label of the graph is used only once.
 */
function easedCanvas(
  { width, height }: Size,
  { zoom, alignX, alignY }: EaseExpressions,
  base: { w: number; h: number },
  windowAtZoom1: string,
): string {
  easedCanvases += 1;
  const [source, under, scaled, canvas] = ['a', 'b', 'c', 'd'].map((part) => `ez${easedCanvases}${part}`);
  const grow = escapeCommas(`${width}*(${zoom})/(${windowAtZoom1})`);
  const beyond = (side: number, part: number, align: string) =>
    escapeCommas(`-(${side}*(${zoom})/${fixedText(part, 6)}-${side})*(${align})`);
  return [
    `split[${source}][${under}];[${under}]scale=${width}:${height}[${canvas}]`,
    `[${source}]scale=w='2*ceil(iw*${grow}/2)':h='2*ceil(ih*${grow}/2)':eval=frame[${scaled}]`,
    `[${canvas}][${scaled}]overlay=x='${beyond(width, base.w, alignX)}':y='${beyond(height, base.h, alignY)}'` +
      ':eval=frame,setsar=1',
  ].join(';');
}

/** The part of the source that a framing shows, in shares. Without a target aspect it has the shape of the source. */
export function sourceWindowRect(
  framing: FramePart,
  { sourceAspect, targetAspect }: { sourceAspect?: number; targetAspect?: number } = {},
): Box {
  const zoom = zoomOf(framing);
  const source = positiveOr(sourceAspect, DEFAULT_SOURCE_ASPECT);
  const target = positiveOr(targetAspect, source);
  const w = Math.min(1, target / source) / zoom;
  const h = Math.min(1, source / target) / zoom;
  return { x: (1 - w) * alignRatio(framing.alignX), y: (1 - h) * alignRatio(framing.alignY), w, h };
}

// ---- Black bars -------------------------------------------------------------------------------------------

/**
 * The filter that removes black bars, followed by a comma. Empty without a valid crop. Sizes stay even, as 4:2:0 video
 * requires.
 */
export function sourceCropFilter(box: SourceCrop | undefined): string {
  if (!box) return '';
  const even = (side: string, part: number) => `2*round(${side}*${decimalText(part)}/2)`;
  const size = [box.w >= 1 ? 'iw' : even('iw', box.w), box.h >= 1 ? 'ih' : even('ih', box.h)];
  const place = [box.x <= 0 ? '0' : even('iw', box.x), box.y <= 0 ? '0' : even('ih', box.y)];
  return `crop=${[...size, ...place].join(':')},`;
}

/** The same crop in pixels, rounded as ffmpeg does it. */
export function sourceCropRect(box: SourceCrop | null | undefined, width: number, height: number): Box {
  if (!box) return { x: 0, y: 0, w: width, h: height };
  const even = (value: number) => 2 * Math.round(value / 2);
  const w = box.w >= 1 ? width : even(width * box.w);
  const h = box.h >= 1 ? height : even(height * box.h);
  return {
    x: Math.min(even(width * box.x), Math.max(0, width - w)),
    y: Math.min(even(height * box.y), Math.max(0, height - h)),
    w,
    h,
  };
}

/** Width divided by height of the source without its black bars. */
export function croppedAspect<Aspect extends number | null | undefined>(
  aspect: Aspect,
  box: SourceCrop | null | undefined,
): Aspect | number {
  return box && aspect && aspect > 0 ? (aspect * box.w) / box.h : aspect;
}

function croppedPlace(box: SourceCrop, cx: number, cy: number, h: number): [number, number, number] {
  return [share((cx - box.x) / box.w), share((cy - box.y) / box.h), share(h / box.h)];
}

/** Converts the place of a face from the whole source to the cropped one. */
export function croppedFace<Face extends FaceSummary | null | undefined>(
  face: Face,
  box: SourceCrop | null | undefined,
): Face {
  if (!box || !face) return face;
  const [cx, cy, h] = croppedPlace(box, face.cx, face.cy, face.h);
  return { ...face, cx, cy, h, aspect: croppedAspect(face.aspect, box) };
}

export function croppedTrack<Rows extends number[][] | undefined>(
  rows: Rows,
  box: SourceCrop | null | undefined,
): Rows {
  if (!box || !rows) return rows;
  return rows.map((row) => {
    const [time, cx, cy, h, ...rest] = row;
    if (time === undefined || cx === undefined || cy === undefined || h === undefined) return row;
    return [time, ...croppedPlace(box, cx, cy, h), ...rest];
  }) as Rows;
}
