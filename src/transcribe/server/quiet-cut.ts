import { clamp } from '#shared/numbers.ts';

/** How loud a sound is, from its beginning to its end. */
export interface LevelCurve {
  /** The length of one window in seconds. */
  step: number;
  /** The level of each window, in dB below full scale. */
  db: Float32Array;
}

/** Silence, and all that lies past the end of a curve. */
export const LEVEL_FLOOR_DB = -100;

/** What is at most this much above the quietest place of the search is quiet: pauses are found over music too. */
const QUIET_REL_DB = 10;
/** Windows over which the quietest place is sought, so that a single silent one doesn't set the measure. */
const QUIET_SMOOTH_FRAMES = 5;
const QUIET_MIN_GAP_SEC = 0.15;
/** A cut keeps this far from both ends of its pause. */
const MARGIN_SEC = QUIET_MIN_GAP_SEC / 2;
/** A pause that reaches out of the search is followed for this many windows more. */
const EDGE_WINDOWS = 50;
/** Where there is no pause, a place must be this much quieter for a cut to move there. */
const QUIET_KEEP_DB = 1;
/** Seconds and levels come from sums: what differs by less is equal. */
const TINY = 1e-9;

/** All in whole milliseconds from the start of the sound. */
interface CutSearch {
  /** Where the chunk starts that the cut will end. */
  startMs: number;
  /** The first and the last place where the cut may lie, and the one it takes when no other is better. */
  loMs: number;
  hiMs: number;
  defMs: number;
}

/** A stretch of quiet windows; the last is not included. */
interface Pause {
  from: number;
  to: number;
  /** Its mean level within the search. */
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

/** Finds the quiet place at which a chunk may end without tearing a word. */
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

  // Only windows that lie wholly inside.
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
  // So a steady sound is cut into even chunks.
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

/** The place nearest to the centre at which the chunk lasts whole seconds; the earlier of two. */
function wholeSecond(startMs: number, centre: number, lo: number, hi: number): number | null {
  const [least, most] = [Math.ceil((lo - startMs) / 1000), Math.floor((hi - startMs) / 1000)];
  if (least > most) return null;
  return startMs + clamp(Math.ceil((centre - startMs) / 1000 - 0.5), least, most) * 1000;
}
