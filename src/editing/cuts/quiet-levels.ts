// Finds quiet parts of a source in its loudness curve, which has one level from 0 to 1 for each 1/30 s.
import { LEVEL_STEP_SECONDS } from '#audio/level-curve.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { roundSeconds, type TranscriptWord } from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import type { SourceStretch } from '../script/script-cuts.ts';
import { isFiller } from '../script/speech.ts';

const BINS_PER_SECOND = Math.round(1 / LEVEL_STEP_SECONDS);
const EDGE = 1e-9;
/** The quietest tenth of a recording is its noise floor. */
const FLOOR_SHARE = 0.1;
/** 10 dB above the noise floor. Breaths count as quiet, words don't. */
const FLOOR_MARGIN = 0.25;
/** Quiet is at least 6 dB below the level of speech. */
const SPEECH_MARGIN = 0.15;
/** A cut may grow by at most this much to reach silence. */
const WIDEN_SECONDS = 0.25;

export type Levels = readonly number[];
type Timed = Pick<TranscriptWord, 'start' | 'end'>;

const isUsable = (level: number | undefined): level is number =>
  level !== undefined && Number.isFinite(level);
const firstBinOf = (time: SourceSeconds) => Math.floor(time * BINS_PER_SECOND + EDGE);
const lastBinOf = (time: SourceSeconds) => Math.ceil(time * BINS_PER_SECOND - EDGE) - 1;
/** The first bin whose centre lies at a time or later. */
const firstCentreAt = (time: SourceSeconds) => Math.ceil(time * BINS_PER_SECOND - 0.5 - EDGE);

/** Counts levels in steps of 0.01, because sorting the levels of hours of sound would take too long. */
function createTally() {
  const counts = new Uint32Array(101);
  let total = 0;
  return {
    add(level: number | undefined) {
      if (!isUsable(level)) return;
      counts[Math.min(100, Math.max(0, Math.round(level * 100)))]! += 1;
      total += 1;
    },
    /** Returns the level below which this share of all levels lies, or null when none were counted. */
    at(share: number): number | null {
      if (total === 0) return null;
      const reach = (wanted: number) => {
        let seen = 0;
        for (const [step, count] of counts.entries()) {
          seen += count;
          if (seen > wanted) return step / 100;
        }
        return 1;
      };
      const place = (total - 1) * share;
      return (reach(Math.floor(place)) + reach(Math.ceil(place))) / 2;
    },
  };
}

/** Long recordings are sampled down to this many levels, because the threshold is computed after every edit. */
const MOST_LEVELS = 20_000;
const MOST_WORDS = 2_000;
const stepFor = (count: number, most: number) => Math.max(1, Math.floor(count / most));

/** Returns the loudest level that counts as quiet. It lies between the recording's noise and its speech. */
export function quietLevel(levels: Levels, words: readonly Timed[]): number {
  const all = createTally();
  const everyLevel = stepFor(levels.length, MOST_LEVELS);
  for (let bin = 0; bin < levels.length; bin += everyLevel) all.add(levels[bin]);
  const floor = all.at(FLOOR_SHARE);
  if (floor === null) return 0;
  const speech = createTally();
  const everyWord = stepFor(words.length, MOST_WORDS);
  for (let place = 0; place < words.length; place += everyWord) {
    const { start, end } = words[place]!;
    if (!Number.isFinite(start) || !Number.isFinite(end)) continue;
    const to = Math.min(levels.length, firstCentreAt(end));
    for (let bin = Math.max(0, firstCentreAt(start)); bin < to; bin++) speech.add(levels[bin]);
  }
  const median = speech.at(0.5);
  return Math.min(floor + FLOOR_MARGIN, median === null ? Number.POSITIVE_INFINITY : median - SPEECH_MARGIN);
}

const isQuietIn = (levels: Levels, threshold: number) => (bin: number) => {
  const level = levels[bin];
  return isUsable(level) && level <= threshold + EDGE;
};

/** Returns which share of a gap is quiet, or null when the loudness curve doesn't cover it. */
export function quietShare(levels: Levels, threshold: number, { from, to }: SourceStretch): number | null {
  const isQuiet = isQuietIn(levels, threshold);
  const [first, last] = [Math.max(0, firstCentreAt(from)), firstCentreAt(to)];
  let quiet = 0;
  for (let bin = first; bin < last; bin++) {
    if (!isUsable(levels[bin])) return null;
    if (isQuiet(bin)) quiet += 1;
  }
  return last > first ? quiet / (last - first) : null;
}

/** Returns all quiet stretches between two moments, in order. */
export function quietRuns(levels: Levels, threshold: number, { from, to }: SourceStretch): SourceStretch[] {
  const isQuiet = isQuietIn(levels, threshold);
  const runs: SourceStretch[] = [];
  let start: number | null = null;
  const last = lastBinOf(to);
  for (let bin = firstBinOf(from); bin <= last + 1; bin++) {
    if (bin <= last && isQuiet(bin)) {
      start ??= bin;
      continue;
    }
    if (start === null) continue;
    runs.push({
      from: roundSeconds(Math.max(from, start / BINS_PER_SECOND)),
      to: roundSeconds(Math.min(to, bin / BINS_PER_SECOND)),
    });
    start = null;
  }
  return runs;
}

/**
 * Returns the longest quiet stretch that lasts beyond a moment. Silence that ends earlier lies inside the preceding
 * word and is no pause.
 */
export function quietRun(
  levels: Levels,
  threshold: number,
  stretch: SourceStretch,
  beyond: SourceSeconds,
): SourceStretch | null {
  const length = ({ from, to }: SourceStretch) => to - from;
  const runs = quietRuns(levels, threshold, stretch).filter(({ to }) => to > beyond);
  return runs.reduce<SourceStretch | null>(
    (best, run) => (best && length(best) >= length(run) ? best : run),
    null,
  );
}

// ── Edges that lie in quiet ─────────────────────────────────────────────────────────────────────────────

interface Bins {
  first: number;
  last: number;
}

interface QuietEdges extends Bins {
  /** True when no silence is within reach before the stretch. `loudAfter` says the same for its end. */
  loudBefore: boolean;
  loudAfter: boolean;
}

/** Extends a run of bins at both ends to the nearest quiet bin within the limits. */
function quietEdges(bins: Bins, limits: Bins, isQuiet: (bin: number) => boolean): QuietEdges {
  let { first, last } = bins;
  while (first > limits.first && !isQuiet(first)) first -= 1;
  while (last < limits.last && !isQuiet(last)) last += 1;
  return { first, last, loudBefore: !isQuiet(first), loudAfter: !isQuiet(last) };
}

/** Returns the quietest bin of a range. Among equally quiet ones it takes the first or the last. */
function quietestOf(levels: Levels, from: number, to: number, ofEqual: 'first' | 'last'): number {
  let best = from;
  const levelAt = (bin: number) => levels[bin] ?? Number.POSITIVE_INFINITY;
  for (let bin = from + 1; bin <= to; bin++) {
    if (levelAt(bin) < levelAt(best) || (ofEqual === 'last' && levelAt(bin) === levelAt(best))) best = bin;
  }
  return best;
}

/**
 * Moves the edges of a stretch to be cut out into nearby silence, so that no sound is cut in half. The stretch is one
 * of the timed items and never grows over the others.
 */
export function widenCutToQuiet(
  range: SourceStretch,
  items: readonly Pick<TranscriptWord, 'text' | 'start' | 'end'>[],
  levels: Levels | null,
  language?: string,
  threshold?: number,
): SourceStretch {
  const first = firstBinOf(range.from);
  const last = lastBinOf(range.to);
  if (!levels || !(range.to > range.from) || !isUsable(levels[first - 1]) || !isUsable(levels[last + 1]))
    return range;
  const place = firstIndex(items, ({ start }) => start >= range.from);
  const next = items
    .slice(place, place + 2)
    .find(({ start, end }) => start !== range.from || end !== range.to);
  const lower = Math.max(0, range.from - WIDEN_SECONDS, items[place - 1]?.end ?? 0);
  const upper = Math.min(range.to + WIDEN_SECONDS, next?.start ?? Number.POSITIVE_INFINITY);

  const quiet =
    threshold ??
    quietLevel(
      levels,
      items.filter(({ text }) => !isFiller(text, language)),
    );
  const limits = { first: Math.min(first, firstBinOf(lower)), last: Math.max(last, lastBinOf(upper)) };
  const edges = quietEdges({ first, last }, limits, isQuietIn(levels, quiet));
  const start = edges.loudBefore ? quietestOf(levels, limits.first, first, 'first') : edges.first;
  const end = edges.loudAfter ? quietestOf(levels, last, limits.last, 'last') : edges.last;
  const from = roundSeconds(Math.max(Math.min(start / BINS_PER_SECOND, range.from), lower));
  const to = roundSeconds(Math.min(Math.max((end + 1) / BINS_PER_SECOND, range.to), upper));
  return from < to ? { from, to } : range;
}
