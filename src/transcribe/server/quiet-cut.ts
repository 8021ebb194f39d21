import { clamp } from '#shared/numbers.ts';

/** The loudness of a sound over its whole length. */
export interface LevelCurve {
  /** Length of one window in seconds. */
  step: number;
  /** Level of each window in dB relative to full scale. */
  db: Float32Array;
}

/** Level of silence, also used past the end of a curve. */
export const LEVEL_FLOOR_DB = -100;

/**
 * Windows at most this much louder than the quietest place count as quiet. So pauses are also found when music plays.
 */
const QUIET_REL_DB = 10;
/** The quietest place is searched in averages over this many windows, so that a single silent window doesn't decide. */
const QUIET_SMOOTH_FRAMES = 5;
const QUIET_MIN_GAP_SEC = 0.15;
/** A cut stays at least this far from both ends of its pause. */
const MARGIN_SEC = QUIET_MIN_GAP_SEC / 2;
/** A pause that extends beyond the searched range is followed for this many more windows. */
const EDGE_WINDOWS = 50;
/** Without a pause, the cut only moves to a place that is at least this much quieter. */
const QUIET_KEEP_DB = 1;
/** Tolerance for rounding errors in summed seconds and levels. */
const TINY = 1e-9;

/** Whole milliseconds from the start of the sound. */
interface CutSearch {
  /** Start of the chunk that the cut will end. */
  startMs: number;
  /** `loMs` and `hiMs` limit the cut's position. `defMs` is used when no other place is better. */
  loMs: number;
  hiMs: number;
  defMs: number;
}

/** A range of quiet windows. The last index isn't included. */
interface Pause {
  from: number;
  to: number;
  /** Mean level of the part within the searched range. */
  level: number;
}

function findPauses(
  isQuiet: (at: number) => boolean,
  levelAt: (at: number) => number,
  range: [number, number],
) {
  const [first, last] = range;
  const pauses: Pause[] = [];
  for (let at = first; at <= last; at += 1) {
    if (!isQuiet(at)) continue;
    const begin = at;
    let sum = 0;
    for (; at <= last && isQuiet(at); at += 1) sum += levelAt(at);
    let [from, to] = [begin, at];
    if (begin === first) while (from > 0 && begin - from < EDGE_WINDOWS && isQuiet(from - 1)) from -= 1;
    if (at > last) while (to - at < EDGE_WINDOWS && isQuiet(to)) to += 1;
    pauses.push({ from, to, level: sum / (at - begin) });
  }
  return pauses;
}

/** Finds a quiet place where a chunk can end without splitting a word. */
export function quietCut({ step, db }: LevelCurve, { startMs, loMs, hiMs, defMs }: CutSearch): number {
  const levelAt = (at: number) => {
    const level = db[at] ?? LEVEL_FLOOR_DB;
    return Number.isFinite(level) ? Math.max(LEVEL_FLOOR_DB, level) : LEVEL_FLOOR_DB;
  };
  const smoothAt = (at: number) => {
    let power = 0;
    const reach = (QUIET_SMOOTH_FRAMES - 1) / 2;
    for (let near = at - reach; near <= at + reach; near += 1) power += 10 ** (levelAt(near) / 10);
    return 10 * Math.log10(power / QUIET_SMOOTH_FRAMES);
  };

  // Only windows completely inside the range count.
  const first = Math.ceil(loMs / 1000 / step - TINY);
  const last = Math.floor(hiMs / 1000 / step + TINY) - 1;
  if (last < first) return defMs;
  const smooth = Array.from({ length: last - first + 1 }, (_, place) => smoothAt(first + place));

  const quietLevel = Math.min(...smooth) + QUIET_REL_DB;
  const pauses = findPauses((at) => levelAt(at) <= quietLevel, levelAt, [first, last]).filter(
    ({ from, to }) => (to - from) * step >= QUIET_MIN_GAP_SEC - TINY,
  );
  const wanted = defMs / 1000;
  const holdsWanted = ({ from, to }: Pause) =>
    from * step + MARGIN_SEC <= wanted + TINY && wanted <= to * step - MARGIN_SEC + TINY;
  // When the default position lies in a pause, it is used. So a steady sound is cut into equal chunks.
  if (pauses.some(holdsWanted)) return defMs;

  const places = pauses.flatMap(({ from, to, level }) => {
    const lo = Math.max(loMs, Math.round(from * step * 1000) + MARGIN_SEC * 1000);
    const hi = Math.min(hiMs, Math.round(to * step * 1000) - MARGIN_SEC * 1000);
    if (lo > hi) return [];
    const centre = clamp(Math.round(((from + to) * step * 1000) / 2), lo, hi);
    return { lo, hi, centre, level, length: to - from };
  });
  if (places.length > 0) {
    const { lo, hi, centre } = places.reduce((best, place) => {
      const isBetter =
        place.length - best.length ||
        (Math.abs(best.level - place.level) > TINY && best.level - place.level) ||
        Math.abs(best.centre - defMs) - Math.abs(place.centre - defMs);
      return isBetter > 0 ? place : best;
    });
    return wholeSecond(startMs, centre, lo, hi) ?? centre;
  }

  const middle = clamp(Math.round(wanted / step - 0.5), first, last) - first;
  const quietest = smooth.reduce((best, level, place) => {
    const gain = smooth[best]! - level;
    const isCloser = Math.abs(place - middle) < Math.abs(best - middle);
    return gain > TINY || (gain >= -TINY && isCloser) ? place : best;
  }, middle);
  if (smooth[middle]! - smooth[quietest]! <= QUIET_KEEP_DB) return defMs;
  return clamp(Math.round((first + quietest + 0.5) * step * 1000), loMs, hiMs);
}

/**
 * Returns the position nearest to the centre at which the chunk lasts whole seconds, or the earlier of two equally near
 * ones.
 */
function wholeSecond(startMs: number, centre: number, lo: number, hi: number): number | null {
  const [least, most] = [Math.ceil((lo - startMs) / 1000), Math.floor((hi - startMs) / 1000)];
  if (least > most) return null;
  return startMs + clamp(Math.ceil((centre - startMs) / 1000 - 0.5), least, most) * 1000;
}
