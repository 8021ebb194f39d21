/**
 * Rotated and mirrored sources, and clips that show two parts of one source above each other. Measured positions are
 * stored for the original source. These functions convert them to the visible picture: first black bars are removed,
 * then it is rotated, then mirrored.
 */

import { clamp, positiveOr, roundTo } from '#shared/numbers.ts';
import { normalizeRotate } from '#shared/orientation.ts';
import {
  type DualFrame,
  type FaceSummary,
  MAX_DUAL_SPLIT,
  MIN_DUAL_SPLIT,
  type Rotation,
  type SourceCrop,
  type FramePart as StillFraming,
} from '#shared/project/project-types.ts';
import type { FramePart, Size } from '#shared/render/render-types.ts';
import {
  type Box,
  croppedAspect,
  croppedFace,
  croppedTrack,
  DEFAULT_SOURCE_ASPECT,
  framedFill,
  sourceWindowRect,
} from './crop-framing.ts';

/** The face of a person in one of two frames: its share of the window's height, and the height of its centre. */
export const DUAL_FACE_SHARE = 0.3;
const DUAL_FACE_Y = 0.4;
/** The face's share of the frame when that person fills it alone. */
const SOLO_FACE_SHARE = 0.18;
const SOLO_MAX_ZOOM = 1.8;

/** Removes rounding errors, so that four quarter turns or two mirrorings give exactly the stored value. */
const tidy = (value: number) => roundTo(value, 12);

const TURN_FILTERS = { 0: '', 90: 'transpose=1,', 180: 'hflip,vflip,', 270: 'transpose=2,' } as const;

/** Other angles than quarter turns count as none. */
export function rotateFilter(rotate?: number): string {
  return TURN_FILTERS[normalizeRotate(rotate)];
}

/** The filter that mirrors the picture. Text and layers are never mirrored. */
export function mirrorFilter(on: boolean | undefined): string {
  return on ? 'hflip,' : '';
}

const isQuarterTurn = (turn: number) => turn === 90 || turn === 270;

export function rotatedAspect<Aspect extends number | null | undefined>(
  aspect: Aspect,
  rotate: Rotation = 0,
): Aspect | number {
  return isQuarterTurn(rotate) && aspect && aspect > 0 ? 1 / aspect : aspect;
}

function turnedPoint(turn: 90 | 180 | 270, x: number, y: number): [x: number, y: number] {
  if (turn === 90) return [tidy(1 - y), x];
  return turn === 180 ? [tidy(1 - x), tidy(1 - y)] : [y, tidy(1 - x)];
}

export function rotatedFace<Face extends FaceSummary | null | undefined>(
  face: Face,
  turn: Rotation = 0,
): Face {
  if (turn === 0 || !face) return face;
  const { look, ...rest } = face;
  const [cx, cy] = turnedPoint(turn, face.cx, face.cy);
  // After a turn of 180 degrees the face looks to the other side. After a quarter turn it looks up or down, so the
  // direction is dropped.
  if (turn === 180) return { ...face, cx, cy, ...(look !== undefined && { look: -look }) };
  const aspect = positiveOr(face.aspect, DEFAULT_SOURCE_ASPECT);
  // A face is about as wide as it is high, so its share of the new height equals its share of the old width.
  return { ...rest, cx, cy, h: tidy(face.h / aspect), aspect: tidy(1 / aspect) } as Face;
}

/** `aspect` is that of the picture before the rotation, since track rows don't contain it. */
export function rotatedTrack<Rows extends number[][] | undefined>(
  rows: Rows,
  turn: Rotation = 0,
  aspect?: number,
): Rows {
  if (turn === 0 || !rows) return rows;
  const ratio = positiveOr(aspect, DEFAULT_SOURCE_ASPECT);
  return rows.map((row) => {
    const [time, cx, cy, h, ...rest] = row;
    if (time === undefined || cx === undefined || cy === undefined || h === undefined) return row;
    return [time, ...turnedPoint(turn, cx, cy), turn === 180 ? h : tidy(h / ratio), ...rest];
  }) as Rows;
}

export function rotatedBox<Shape extends Box | null | undefined>(box: Shape, rotate?: number): Shape {
  const turn = normalizeRotate(rotate);
  if (turn === 0 || !box) return box;
  const { x, y, w, h } = box;
  const far = (near: number, size: number) => Math.max(0, tidy(1 - near - size));
  if (turn === 90) return { ...box, x: far(y, h), y: x, w: h, h: w };
  if (turn === 180) return { ...box, x: far(x, w), y: far(y, h) };
  return { ...box, x: y, y: far(x, w), w: h, h: w };
}

export function mirroredFace<Face extends FaceSummary | null | undefined>(face: Face): Face {
  if (!face) return face;
  const { look } = face;
  return { ...face, cx: tidy(1 - face.cx), ...(look !== undefined && { look: -look }) };
}

export function mirroredTrack<Rows extends number[][] | undefined>(rows: Rows): Rows {
  return rows?.map((row) => row.map((value, index) => (index === 1 ? tidy(1 - value) : value))) as Rows;
}

/** The source crop in the mirrored picture, because the preview mirrors the whole source before it crops. */
export function mirroredSourceCrop<Shape extends SourceCrop | null | undefined>(crop: Shape): Shape {
  return crop ? { ...crop, x: Math.max(0, roundTo(1 - crop.x - crop.w, 6)) } : crop;
}

export interface ShownOptions {
  crop?: SourceCrop | null;
  rotate?: Rotation;
  mirror?: boolean;
}

/** Converts a stored face to the visible picture. */
export function shownFace<Face extends FaceSummary | null | undefined>(
  face: Face,
  { crop, rotate, mirror }: ShownOptions,
): Face {
  const turned = rotatedFace(croppedFace(face, crop), rotate);
  return mirror ? mirroredFace(turned) : turned;
}

/** `aspect` is that of the stored source. */
export function shownTrack<Rows extends number[][] | undefined>(
  rows: Rows,
  { crop, rotate, mirror, aspect }: ShownOptions & { aspect?: number },
): Rows {
  const before = croppedAspect(positiveOr(aspect, DEFAULT_SOURCE_ASPECT), crop);
  const turned = rotatedTrack(croppedTrack(rows, crop), rotate, before);
  return mirror ? mirroredTrack(turned) : turned;
}

/**
 * The visible aspect for a cut without a face summary. It comes from the faces of other cuts, or from the source.
 * Undefined when the source is neither cropped nor rotated.
 */
export function trackAspectFallback(
  aspects: readonly (number | null | undefined)[],
  crop: SourceCrop | null | undefined,
  rotate: Rotation = 0,
  sourceAspect?: number | null,
): number | undefined {
  const turned = rotate !== 0;
  const usable = (aspect: number | null | undefined): aspect is number =>
    typeof aspect === 'number' && aspect > 0 && aspect <= 10;
  if (!turned && !crop) return undefined;
  const real = turned && usable(sourceAspect) ? sourceAspect : undefined;
  const stored = aspects.find(usable) ?? real ?? DEFAULT_SOURCE_ASPECT;
  return rotatedAspect(croppedAspect(stored, crop), rotate);
}

// ---- Two frames -------------------------------------------------------------------------------------------

export interface SoloPerson {
  /** The frame whose person fills the whole picture. */
  focus?: 'top' | 'bottom';
  /** The visible aspect of the source. Without it both frames are drawn. */
  sourceAspect?: number;
}

function splitOf(dual: DualFrame): number {
  return Number.isFinite(dual.split) ? clamp(dual.split, MIN_DUAL_SPLIT, MAX_DUAL_SPLIT) : 0.5;
}

/** Uses the cut's own framing of the upper frame instead of the clip's. */
export function withDualTop<Dual extends DualFrame | null | undefined>(
  dual: Dual,
  top: StillFraming | null | undefined,
): Dual {
  return dual && top ? { ...dual, top } : dual;
}

/** The heights of the two frames; null when there is no room for them. They are even, as 4:2:0 video requires. */
export function dualHeights(height: number, dual: DualFrame): { top: number; bottom: number } | null {
  const top = Math.max(2, Math.round((height * splitOf(dual)) / 2) * 2);
  return height - top < 2 ? null : { top, bottom: height - top };
}

/** The filters that draw two parts of one source above each other; null when there is no room for them. */
export function buildDualFrameChain(
  source: string,
  { width, height }: Size,
  dual: DualFrame | null | undefined,
  toneFilter = '',
  solo: SoloPerson = {},
): string | null {
  if (!width || !height || !dual) return null;
  const split = splitOf(dual);
  const { focus, sourceAspect } = solo;
  if (focus && sourceAspect && sourceAspect > 0) {
    const targetAspect = width / height;
    const framing = soloFraming(dual[focus], { split, cell: focus, sourceAspect, targetAspect });
    return `${source},${framedFill(width, height, framing)}${toneFilter}`;
  }
  const heights = dualHeights(height, dual);
  if (!heights) return null;
  // Stacked pictures no longer tell their range of brightness, by which a source's colours are converted.
  return [
    `${source},split=2[d0][d1]`,
    `[d0]${framedFill(width, heights.top, dual.top ?? {})}${toneFilter}[d0o]`,
    `[d1]${framedFill(width, heights.bottom, dual.bottom ?? {})}${toneFilter}[d1o]`,
    '[d0o][d1o]vstack=inputs=2',
  ].join(';');
}

export interface SoloOptions {
  split?: number;
  cell?: 'top' | 'bottom';
  sourceAspect?: number;
  targetAspect?: number;
}

/**
 * The framing that shows the person of one frame in the whole picture. The face's place is known, because each frame
 * keeps it at a fixed place.
 */
export function soloFraming(part: FramePart | undefined, options: SoloOptions = {}) {
  const { split = 0.5, cell = 'top' } = options;
  const source = positiveOr(options.sourceAspect, DEFAULT_SOURCE_ASPECT);
  const target = positiveOr(options.targetAspect, 9 / 16);
  const cellAspect = target / Math.max(0.05, cell === 'bottom' ? 1 - split : split);
  const seen = sourceWindowRect(part ?? {}, { sourceAspect: source, targetAspect: cellAspect });

  const baseW = Math.min(1, target / source);
  const baseH = Math.min(1, source / target);
  const zoom = clamp(SOLO_FACE_SHARE / ((seen.h * DUAL_FACE_SHARE) / baseH), 1, SOLO_MAX_ZOOM);
  const align = (point: number, at: number, size: number) =>
    Math.round((size >= 1 ? 0.5 : clamp((point - at * size) / (1 - size), 0, 1)) * 100);
  return {
    zoom: roundTo(zoom, 2),
    alignX: align(seen.x + seen.w / 2, 0.5, baseW / zoom),
    alignY: align(seen.y + seen.h * DUAL_FACE_Y, DUAL_FACE_Y, baseH / zoom),
  };
}
