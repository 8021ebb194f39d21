/**
 * The frame sizes of each aspect, and where each layout puts the video. Preview, render and subtitle document all use
 * this module, so that they match exactly.
 */

import { positiveOr } from '#shared/numbers.ts';
import { type Aspect, isMemberOf, type Layout } from '#shared/project/project-types.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';
import type { FramePart, Size, TextRoom } from '#shared/render/render-types.ts';
import { squareRoomColumn, squareRoomSide } from './backgrounds.ts';
import { type Box, DEFAULT_SOURCE_ASPECT, framedFill } from './crop-framing.ts';

interface AspectSizes {
  renderSize: Size;
  /** The grid of the subtitle document, which is also the size of a film in full quality. */
  playRes: PlayRes;
  preview: Size;
}

const sizes = (hd: [number, number], full: [number, number], preview: [number, number]): AspectSizes => ({
  renderSize: { width: hd[0], height: hd[1] },
  playRes: { x: full[0], y: full[1] },
  preview: { width: preview[0], height: preview[1] },
});

export const ASPECT_GEOMETRY: Readonly<Record<Aspect, AspectSizes>> = {
  '9:16': sizes([720, 1280], [1080, 1920], [270, 480]),
  '16:9': sizes([1280, 720], [1920, 1080], [480, 270]),
  '1:1': sizes([1080, 1080], [1080, 1080], [270, 270]),
  '4:5': sizes([864, 1080], [1080, 1350], [270, 338]),
  '3:4': sizes([810, 1080], [1080, 1440], [270, 360]),
  '4:3': sizes([1080, 810], [1440, 1080], [360, 270]),
  '5:4': sizes([1080, 864], [1350, 1080], [338, 270]),
};

/** Layouts in which a part of the frame shows the canvas: a colour or a picture. */
export const PAD_LAYOUTS: readonly Layout[] = ['original-fit', 'square-title', 'bottom-info'];
/** Layouts in which the source fills its box and is cropped for that. */
export const FILL_LAYOUTS: readonly Layout[] = ['square-title', 'top-gradient', 'bottom-info'];
/** The height of the video in the layout "bottom-info", as a share of the frame. */
const VIDEO_BAND_SHARE = 0.64;
/** The edge around that video in a frame with room, as a share of the frame's height. */
const BAND_EDGE = 0.035;

export interface Geometry {
  aspect: Aspect;
  renderSize: Size;
  playRes: PlayRes;
}

/** Sizes for an aspect. A preview has its own frame size, but the subtitle grid is always the same. */
export function geometryFor(
  aspect: Aspect = '9:16',
  { preview = false, full = false }: { preview?: boolean; full?: boolean } = {},
): Geometry {
  const table = ASPECT_GEOMETRY[aspect];
  const renderSize = preview ? table.preview : full ? fullRenderSize(aspect) : table.renderSize;
  return { aspect, renderSize: { ...renderSize }, playRes: { ...table.playRes } };
}

function fullRenderSize(aspect: Aspect = '9:16'): Size {
  const { x, y } = ASPECT_GEOMETRY[aspect].playRes;
  return { width: x, height: y };
}

/** The factor that adapts pixel measures for 1080×1920 to another grid, so that text keeps its share of the height. */
export function playResScale(playRes?: Partial<PlayRes>): number {
  return (playRes?.y || 1920) / 1920;
}

export function isPadLayout(layout: string | undefined): layout is Layout {
  return isMemberOf(PAD_LAYOUTS, layout);
}

export function isFillLayout(layout: string | undefined): layout is Layout {
  return isMemberOf(FILL_LAYOUTS, layout);
}

/**
 * The layout of a single cut. Captions and the brand's logo are placed once for the whole clip. Only "bottom-info"
 * would move them, so a cut can have it only when the clip does.
 */
export function normalizeSegmentLayout(
  planLayout: Layout | undefined,
  segmentLayout: Layout | null | undefined,
): { layout: Layout | null; warning: 'segment-layout-unavailable' | null } {
  if (segmentLayout === 'bottom-info' && planLayout !== 'bottom-info') {
    return { layout: null, warning: 'segment-layout-unavailable' };
  }
  return { layout: segmentLayout || null, warning: null };
}

interface RoomOption {
  /** The room that the frame keeps for text beside or above the video. */
  room?: TextRoom;
}

/** The square video of the layout "square-title", in the middle of the frame. */
export function getSquareTitleGeometry({ width, height }: Size, { room = false }: RoomOption = {}) {
  const squareSize = room ? squareRoomSide(width, height) : Math.min(width, height);
  const centred = (side: number) => Math.max(0, Math.round((side - squareSize) / 2));
  return { squareSize, x: centred(width), y: centred(height) };
}

/**
 * The video of the layout "bottom-info", at the top of the frame. Across a wide frame it would be so low that heads are
 * cut off, so with the room it is no wider than most sources.
 */
function getVideoBand({ width, height }: Size, { room = false }: RoomOption = {}): Box {
  const band = Math.round(height * VIDEO_BAND_SHARE);
  if (!room) return { x: 0, y: 0, w: width, h: band };
  const even = (length: number) => 2 * Math.floor(length / 2);
  const edge = even(height * BAND_EDGE);
  const h = even(band - 2 * edge);
  const w = Math.min(width - 2 * edge, even(h * DEFAULT_SOURCE_ASPECT));
  return { x: even((width - w) / 2), y: edge, w, h };
}

/** The box that a layout with a canvas fills with the video; null when the source's shape decides about it. */
export function getFilledBox(
  layout: string | undefined,
  size: Size,
  { room = false }: RoomOption = {},
): Box | null {
  if (layout === 'bottom-info') return getVideoBand(size, { room });
  if (layout !== 'square-title') return null;
  const { squareSize, x, y } = getSquareTitleGeometry(size, { room });
  if (room !== 'wide') return { x, y, w: squareSize, h: squareSize };
  const { x: left, width } = squareRoomColumn({ x: size.width, y: size.height }, room);
  return { x: left, y, w: width, h: squareSize };
}

/** Width divided by height of the box that a layout fills with the source. */
export function getFillTargetAspect(
  layout: string | undefined,
  renderSize?: Partial<Size>,
  options?: RoomOption,
): number {
  const width = renderSize?.width || 720;
  const height = renderSize?.height || 1280;
  const { w, h } = getFilledBox(layout, { width, height }, options) ?? { w: width, h: height };
  return w / h;
}

/** Returns the filter that fills a box with the source: its middle part, or the part that `framing` chooses. */
export function fillTo(width: number, height: number, framing?: FramePart | null): string {
  return framing
    ? framedFill(width, height, framing)
    : `scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height}`;
}

/**
 * The filters and position for a video that doesn't fill the frame. It can be laid over a picture or padded with a
 * colour, and has the same place in both cases.
 */
export interface PadForeground {
  scaleFilter: string;
  overlayX: string;
  overlayY: string;
  padX: string;
  padY: string;
}

/** `margin` is how many pixels a video card removes from each side of the video. */
export function getPadForegroundGeometry(
  layout: string | undefined,
  renderSize: Size,
  framing: FramePart | null = null,
  margin = 0,
  { room = false }: RoomOption = {},
): PadForeground | null {
  const { width, height } = renderSize;
  if (!width || !height) return null;
  const inset = Math.max(0, Math.round(margin || 0));
  const overlayX = '(W-w)/2';
  const box = getFilledBox(layout, renderSize, { room });
  if (box) {
    const top = String(box.y + inset);
    return {
      scaleFilter: fillTo(box.w - 2 * inset, box.h - 2 * inset, framing),
      overlayX,
      overlayY: top,
      padX: String(box.x + inset),
      padY: top,
    };
  }
  if (layout === 'original-fit') {
    // A smaller video needs an even size. Otherwise padding and overlaying would place it one pixel apart.
    const even = inset > 0 ? ':force_divisible_by=2' : '';
    const box = `${width - 2 * inset}:${height - 2 * inset}`;
    return {
      scaleFilter: `scale=${box}:force_original_aspect_ratio=decrease${even}`,
      overlayX,
      overlayY: '(H-h)/2',
      padX: '(ow-iw)/2',
      padY: '(oh-ih)/2',
    };
  }
  return null;
}

export interface PadVideoOptions extends RoomOption {
  sourceAspectRatio?: number | null;
  /** How many pixels of the subtitle grid a video card removes from each side. */
  inset?: number;
  /** The box of a freely placed video, in pixels of the subtitle grid. */
  placed?: Box | null;
}

/** The top and bottom of the video in a layout with a canvas. Text at this height lies over the video. */
export function padVideoBand(
  layout: string | undefined,
  playRes: PlayRes,
  { sourceAspectRatio, inset = 0, room = false, placed = null }: PadVideoOptions = {},
): { top: number; bottom: number } | null {
  const { x: width, y: height } = playRes;
  if (!width || !height || !isPadLayout(layout)) return null;
  if (placed) return { top: placed.y, bottom: placed.y + placed.h };
  const pad = Math.max(0, inset);
  const box = getFilledBox(layout, { width, height }, { room });
  if (box) return { top: box.y + pad, bottom: box.y + box.h - pad };
  const videoHeight = fittedHeight(playRes, pad, positiveOr(sourceAspectRatio, DEFAULT_SOURCE_ASPECT));
  const top = Math.round((height - videoHeight) / 2);
  return { top, bottom: height - top };
}

/**
 * The left and right edge of the video in a layout with a canvas. Null when it depends on the source's aspect and that
 * is unknown.
 */
export function padVideoAcross(
  layout: string | undefined,
  playRes: PlayRes,
  { sourceAspectRatio, inset = 0, room = false, placed = null }: PadVideoOptions = {},
): { left: number; right: number } | null {
  const { x: width, y: height } = playRes;
  if (!width || !height || !isPadLayout(layout)) return null;
  if (placed) return { left: placed.x, right: placed.x + placed.w };
  const pad = Math.max(0, inset);
  const box = getFilledBox(layout, { width, height }, { room });
  if (box) return { left: box.x + pad, right: box.x + box.w - pad };
  if (!sourceAspectRatio || !(sourceAspectRatio > 0)) return null;
  const videoWidth = fittedHeight(playRes, pad, sourceAspectRatio) * sourceAspectRatio;
  const left = Math.round((width - videoWidth) / 2);
  return { left, right: width - left };
}

const fittedHeight = ({ x, y }: PlayRes, pad: number, aspect: number) =>
  Math.min(y - 2 * pad, (x - 2 * pad) / aspect);
