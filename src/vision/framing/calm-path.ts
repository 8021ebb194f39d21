// Plans how a window follows a face whose whole way is known, as a camera operator would who has rehearsed it.
import { clamp, median } from '#shared/numbers.ts';
import { TRACK_FPS } from '../track/face-follow.ts';

/** A face that stays this many samples gets its place in the window again. */
const REST_SAMPLES = TRACK_FPS;
/** Most samples over which the window gets to its new distance from the face. */
const SHIFT_SAMPLES = 4 * TRACK_FPS;
/** Number of samples on either side over which a corner is rounded. */
const ROUNDING = 2;

/** Follows the places like a load on a loose rope: it moves only when it would be farther away than `slack`. */
function dragged(places: readonly number[], slack: number): number[] {
  let load = places[0]!;
  return places.map((place) => {
    load = clamp(load, place - slack, place + slack);
    return load;
  });
}

interface Rest {
  first: number;
  last: number;
  /** Distance from the planned path to the middle of the face's places. */
  shift: number;
}

/** Returns the stretches in which the path rests, and always its two ends. */
function restsOf(path: readonly number[], faces: readonly number[], slack: number): Rest[] {
  const rests: Rest[] = [];
  for (let first = 0, next = 0; first < path.length; first = next) {
    const level = path[first]!;
    for (next = first + 1; next < path.length && Math.abs(path[next]! - level) < 1e-9; ) next += 1;
    if (first > 0 && next < path.length && next - first <= REST_SAMPLES) continue;
    const seen = faces.slice(first, next);
    const middle = clamp(median(seen), Math.max(...seen) - slack, Math.min(...seen) + slack);
    const before = rests.at(-1);
    // A short movement mustn't become a long one by this.
    const most = before ? Math.abs(level - path[before.last]!) : Number.POSITIVE_INFINITY;
    const from = before?.shift ?? 0;
    rests.push({ first, last: next - 1, shift: clamp(middle - level, from - most, from + most) });
  }
  return rests;
}

/** Moves each rest by its shift. The shift begins before the rest and ends after it, while the window moves anyway. */
function centred(path: readonly number[], rests: readonly Rest[]): number[] {
  let at = 0;
  return path.map((place, index) => {
    if (index > rests[at]!.last) at += 1;
    const [before, rest] = [rests[at - 1], rests[at]!];
    if (!before || index >= rest.first) return place + rest.shift;
    const length = Math.min(SHIFT_SAMPLES, rest.first - before.last);
    const [since, until] = [index - before.last, rest.first - index].map((far) =>
      Math.max(0, 1 - far / length),
    );
    return place + before.shift * since! + rest.shift * until!;
  });
}

/** Rounds the corners. Both ends keep their places. */
const rounded = (places: readonly number[]): number[] =>
  places.map((_, index) => {
    const reach = Math.min(ROUNDING, index, places.length - 1 - index);
    const around = places.slice(index - reach, index + reach + 1);
    return around.reduce((sum, place) => sum + place, 0) / around.length;
  });

/**
 * Returns the places of the window for the places of a face. The window rests while the face stays within `band`, and a
 * walk at an even speed gives an even movement. A dragged load lags behind its face, so the path is the mean of one that
 * was dragged forwards in time and one that was dragged backwards.
 */
export function calmPath(faces: readonly number[], band: number): number[] {
  const slack = band / 2;
  const back = dragged(faces.toReversed(), slack).toReversed();
  const path = dragged(faces, slack).map((place, index) => (place + back[index]!) / 2);
  return rounded(rounded(centred(path, restsOf(path, faces, slack))));
}
