// Handles ranges of a source in seconds.
import { looseNumber, roundTo } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';

export interface Range {
  from: number;
  to: number;
}

export interface TimedWord {
  start: number;
  end: number;
}

/** Tolerance for comparing seconds. */
export const SLACK = 1e-9;
/** Most seconds that the server labels at once. */
const SPEAKER_LABEL_MAX_SECONDS = 1200;
const MAX_RANGES = 200;

export const lengthOf = ({ from, to }: Range) => to - from;
export const rangesSeconds = (ranges: readonly Range[]) =>
  ranges.reduce((sum, range) => sum + lengthOf(range), 0);
export const isTooLongToLabel = (ranges: readonly Range[]) =>
  rangesSeconds(ranges) > SPEAKER_LABEL_MAX_SECONDS + 1e-6;
export const isRange = (range: Range) => Number.isFinite(lengthOf(range)) && range.to > range.from;
export const liesIn = (time: number, { from, to }: Range) => from - SLACK <= time && time <= to + SLACK;
export const byTime = (one: Range, other: Range) => one.from - other.from || one.to - other.to;
export const inMilliseconds = ({ from, to }: Range): Range => ({
  from: roundTo(from, 3),
  to: roundTo(to, 3),
});

/** Returns sorted ranges. Those that are at most `gap` apart are joined. */
export function mergeRanges(ranges: readonly Range[], gap = 0): Range[] {
  const merged: Range[] = [];
  for (const { from, to } of ranges.toSorted(byTime)) {
    const last = merged.at(-1);
    if (last && from - last.to <= gap) last.to = Math.max(last.to, to);
    else merged.push({ from, to });
  }
  return merged;
}

/** Checks ranges sent by the page. */
export const cleanRanges = (value: unknown): Range[] =>
  mergeRanges(
    (Array.isArray(value) ? value.slice(0, MAX_RANGES) : [])
      .map((entry) => asRecord(entry) ?? {})
      .map(({ from, to }) => ({ from: Math.max(0, looseNumber(from)), to: looseNumber(to) }))
      .filter(isRange),
  );
