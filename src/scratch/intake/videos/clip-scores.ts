/** Splits a video into clips where its scenes change, and rates them, using tiny grey frames. */
import type { Box } from '#geometry/crop-framing.ts';
import { clamp, median, roundTo } from '#shared/numbers.ts';
import type { OwnVideoClip } from '#shared/scratch/read-types.ts';

/** Frames per second and side length in pixels of the grey frames. */
export const FPS = 4;
export const SIDE = 96;

/** Shortest and longest clip in seconds. */
const CLIP = { min: 1.5, max: 6 };
const CLIPS_MAX = 20;
/** A frame starts a new scene when it differs this much from the previous one, and more than those around it. */
const SCENE = { diff: 0.12, times: 1.5 };
/** A smaller difference also starts a scene when it is this many times larger than those around it. */
const SUDDEN = { diff: 0.05, times: 4 };
/**
 * Seconds by which a scene may change earlier or later than the grey frames tell: half the time between two of them,
 * rounded up.
 */
const CUT_DOUBT = 0.13;
/** Standard deviation of the Laplacian at which a frame counts as fully sharp. */
const SHARP_DEVIATION = 40;
const MOTION_GAIN = 8;
const WEIGHTS = { motion: 0.5, face: 0.3, sharpness: 0.2 };
/**
 * A vertical film shows only part of a wide video. This is the middle, unless another part has this many times the
 * detail.
 */
const MORE_DETAIL = 1.25;
const FILM_ASPECT = 9 / 16;

export interface ClipSpan {
  start: number;
  end: number;
}

interface FrameMeasures {
  /** `diffs` and `sharpness` have a value from 0 to 1 for each frame. */
  diffs: number[];
  sharpness: number[];
  /** For each frame, the amount of detail in each of its columns. */
  columns: ArrayLike<number>[];
}

function differenceOf(frame: Uint8Array, before: Uint8Array): number {
  let sum = 0;
  for (let at = 0; at < frame.length; at += 1) sum += Math.abs(frame[at]! - before[at]!);
  return sum / (frame.length * 255);
}

function detailOf(frame: Uint8Array): { sharpness: number; columns: Float64Array } {
  const columns = new Float64Array(SIDE);
  let sum = 0;
  let squares = 0;
  for (let y = 1; y < SIDE - 1; y += 1) {
    for (let at = y * SIDE + 1; at < (y + 1) * SIDE - 1; at += 1) {
      const edge = 4 * frame[at]! - frame[at - 1]! - frame[at + 1]! - frame[at - SIDE]! - frame[at + SIDE]!;
      sum += edge;
      squares += edge * edge;
      columns[at % SIDE]! += Math.abs(edge);
    }
  }
  const count = (SIDE - 2) ** 2;
  const deviation = Math.sqrt(Math.max(0, squares / count - (sum / count) ** 2));
  return { sharpness: Math.min(1, deviation / SHARP_DEVIATION), columns };
}

export function analyzeFrames(raw: Uint8Array): FrameMeasures {
  const size = SIDE * SIDE;
  const frames = Array.from({ length: Math.floor(raw.length / size) }, (_, n) =>
    raw.subarray(n * size, (n + 1) * size),
  );
  const details = frames.map(detailOf);
  return {
    diffs: frames.map((frame, n) => (n === 0 ? 0 : differenceOf(frame, frames[n - 1]!))),
    sharpness: details.map(({ sharpness }) => sharpness),
    columns: details.map(({ columns }) => columns),
  };
}

/**
 * Returns the seconds at which scenes change, in ascending order. A lasting movement of the camera also makes frames
 * differ, but no more than those around them.
 */
export function cutsFrom(diffs: readonly number[]): number[] {
  const isCut = (diff: number, n: number) => {
    const around = [...diffs.slice(Math.max(1, n - 2), n), ...diffs.slice(n + 1, n + 3)];
    return (
      (diff > SCENE.diff && diff > SCENE.times * median(around)) ||
      (diff > SUDDEN.diff && diff > SUDDEN.times * Math.max(...around))
    );
  };
  return diffs.flatMap((diff, n) => (isCut(diff, n) ? [roundTo(n / FPS, 2)] : []));
}

/**
 * Turns scenes into clips, none of which shows a frame of another scene. A scene that is too short is left out, unless
 * all are, and one that is too long is divided evenly.
 */
export function clipsFrom(cuts: readonly number[], seconds: number): ClipSpan[] {
  const scenes = [0, ...cuts].map((cut, index) => {
    const next = cuts[index];
    const start = index === 0 ? 0 : cut + CUT_DOUBT;
    return { start, length: (next === undefined ? seconds : next - CUT_DOUBT) - start };
  });
  const longest = Math.max(...scenes.map(({ length }) => length));
  return scenes
    .filter(({ length }) => length >= Math.min(CLIP.min, longest))
    .flatMap(({ start, length }) => {
      const parts = Math.max(1, Math.ceil(length / CLIP.max - 1e-9));
      const edge = (part: number) => roundTo(start + (length * part) / parts, 2);
      return Array.from({ length: parts }, (_, part) => ({ start: edge(part), end: edge(part + 1) }));
    })
    .slice(0, CLIPS_MAX);
}

const meanOf = (values: readonly number[]) =>
  values.length && values.reduce((sum, value) => sum + value, 0) / values.length;

/**
 * Returns the horizontal middle of the part with the most detail, or undefined when the picture's own middle is good
 * enough.
 */
function detailedPart(frames: readonly ArrayLike<number>[], aspect: number): number | undefined {
  const width = Math.round((SIDE * FILM_ASPECT) / aspect);
  if (width >= SIDE) return;
  const detailFrom = (from: number) =>
    frames.reduce((sum, columns) => {
      for (let at = from; at < from + width; at += 1) sum += columns[at]!;
      return sum;
    }, 0);
  const parts = Array.from({ length: SIDE - width + 1 }, (_, from) => detailFrom(from));
  const most = Math.max(...parts);
  if (most <= MORE_DETAIL * parts[Math.round((SIDE - width) / 2)]!) return;
  return roundTo((parts.indexOf(most) + width / 2) / SIDE, 3);
}

/** `aspect` is the video's width divided by its height. */
export function scoreClip(
  { start, end }: ClipSpan,
  { diffs, sharpness, columns }: FrameMeasures,
  boxes: readonly Box[],
  aspect: number,
): Pick<OwnVideoClip, 'score' | 'motion' | 'faces' | 'focus'> {
  const [from, to] = [Math.floor(start * FPS), Math.ceil(end * FPS)];
  // The first difference is skipped, because it may be the scene change itself.
  const motion = roundTo(Math.min(1, meanOf(diffs.slice(from + 1, to)) * MOTION_GAIN), 3);
  const faces = boxes.filter(({ w, h }) => w > 0 && h > 0);
  const score = roundTo(
    motion * WEIGHTS.motion +
      (faces.length > 0 ? WEIGHTS.face : 0) +
      meanOf(sharpness.slice(from, to)) * WEIGHTS.sharpness,
    3,
  );
  if (faces.length === 0) {
    const focus = detailedPart(columns.slice(from, to), aspect);
    return { score, motion, faces: 0, ...(focus !== undefined && { focus }) };
  }
  const biggest = faces.reduce((best, face) => (face.w * face.h > best.w * best.h ? face : best));
  return { score, motion, faces: faces.length, focus: roundTo(clamp(biggest.x + biggest.w / 2, 0, 1), 3) };
}
