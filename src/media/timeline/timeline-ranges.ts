/**
 * Tells which parts of a source have thumbnails and a waveform. Core and page use the same windows on a fixed grid, so
 * the page knows what is missing, and moving a cut slightly requests the same windows again. Returned lists are sorted,
 * and their windows neither overlap nor touch.
 */
import type { SourceSeconds } from '#shared/clocks.ts';
import { asRecord } from '#shared/record.ts';

export interface TimelineRange {
  startSeconds: SourceSeconds;
  endSeconds: SourceSeconds;
}

const RANGE_STEP_SECONDS = 30;
/** Extra seconds that an editor requests around what it shows. */
export const RANGE_PADDING_SECONDS = 5;
const MAX_RANGES = 1000;

function isRange(value: unknown): value is TimelineRange {
  const { startSeconds: start, endSeconds: end } = asRecord(value) ?? {};
  return Number.isFinite(start) && Number.isFinite(end) && (end as number) > (start as number);
}

export function validTimelineRanges(ranges: unknown): ranges is TimelineRange[] {
  return (
    Array.isArray(ranges) &&
    ranges.length <= MAX_RANGES &&
    ranges.every((range) => isRange(range) && range.startSeconds >= 0)
  );
}

/** Returns the windows that contain the ranges, limited to the source. */
export function normalizeTimelineRanges(
  ranges: readonly unknown[],
  durationSeconds: unknown,
  paddingSeconds = 0,
): TimelineRange[] {
  if (!Number.isFinite(durationSeconds)) return [];
  const duration = durationSeconds as number;
  const windows = ranges
    .filter(isRange)
    .map(({ startSeconds, endSeconds }) => ({
      startSeconds: Math.max(0, onGrid(Math.floor, startSeconds - paddingSeconds)),
      endSeconds: Math.min(duration, onGrid(Math.ceil, endSeconds + paddingSeconds)),
    }))
    .filter(isRange)
    .sort((one, other) => one.startSeconds - other.startSeconds);

  const merged: TimelineRange[] = [];
  for (const window of windows) {
    const last = merged.at(-1);
    if (last && window.startSeconds <= last.endSeconds) {
      last.endSeconds = Math.max(last.endSeconds, window.endSeconds);
    } else {
      merged.push(window);
    }
  }
  return merged;
}

const onGrid = (round: (steps: number) => number, seconds: number) =>
  round(seconds / RANGE_STEP_SECONDS) * RANGE_STEP_SECONDS;

/** Returns the wanted windows that aren't prepared. Both lists must be sorted and free of overlaps. */
export function missingTimelineRanges(
  wanted: readonly TimelineRange[],
  prepared: readonly TimelineRange[],
): TimelineRange[] {
  const missing: TimelineRange[] = [];
  for (const { startSeconds, endSeconds } of wanted) {
    let cursor = startSeconds;
    for (const done of prepared) {
      if (done.endSeconds <= cursor) continue;
      if (done.startSeconds >= endSeconds) break;
      if (done.startSeconds > cursor) missing.push({ startSeconds: cursor, endSeconds: done.startSeconds });
      cursor = done.endSeconds;
    }
    if (cursor < endSeconds) missing.push({ startSeconds: cursor, endSeconds });
  }
  return missing;
}

/** Returns what a stored timeline covers. One without windows was made from the whole source. */
export function preparedTimelineRanges(
  timeline: { durationSeconds: SourceSeconds; preparedRanges?: readonly TimelineRange[] } | null | undefined,
): readonly TimelineRange[] {
  if (!timeline) return [];
  return timeline.preparedRanges ?? [{ startSeconds: 0, endSeconds: timeline.durationSeconds }];
}
