// Computes where a place of the source's picture appears in the frame, and which place lies under a mosaic.
import type { Box } from '#geometry/crop-framing.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { FINAL_FRAME_RATE } from '#shared/limits.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { same } from '#shared/project/checks/fields.ts';
import { MAX_BLUR_STRENGTH } from '#shared/project/layers/layer-kinds.ts';
import {
  type CameraAngle,
  type MosaicBox,
  type PicturePlace,
  roundSeconds,
} from '#shared/project/project-types.ts';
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
  angles: readonly CameraAngle[];
}

type SourceSpan = Pick<PicturePlace, 'start' | 'end'>;
/** Some seconds of the source, and how the frame shows them. */
type Shown = SourceSpan & { scene: StageScene };

/** How often the position of a moving crop is checked, in seconds. */
const GLIDE_STEP_SECONDS = 0.25;
const FRAME_SECONDS = 1 / FINAL_FRAME_RATE;
const ALWAYS: LayerSpan = { from: 0, to: Number.POSITIVE_INFINITY };

/** How the frame shows a cut during a layer's time. A moving crop has a scene for each step of its way. */
function scenesOfCut(
  { payload, map, natural, angles }: ClipPicture,
  index: number,
  { from, to }: LayerSpan = ALWAYS,
): Shown[] {
  const { sourceStart, sourceEnd, outputStart, rate = 1 } = map.spans[index]!;
  const start = roundSeconds(sourceStart + Math.max(0, from - outputStart) * rate);
  const end = roundSeconds(Math.min(sourceEnd, sourceStart + (to - outputStart) * rate));
  if (end - start < FRAME_SECONDS) return [];
  const cut = payload.candidate?.segments?.find(({ id }) => id === map.ids[index]);
  const angle = angles.find(({ path }) => path === cut?.angle?.path);
  const [size, film] = [angle ?? natural, filmSize(payload)];
  const sceneAt = (intoCut?: SourceSeconds) =>
    stageSceneAt(payload, map, index, size, film, angle !== undefined, intoCut);
  const scene = sceneAt();
  if (!scene.faceFraming?.path || scene.plan.parts.length !== 1) return [{ start, end, scene }];
  const times: SourceSeconds[] = [];
  const last = roundSeconds(end - FRAME_SECONDS);
  // The steps are the same wherever the cut begins, so that trimming it changes none of them.
  for (let at = start; at < last; at = (Math.floor(at / GLIDE_STEP_SECONDS) + 1) * GLIDE_STEP_SECONDS)
    times.push(at);
  times.push(last);
  return times.map((at, step) => ({
    start: at,
    end: times[step + 1] ?? end,
    scene: sceneAt(at - sourceStart),
  }));
}

/**
 * Extends a mosaic beyond the place that it hides. Mosaics have even pixel sizes, so the last pixel of a letter could
 * otherwise remain visible.
 */
const OVER_EDGE = 0.002;

/** `place` is in shares of the stored picture. A layout that shows the source twice may return two boxes. */
function placeOnFrame(place: Box, { natural, plan, turn, mirrored }: StageScene, parts = plan.parts): Box[] {
  const { width, height } = natural;
  const pixels = { x: place.x * width, y: place.y * height, w: place.w * width, h: place.h * height };
  const shown = turnedRect(pixels, turn, natural);
  const left = mirrored ? shownSize(natural, turn).width - shown.x - shown.w : shown.x;
  return parts.flatMap(({ source, dest }) => {
    const [x, y] = [Math.max(left, source.x), Math.max(shown.y, source.y)];
    const w = Math.min(left + shown.w, source.x + source.w) - x;
    const h = Math.min(shown.y + shown.h, source.y + source.h) - y;
    if (w <= 0 || h <= 0) return [];
    const [scaleX, scaleY] = [dest.w / source.w, dest.h / source.h];
    return {
      x: roundTo((dest.x + (x - source.x) * scaleX) / plan.frame.width, 3),
      y: roundTo((dest.y + (y - source.y) * scaleY) / plan.frame.height, 3),
      w: Math.min(1, roundTo((w * scaleX) / plan.frame.width + OVER_EDGE, 3)),
      h: Math.min(1, roundTo((h * scaleY) / plan.frame.height + OVER_EDGE, 3)),
    };
  });
}

/** Rounding tolerance: the values of boxes have three decimals. */
const ROUNDED = 0.002;

/** A place that ends at the edge of the visible part may continue behind it, so it is extended to the picture's edge. */
function reach(at: number, length: number, edge: number, room: number, whole: number): [number, number] {
  const slack = ROUNDED * room;
  const from = at - edge < slack ? 0 : at;
  return [from, (edge + room - at - length < slack ? whole : at + length) - from];
}

/** The place of the stored picture below a box. Null for a box beside the video. */
function placeUnder(box: Box, { natural, plan, turn, mirrored }: StageScene): Box | null {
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

/** The smallest box that contains both. */
function around(one: Box, other: Box): Box {
  const [x, y] = [Math.min(one.x, other.x), Math.min(one.y, other.y)];
  return {
    x,
    y,
    w: Math.min(1, roundTo(Math.max(one.x + one.w, other.x + other.w) - x, 3)),
    h: Math.min(1, roundTo(Math.max(one.y + one.h, other.y + other.h) - y, 3)),
  };
}

// ── A mosaic of the user ────────────────────────────────────────────────────────────────────────────────

export const boxOf = ({ x, y, w, h }: Box): Box => ({ x, y, w, h });

const scenesUnder = (span: LayerSpan, picture: ClipPicture) =>
  picture.map.spans.flatMap((_, index) => scenesOfCut(picture, index, span));

export const meet = (one: SourceSpan, other: SourceSpan): boolean =>
  one.start < other.end && one.end > other.start;

/** How large the frame shows the picture. It is 1 when a whole picture is as wide as the frame. */
const scaleOf = ({ natural, plan: { frame, parts } }: StageScene) =>
  (Math.max(...parts.map(({ source, dest }) => dest.w / source.w)) * natural.width) / frame.width;

/** The places of the picture that a mosaic hides, by the source's seconds. */
export function placesUnder(mosaic: MosaicBox & LayerSpan, picture: ClipPicture): PicturePlace[] {
  const places: PicturePlace[] = [];
  for (const { start, end, scene } of scenesUnder(mosaic, picture)) {
    const box = placeUnder(mosaic, scene);
    if (!box) continue;
    const place = { start, end, ...box, strength: roundTo(mosaic.strength / scaleOf(scene), 3) };
    const before = places.at(-1);
    if (before?.end === start && same({ ...before, start, end }, place)) before.end = end;
    else places.push(place);
  }
  return places;
}

/**
 * The box with which a mosaic hides these places in every cut during its time: the user's own where that does, and one
 * without size while no cut shows them. What is enlarged gets more blur. Null if it has nothing to hide.
 */
export function boxOver(
  places: readonly PicturePlace[],
  own: MosaicBox,
  span: LayerSpan,
  picture: ClipPicture,
): MosaicBox | null {
  const shown = scenesUnder(span, picture).flatMap(({ scene, ...time }) =>
    places.filter((place) => meet(place, time)).map((place) => ({ place, scene })),
  );
  if (shown.length === 0) return null;
  if (shown.every(({ place, scene }) => same(boxOf(place), placeUnder(own, scene)))) return own;
  const boxes = shown.flatMap(({ place, scene }) => placeOnFrame(place, scene));
  if (boxes.length === 0) return { ...own, w: 0, h: 0 };
  const strength = Math.max(...shown.map(({ place, scene }) => place.strength * scaleOf(scene)));
  return { ...boxes.reduce(around), strength: clamp(roundTo(strength, 1), 1, MAX_BLUR_STRENGTH) };
}

// ── The covers of burned-in subtitles ───────────────────────────────────────────────────────────────────

type Piece = LayerSpan & Box;

/** Where and when the band is visible. Consecutive cuts that show it in the same place share a piece. */
export function coverPieces(band: Box, picture: ClipPicture): Piece[] {
  const pieces: Piece[] = [];
  for (const [index, { outputStart, outputEnd }] of picture.map.spans.entries()) {
    const span = { from: roundSeconds(outputStart), to: roundSeconds(outputEnd) };
    const scenes = scenesOfCut(picture, index).filter(({ scene }) => !scene.otherCamera);
    const boxes = scenes.flatMap(({ scene }) => placeOnFrame(band, scene));
    for (const box of scenes.length > 1 && boxes.length > 0 ? [boxes.reduce(around)] : boxes) {
      const before = pieces.find((piece) => piece.to === span.from && same(boxOf(piece), box));
      if (before) before.to = span.to;
      else pieces.push({ ...span, ...box });
    }
  }
  return pieces;
}

const volumeOf = ({ from, to, w, h }: Piece) => w * h * (to - from);
const joined = (one: Piece, other: Piece): Piece => ({
  from: Math.min(one.from, other.from),
  to: Math.max(one.to, other.to),
  ...around(one, other),
});

/** Merges pieces until at most `most` remain, starting with the pairs whose merger covers the least extra area. */
export function joinPieces(pieces: readonly Piece[], most: number): Piece[] {
  const merged: Piece[] = [];
  if (most < 1) return merged;
  for (const piece of pieces) {
    merged.push(piece);
    if (merged.length <= most) continue;
    let best = { loss: Number.POSITIVE_INFINITY, one: piece, other: piece };
    for (const [at, one] of merged.entries())
      for (const other of merged.slice(at + 1)) {
        const loss = volumeOf(joined(one, other)) - volumeOf(one) - volumeOf(other);
        if (loss < best.loss) best = { loss, one, other };
      }
    merged.splice(merged.indexOf(best.other), 1);
    merged[merged.indexOf(best.one)] = joined(best.one, best.other);
  }
  return merged;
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
  const [shown] = placeOnFrame(band, scene, [behind]);
  const covers = parts.map(({ dest: { x, y, w, h } }) => ({
    x: x / width,
    y: y / height,
    w: w / width,
    h: h / height,
  }));
  return shown ? uncoveredRect(shown, covers) : null;
}
