// Computes where a band of the source's picture appears in the frame, for each cut, and returns mosaics that cover it.
import type { Box } from '#geometry/crop-framing.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { roundTo } from '#shared/numbers.ts';
import { same } from '#shared/project/checks/fields.ts';
import { roundSeconds } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import type { LayerSpan } from '#ui/editor/layers/layer-actions.ts';
import {
  filmSize,
  type StageScene,
  shownSize,
  stageSceneAt,
  storedRect,
  turnedRect,
} from '#ui/features/stage/picture/stage-plan.ts';

export interface ClipPicture {
  payload: RenderPayload;
  /** The time map of this payload. Both are kept together, because the path of a moving crop is computed from them. */
  map: StageTimeMap;
  /** Size of the stored picture in pixels. */
  natural: Size;
}

/**
 * Extends a mosaic beyond the picture's edge. Mosaics have even pixel sizes, so the last pixel of a cut-off letter
 * could otherwise remain visible.
 */
const OVER_EDGE = 0.002;

/** `band` is in shares of the stored picture. A layout that shows the source twice may return two boxes. */
function sourceRectOnFrame(band: Box, natural: Size, scene: StageScene, parts = scene.plan.parts): Box[] {
  const { plan, turn, mirrored } = scene;
  const { width, height } = natural;
  const pixels = { x: band.x * width, y: band.y * height, w: band.w * width, h: band.h * height };
  const shown = turnedRect(pixels, turn, natural);
  const left = mirrored ? shownSize(natural, turn).width - shown.x - shown.w : shown.x;
  return parts.flatMap(({ source, dest }) => {
    const [x, y] = [Math.max(left, source.x), Math.max(shown.y, source.y)];
    const w = Math.min(left + shown.w, source.x + source.w) - x;
    const h = Math.min(shown.y + shown.h, source.y + source.h) - y;
    if (w <= 0 || h <= 0) return [];
    const [scaleX, scaleY] = [dest.w / source.w, dest.h / source.h];
    const overRight = x + w < left + shown.w ? OVER_EDGE : 0;
    const overBottom = y + h < shown.y + shown.h ? OVER_EDGE : 0;
    return {
      x: roundTo((dest.x + (x - source.x) * scaleX) / plan.frame.width, 3),
      y: roundTo((dest.y + (y - source.y) * scaleY) / plan.frame.height, 3),
      w: Math.min(1, roundTo((w * scaleX) / plan.frame.width + overRight, 3)),
      h: Math.min(1, roundTo((h * scaleY) / plan.frame.height + overBottom, 3)),
    };
  });
}

/** Rounding tolerance: the values of boxes have three decimals. */
const ROUNDED = 0.002;

/** A band that ends at the edge of the visible part may continue behind it, so it is extended to the picture's edge. */
function reach(at: number, length: number, edge: number, room: number, whole: number): [number, number] {
  const slack = ROUNDED * room;
  const from = at - edge < slack ? 0 : at;
  return [from, (edge + room - at - length < slack ? whole : at + length) - from];
}

/** The band of the source below a box when the box first appears. Null for a box beside the video. */
export function bandUnder(box: Box & LayerSpan, { payload, map, natural }: ClipPicture): Box | null {
  const index = map.spans.findIndex(({ outputEnd }) => roundSeconds(outputEnd) > box.from);
  if (index < 0) return null;
  const { plan, turn, mirrored } = stageSceneAt(payload, map, index, natural, filmSize(payload));
  const { width, height } = plan.frame;
  const [middleX, middleY] = [(box.x + box.w / 2) * width, (box.y + box.h / 2) * height];
  const part = plan.parts.find(
    ({ dest: { x, y, w, h } }) => middleX > x && middleX < x + w && middleY > y && middleY < y + h,
  );
  if (!part) return null;
  const { source, dest } = part;
  const [scaleX, scaleY] = [source.w / dest.w, source.h / dest.h];
  const whole = shownSize(natural, turn);
  const left = source.x + (box.x * width - dest.x) * scaleX;
  const top = source.y + (box.y * height - dest.y) * scaleY;
  const [x, w] = reach(left, box.w * width * scaleX, source.x, source.w, whole.width);
  const [y, h] = reach(top, box.h * height * scaleY, source.y, source.h, whole.height);
  const stored = storedRect({ x, y, w, h }, whole, turn, mirrored);
  return {
    x: roundTo(stored.x / natural.width, 4),
    y: roundTo(stored.y / natural.height, 4),
    w: roundTo(stored.w / natural.width, 4),
    h: roundTo(stored.h / natural.height, 4),
  };
}

type Piece = LayerSpan & Box;

/** How often the position of a moving crop is checked, in seconds. */
const GLIDE_STEP_SECONDS = 0.25;

/** The smallest piece that contains both, in position and time. */
function around(one: Piece, other: Piece): Piece {
  const [x, y] = [Math.min(one.x, other.x), Math.min(one.y, other.y)];
  return {
    from: Math.min(one.from, other.from),
    to: Math.max(one.to, other.to),
    x,
    y,
    w: Math.min(1, roundTo(Math.max(one.x + one.w, other.x + other.w) - x, 3)),
    h: Math.min(1, roundTo(Math.max(one.y + one.h, other.y + other.h) - y, 3)),
  };
}

/** Where and when the band is visible. Consecutive cuts that show it in the same place share a piece. */
export function coverPieces(band: Box, { payload, map, natural }: ClipPicture): Piece[] {
  const pieces: Piece[] = [];
  for (const [index, { outputStart, outputEnd, sourceStart, sourceEnd }] of map.spans.entries()) {
    const span = { from: roundSeconds(outputStart), to: roundSeconds(outputEnd) };
    const sceneAt = (seconds?: SourceSeconds) =>
      stageSceneAt(payload, map, index, natural, filmSize(payload), false, seconds);
    const piecesIn = (scene: StageScene) =>
      sourceRectOnFrame(band, natural, scene).map((box) => ({ ...span, ...box }));
    const scene = sceneAt();
    let shown = piecesIn(scene);
    if (scene.faceFraming?.path && scene.plan.parts.length === 1) {
      const length = sourceEnd - sourceStart;
      const onTheWay: Piece[] = [];
      for (let seconds = 0; seconds < length + GLIDE_STEP_SECONDS; seconds += GLIDE_STEP_SECONDS)
        onTheWay.push(...piecesIn(sceneAt(Math.min(seconds, length))));
      shown = onTheWay.length > 0 ? [onTheWay.reduce(around)] : [];
    }
    for (const piece of shown) {
      const before = pieces.find(
        ({ from, to, ...box }) => to === piece.from && same({ from, to, ...box }, { ...piece, from, to }),
      );
      if (before) before.to = piece.to;
      else pieces.push(piece);
    }
  }
  return pieces;
}

const volumeOf = ({ from, to, w, h }: Piece) => w * h * (to - from);

/** Merges pieces until at most `most` remain, starting with the pairs whose merger covers the least extra area. */
export function joinPieces(pieces: readonly Piece[], most: number): Piece[] {
  const joined: Piece[] = [];
  if (most < 1) return joined;
  for (const piece of pieces) {
    joined.push(piece);
    if (joined.length <= most) continue;
    let best = { loss: Number.POSITIVE_INFINITY, one: piece, other: piece };
    for (const [at, one] of joined.entries())
      for (const other of joined.slice(at + 1)) {
        const loss = volumeOf(around(one, other)) - volumeOf(one) - volumeOf(other);
        if (loss < best.loss) best = { loss, one, other };
      }
    joined.splice(joined.indexOf(best.other), 1);
    joined[joined.indexOf(best.one)] = around(best.one, best.other);
  }
  return joined;
}

const TOLERANCE = 1e-6;
const LEAST_SIDE = 0.005;

/** Returns the larger part of `from` … `to` that a cover leaves free; the first when both are equal. */
function beside(from: number, to: number, coverFrom: number, coverTo: number): [number, number] {
  return coverFrom - from >= to - coverTo ? [from, coverFrom - from] : [coverTo, to - coverTo];
}

/** The part of a rectangle that stays visible. Null when nothing does, or when the rest isn't a single rectangle. */
function uncoveredRect(rect: Box, covers: readonly Box[]): Box | null {
  let { x, y, w, h } = rect;
  for (const cover of covers) {
    const [right, bottom] = [cover.x + cover.w, cover.y + cover.h];
    const across = Math.min(x + w, right) - Math.max(x, cover.x);
    const down = Math.min(y + h, bottom) - Math.max(y, cover.y);
    if (across <= TOLERANCE || down <= TOLERANCE) continue;
    if (across >= w - TOLERANCE) [y, h] = beside(y, y + h, cover.y, bottom);
    else if (down >= h - TOLERANCE) [x, w] = beside(x, x + w, cover.x, right);
    else return null;
  }
  if (w <= LEAST_SIDE || h <= LEAST_SIDE) return null;
  return { x: roundTo(x, 4), y: roundTo(y, 4), w: roundTo(w, 4), h: roundTo(h, 4) };
}

/** A blurred background shows the band a second time, enlarged. Returns the part of it that the video doesn't hide. */
export function bandInBackground(band: Box, { payload, map, natural }: ClipPicture): Box | null {
  const scene = stageSceneAt(payload, map, 0, natural, filmSize(payload));
  const { base, frame, parts } = scene.plan;
  if (base.kind !== 'blur') return null;
  const { width, height } = frame;
  const behind = { source: base.source, dest: { x: 0, y: 0, w: width, h: height } };
  const [shown] = sourceRectOnFrame(band, natural, scene, [behind]);
  const covers = parts.map(({ dest: { x, y, w, h } }) => ({
    x: x / width,
    y: y / height,
    w: w / width,
    h: h / height,
  }));
  return shown ? uncoveredRect(shown, covers) : null;
}
