// Computes the path of a window that follows a face. Its zoom is constant within the cut. It rests while the face stays
// near its place, and moves and accelerates no faster than a calm camera operator.
import { DEFAULT_SOURCE_ASPECT } from '#geometry/crop-framing.ts';
import { type Axis, hermite, roundedKey } from '#geometry/face-path.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp, median, positiveOr } from '#shared/numbers.ts';
import type { FaceSummary } from '#shared/project/project-types.ts';
import type { FacePath, FacePathKey } from '#shared/render/render-types.ts';
import { TRACK_FPS } from '../track/face-follow.ts';
import { expandTrack, faceOfRow, trackSampleTimes } from '../track/face-track.ts';
import { calmPath } from './calm-path.ts';
import {
  exactAlign,
  FACE_Y_IN_WINDOW,
  type FaceBoxShape,
  framingForFace,
  lookAt,
  widestWindow,
} from './face-framing.ts';
import { isStill, MIN_SEEN_RATIO } from './face-summary.ts';

// Distances are in widths of the window, times in seconds.
/** Within a band of this width the face may move without the window. */
const DEAD_ZONE = 0.3;
const MAX_SPEED = 0.5;
const MAX_ACCEL = 1.5;
const FOLLOW_GAIN = 2;
const GAP_HOLD_SECONDS = 1;
const GAP_DRIFT_SPEED = MAX_SPEED / 4;
const STEP_SECONDS = 1 / TRACK_FPS;
/** Tolerance in units of the alignment. */
const KEY_TOLERANCE = 0.1;

type Values = (number | null)[];

/** One axis of the window: the share of the source that it shows, and the position of the face in it. */
interface WindowAxis {
  size: number;
  place: number;
}

/** Returns the factor from shares of the source to alignment values. */
const scaleOf = ({ size }: WindowAxis) => (size < 1 ? 100 / (1 - size) : 0);

/** Fills gaps that end before the window would leave its place, so that it keeps moving with a face that turns away. */
function bridged(values: Values): Values {
  const filled = [...values];
  let before = -1;
  for (const [after, value] of values.entries()) {
    if (value === null) continue;
    const steps = after - before;
    if (before >= 0 && (steps - 1) * STEP_SECONDS <= GAP_HOLD_SECONDS) {
      const from = values[before]!;
      for (let step = 1; step < steps; step++) filled[before + step] = from + ((value - from) * step) / steps;
    }
    before = after;
  }
  return filled;
}

/** Uses the median of five samples, which removes single false detections. */
function medianFiltered(values: Values): Values {
  const known = (some: Values) => some.filter((value) => value !== null);
  const needed = Math.min(3, known(values).length);
  return values.map((value, index) => {
    const around = known(values.slice(Math.max(0, index - 2), index + 3));
    return value !== null && around.length >= needed ? median(around) : null;
  });
}

interface Goal {
  place: number;
  speed: number;
}

/** Returns where the window should be at each sample, and how fast, or null while there is no face. */
function goalsOf(targets: Values, band: number): (Goal | null)[] {
  const goals: (Goal | null)[] = [];
  while (goals.length < targets.length) {
    if (targets[goals.length] === null) {
      goals.push(null);
      continue;
    }
    const gap = targets.indexOf(null, goals.length);
    const seen = targets.slice(goals.length, gap < 0 ? undefined : gap) as number[];
    const path = calmPath(seen, band);
    const at = (index: number) => path[clamp(index, 0, path.length - 1)]!;
    for (const [index, place] of path.entries()) {
      const steps = Math.min(index, 1) + Math.min(path.length - 1 - index, 1);
      const speed = (at(index + 1) - at(index - 1)) / (Math.max(1, steps) * STEP_SECONDS);
      goals.push({ place, speed });
    }
  }
  return goals;
}

/** Returns alignment and speed of the window at each sample, or null when there is no face at all. */
function followAxis(targets: Values, axis: WindowAxis): { align: number; speed: number }[] | null {
  const { size, place } = axis;
  const first = targets.findIndex((target) => target !== null);
  if (first < 0) return null;
  const [low, high] = size < 1 ? [place * size, 1 - (1 - place) * size] : [0.5, 0.5];
  const [maxSpeed, maxAccel, dt] = [MAX_SPEED * size, MAX_ACCEL * size, STEP_SECONDS];
  const goals = goalsOf(
    targets.map((target) => (target === null ? null : clamp(target, low, high))),
    DEAD_ZONE * size,
  );
  let point = goals[first]!.place;
  let [speed, gapSeconds] = [clamp(goals[first]!.speed, -maxSpeed, maxSpeed), 0];

  const towards = (goal: number, limit: number) => {
    const left = Math.abs(goal - point);
    return Math.sign(goal - point) * Math.min(FOLLOW_GAIN * left, Math.sqrt(2 * maxAccel * left), limit);
  };
  /** Returns the highest speed at the end of this step from which the window can still stop before an edge. */
  const stopCap = (room: number, approach: number) => {
    const square = dt ** 2 - (Math.max(0, approach) * dt - 2 * Math.max(0, room)) / maxAccel;
    return square < 0 ? 0 : Math.max(0, maxAccel * (Math.sqrt(square) - dt));
  };
  const steer = (wanted: number) => {
    const safe = clamp(wanted, -stopCap(point - low, -speed), stopCap(high - point, speed));
    const next = clamp(clamp(safe, speed - maxAccel * dt, speed + maxAccel * dt), -maxSpeed, maxSpeed);
    point = clamp(point + ((speed + next) / 2) * dt, low, high);
    speed = next;
  };
  const wantedSpeed = (index: number) => {
    const goal = goals[index];
    if (!goal) {
      gapSeconds += dt;
      return gapSeconds > GAP_HOLD_SECONDS ? towards(clamp(0.5, low, high), GAP_DRIFT_SPEED * size) : 0;
    }
    gapSeconds = 0;
    return goal.speed + towards(goals[index - 1]?.place ?? goal.place, maxSpeed);
  };

  return targets.map((_, index) => {
    if (index > first) steer(wantedSpeed(index));
    return { align: exactAlign(point, size, place), speed: index < first ? 0 : speed * scaleOf(axis) };
  });
}

/** Removes keys as long as the curve stays close to the original and within the limits of speed and acceleration. */
function simplifyKeys(keys: FacePathKey[], axes: Record<Axis, WindowAxis>): FacePathKey[] {
  const fits = (first: number, last: number, axis: Axis) => {
    const [from, to] = [keys[first]!, keys[last]!];
    const [curve, h] = [hermite(from, to, axis), to.t - from.t];
    const isWithin = (value: number, limit: number) =>
      Math.abs(value) <= limit * axes[axis].size * scaleOf(axes[axis]) * (1 + 1e-6) + 1e-9;
    const isCalm = (u: number) => isWithin(curve.speed(u), MAX_SPEED);
    return (
      [0, h].every((u) => isWithin(curve.acceleration(u), MAX_ACCEL)) &&
      [1, 2, 3, 4, 5, 6, 7, 8, 9].every((tenth) => isCalm((h * tenth) / 10)) &&
      keys
        .slice(first + 1, last)
        .every(
          (key) =>
            Math.abs(curve.place(key.t - from.t) - key[axis]) <= KEY_TOLERANCE && isCalm(key.t - from.t),
        )
    );
  };
  const kept = [0];
  for (let end = 1; end < keys.length; end++) {
    const goesOn =
      end + 1 < keys.length && fits(kept.at(-1)!, end + 1, 'alignX') && fits(kept.at(-1)!, end + 1, 'alignY');
    if (!goesOn) kept.push(end);
  }
  return kept.map((index) => keys[index]!);
}

/**
 * Lets the window come to rest after the cut's end, because the film may extend the cut into a pause in which no face
 * was searched. At its last speed the window would leave the face.
 */
function restingAfter(keys: FacePathKey[], to: SourceSeconds): FacePathKey[] {
  const last = keys.at(-1)!;
  if (Math.hypot(last.vx, last.vy) < KEY_TOLERANCE) return keys;
  const movedFor = (seconds: number) => ({
    alignX: clamp(last.alignX + last.vx * seconds, 0, 100),
    alignY: clamp(last.alignY + last.vy * seconds, 0, 100),
  });
  const [left, brake] = [to - last.t, MAX_SPEED / MAX_ACCEL];
  return [
    ...keys,
    { ...last, t: to, ...movedFor(left) },
    { t: to + brake, ...movedFor(left + brake / 2), vx: 0, vy: 0 },
  ];
}

interface FollowedTrack {
  faceTrack: number[][];
  faceTrackGaps: number[][];
  from: SourceSeconds;
  to: SourceSeconds;
  sourceAspect?: number;
}

/** Times are source seconds. Returns null when no face is reliable. The cut then stays still and uses its summary. */
export function trackPath(
  { faceTrack, faceTrackGaps, from, to, sourceAspect }: FollowedTrack,
  options: FaceBoxShape & Pick<FaceSummary, 'look' | 'shot' | 'move'>,
): FacePath | null {
  const entries = expandTrack({ rows: faceTrack, gaps: faceTrackGaps }, from, to);
  const rows = entries.filter((row) => row !== null);
  const faces = rows.map(faceOfRow);
  if (rows.length / entries.length < MIN_SEEN_RATIO || isStill(faces)) return null;
  const aspect = positiveOr(sourceAspect, DEFAULT_SOURCE_ASPECT);
  const usual = { cx: 0.5, cy: 0.5, h: median(faces.map(({ h }) => h)), aspect, shot: options.shot };
  const zoom = framingForFace(usual, options)?.zoom;
  if (!zoom) return null;
  const { w, h } = widestWindow(options, aspect);
  const alignX = { size: w / zoom, place: lookAt(options.look) };
  const alignY = { size: h / zoom, place: FACE_Y_IN_WINDOW };
  const pathOf = (keys: FacePathKey[]) => ({ zoom, keys: keys.map((key) => roundedKey(key, 3)) });

  if (options.move) {
    const restingAt = ([t, cx, cy]: number[]) => ({
      t: t!,
      alignX: exactAlign(cx!, alignX.size, alignX.place),
      alignY: exactAlign(cy!, alignY.size, alignY.place),
      vx: 0,
      vy: 0,
    });
    return rows.length > 1 ? pathOf([rows[0]!, rows.at(-1)!].map(restingAt)) : null;
  }

  const targets = (column: number) => bridged(medianFiltered(entries.map((row) => row?.[column] ?? null)));
  const [x, y] = [followAxis(targets(1), alignX), followAxis(targets(2), alignY)];
  if (!x || !y) return null;
  const keys = trackSampleTimes(from, to).map((t, index) => {
    const [across, down] = [x[index]!, y[index]!];
    return { t, alignX: across.align, alignY: down.align, vx: across.speed, vy: down.speed };
  });
  return pathOf(restingAfter(simplifyKeys(keys, { alignX, alignY }), to));
}
