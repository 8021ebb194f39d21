// Computes which places of the source's picture lie under a mosaic, and where the frame shows such places.
import type { Box } from '#geometry/crop-framing.ts';
import { strengthInSource } from '#layers/model/blur-geometry.ts';
import { showsCut } from '#render/cameras/angle-cover.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { FINAL_FRAME_RATE } from '#shared/limits.ts';
import { roundTo } from '#shared/numbers.ts';
import { same } from '#shared/project/checks/fields.ts';
import {
  type BlurLayer,
  type CameraAngle,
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

/** Some seconds of the source, and how the frame shows them. A crop that moves has another scene at their end. */
interface Shown extends Pick<PicturePlace, 'start' | 'end' | 'angle'> {
  scene: StageScene;
  last: StageScene;
}

/** For so long, the way of a moving crop is almost a straight line. */
const GLIDE_STEP_SECONDS = 0.25;
const FRAME_SECONDS = 1 / FINAL_FRAME_RATE;
/** A crop may jump at a moment, so it is read just after the start of a step. */
const JUST_AFTER = 1e-3;

/** How the frame shows a cut during a mosaic's time. */
function scenesOfCut(
  { payload, map, natural, angles }: ClipPicture,
  index: number,
  { from, to }: LayerSpan,
): Shown[] {
  const { sourceStart, sourceEnd, outputStart, rate = 1 } = map.spans[index]!;
  const start = roundSeconds(sourceStart + Math.max(0, from - outputStart) * rate);
  const end = roundSeconds(Math.min(sourceEnd, sourceStart + (to - outputStart) * rate));
  if (end - start < FRAME_SECONDS) return [];
  const cut = payload.candidate?.segments?.find(({ id }) => id === map.ids[index]);
  const angle = angles.find(
    (camera) => camera.path === cut?.angle?.path && showsCut(camera, map.spans[index]!),
  );
  const [size, film] = [angle ?? natural, filmSize(payload)];
  const sceneAt = (intoCut?: SourceSeconds) =>
    stageSceneAt(payload, map, index, size, film, angle !== undefined, intoCut);
  const scene = sceneAt();
  const camera = angle && { angle: angle.id };
  const path = scene.faceFraming?.path;
  if (!path) return [{ start, end, ...camera, scene, last: scene }];
  const steps = Array.from({ length: Math.ceil((end - start) / GLIDE_STEP_SECONDS) }, (_, step) =>
    roundSeconds(start + step * GLIDE_STEP_SECONDS),
  );
  const turns = path.keys.map(({ t }) => roundSeconds(sourceStart + t));
  const times = [...new Set([...steps, ...turns.filter((at) => at > start && at < end)])].sort(
    (one, other) => one - other,
  );
  return times.map((at, step) => ({
    start: at,
    end: times[step + 1] ?? end,
    ...camera,
    scene: sceneAt(at - sourceStart + JUST_AFTER),
    last: sceneAt((times[step + 1] ?? end) - sourceStart),
  }));
}

/** Returns what both boxes have in common; null when that is nothing. */
function overlap(one: Box, other: Box): Box | null {
  const [x, y] = [Math.max(one.x, other.x), Math.max(one.y, other.y)];
  const w = Math.min(one.x + one.w, other.x + other.w) - x;
  const h = Math.min(one.y + one.h, other.y + other.h) - y;
  return w > 0 && h > 0 ? { x, y, w, h } : null;
}

/** `place` is in shares of the stored picture. A layout that shows the source twice may return two boxes. */
function placeOnFrame(place: Box, { natural, plan, turn, mirrored }: StageScene): Box[] {
  const { width, height } = natural;
  const pixels = { x: place.x * width, y: place.y * height, w: place.w * width, h: place.h * height };
  const shown = turnedRect(pixels, turn, natural);
  const x = mirrored ? shownSize(natural, turn).width - shown.x - shown.w : shown.x;
  return plan.parts.flatMap(({ source, dest }) => {
    const seen = overlap({ ...shown, x }, source);
    const [across, down] = [dest.w / source.w, dest.h / source.h];
    return seen
      ? {
          x: (dest.x + (seen.x - source.x) * across) / plan.frame.width,
          y: (dest.y + (seen.y - source.y) * down) / plan.frame.height,
          w: (seen.w * across) / plan.frame.width,
          h: (seen.h * down) / plan.frame.height,
        }
      : [];
  });
}

/** A mosaic hides this share of the frame more on each side, so that its rounded pixels leave no edge free. */
const OVER_EDGE = 0.001;
/** What ends so close to the edge of the visible part, as a share of it, may continue behind that edge. */
const AT_EDGE = 0.002;

/** Extends a place that ends at the edge of the visible part to the picture's edge. */
function reaching({ x, y, w, h }: Box, seen: Box, { width, height }: Size): Box {
  const [acrossSlack, downSlack] = [AT_EDGE * seen.w, AT_EDGE * seen.h];
  const left = x - seen.x < acrossSlack ? 0 : x;
  const top = y - seen.y < downSlack ? 0 : y;
  const right = seen.x + seen.w - x - w < acrossSlack ? width : x + w;
  const bottom = seen.y + seen.h - y - h < downSlack ? height : y + h;
  return { x: left, y: top, w: right - left, h: bottom - top };
}

/** The places of the stored picture below a box. There is none for a box beside the video. */
function placesBelow(box: Box, { natural, plan, turn, mirrored }: StageScene, isMoving: boolean): Box[] {
  const { width, height } = plan.frame;
  const pixels = {
    x: (box.x - OVER_EDGE) * width,
    y: (box.y - OVER_EDGE) * height,
    w: (box.w + 2 * OVER_EDGE) * width,
    h: (box.h + 2 * OVER_EDGE) * height,
  };
  const whole = shownSize(natural, turn);
  return plan.parts.flatMap(({ source, dest }) => {
    const covered = overlap(pixels, dest);
    if (!covered) return [];
    const [across, down] = [source.w / dest.w, source.h / dest.h];
    const place = {
      x: source.x + (covered.x - dest.x) * across,
      y: source.y + (covered.y - dest.y) * down,
      w: covered.w * across,
      h: covered.h * down,
    };
    const { x, y, w, h } = storedRect(
      isMoving ? place : reaching(place, source, whole),
      whole,
      turn,
      mirrored,
    );
    return {
      x: roundTo(x / natural.width, 4),
      y: roundTo(y / natural.height, 4),
      w: roundTo(w / natural.width, 4),
      h: roundTo(h / natural.height, 4),
    };
  });
}

/** The strength that a mosaic needs in the picture to look the same on the frame. */
const strengthIn = ({ natural, plan: { frame, parts } }: StageScene, strength = 1) =>
  strengthInSource(strength, {
    frameWidth: frame.width,
    sourceWidth: natural.width,
    scale: Math.max(...parts.map(({ source, dest }) => dest.w / source.w)),
  });

type Mosaic = Pick<BlurLayer, 'x' | 'y' | 'w' | 'h' | 'strength' | 'from' | 'to'>;

/** The places of the picture that a mosaic hides in one cut. */
export function placesInCut(mosaic: Mosaic, index: number, picture: ClipPicture): PicturePlace[] {
  const places: PicturePlace[] = [];
  for (const { scene, last, ...time } of scenesOfCut(picture, index, mosaic)) {
    const isMoving = scene !== last;
    const strength = roundTo(strengthIn(scene, mosaic.strength), 3);
    const ends = isMoving ? placesBelow(mosaic, last, true) : [];
    for (const [part, box] of placesBelow(mosaic, scene, isMoving).entries()) {
      const end = ends[part] ?? box;
      const [dx, dy] = [roundTo(end.x - box.x, 4), roundTo(end.y - box.y, 4)];
      const place = { ...time, ...box, strength, ...((dx || dy) && { dx, dy }) };
      const before = places.at(-1);
      if (before?.end === time.start && same({ ...before, ...time }, place)) before.end = time.end;
      else places.push(place);
    }
  }
  return places;
}

/** The seconds of the source that the clip shows during a span. */
export const secondsUnder = (
  span: LayerSpan,
  picture: ClipPicture,
): Pick<Shown, 'start' | 'end' | 'angle'>[] =>
  picture.map.spans.flatMap((_, index) =>
    scenesOfCut(picture, index, span).map(({ scene, last, ...seconds }) => seconds),
  );

/** The places of the picture that a mosaic hides, by the source's seconds. */
export const placesUnder = (mosaic: Mosaic, picture: ClipPicture): PicturePlace[] =>
  picture.map.spans.flatMap((_, index) => placesInCut(mosaic, index, picture));

export const meet = (
  one: Pick<PicturePlace, 'start' | 'end' | 'angle'>,
  other: Pick<PicturePlace, 'start' | 'end' | 'angle'>,
): boolean => one.angle === other.angle && one.start < other.end && one.end > other.start;

/** The smallest box that contains both. */
function around(one: Box, other: Box): Box {
  const [x, y] = [Math.min(one.x, other.x), Math.min(one.y, other.y)];
  return {
    x,
    y,
    w: Math.max(one.x + one.w, other.x + other.w) - x,
    h: Math.max(one.y + one.h, other.y + other.h) - y,
  };
}

/** The box in which the frame shows these places during a span; null when it shows none of them. */
export function boxOver(places: readonly PicturePlace[], span: LayerSpan, picture: ClipPicture): Box | null {
  const boxes = picture.map.spans.flatMap((_, index) =>
    scenesOfCut(picture, index, span).flatMap((shown) =>
      places.filter((place) => meet(place, shown)).flatMap((place) => placeOnFrame(place, shown.scene)),
    ),
  );
  if (boxes.length === 0) return null;
  const { x, y, w, h } = boxes.reduce(around);
  return {
    x: roundTo(x + OVER_EDGE, 3),
    y: roundTo(y + OVER_EDGE, 3),
    w: roundTo(w - 2 * OVER_EDGE, 3),
    h: roundTo(h - 2 * OVER_EDGE, 3),
  };
}
