/**
 * Computes how much each level of silence trimming would shorten a clip. It reads the plans that the render makes, and
 * doesn't trim or measure anything itself.
 */
import type { PlayedSeconds } from '#shared/clocks.ts';
import { roundTo } from '#shared/numbers.ts';
import type { SilenceTrimMode } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { PlanSegment, RenderPlan } from '#shared/render/render-types.ts';
import { getSpedUpDuration } from './playback-speed.ts';
import { segmentRate } from './segment-speed.ts';

/** Removed stretches that are shorter than this aren't counted. */
const MIN_PLACE_SECONDS = 0.05;
const TOUCH_SECONDS = 1e-6;

interface SourceRange {
  start: number;
  end: number;
}

interface TrimModeSummary {
  seconds: PlayedSeconds;
  /** The difference to the level "off". Negative when the clip gets shorter. */
  deltaSeconds: PlayedSeconds;
  /** How many stretches of the source the level removes. */
  places: number;
}

export type TrimSummary = { modes: Record<SilenceTrimMode, TrimModeSummary> };

type TrimPlan = Pick<RenderPlan, 'durationSeconds' | 'playbackSpeed'> & {
  segments: readonly Pick<PlanSegment, 'startSeconds' | 'endSeconds'>[];
};

/** The stretches of the source that the cuts show, sorted, and joined where they touch. */
function keptRanges(segments: TrimPlan['segments']): SourceRange[] {
  const ranges = segments
    .map(({ startSeconds, endSeconds }) => ({ start: startSeconds, end: endSeconds }))
    .filter(({ start, end }) => Number.isFinite(start) && Number.isFinite(end) && end > start)
    .sort((a, b) => a.start - b.start || a.end - b.end);
  const merged: SourceRange[] = [];
  for (const range of ranges) {
    const last = merged.at(-1);
    if (last && range.start <= last.end + TOUCH_SECONDS) last.end = Math.max(last.end, range.end);
    else merged.push(range);
  }
  return merged;
}

/** The parts of the first list that the second one doesn't cover. */
function subtractRanges(ranges: readonly SourceRange[], covering: readonly SourceRange[]): SourceRange[] {
  const byStart = (a: SourceRange, b: SourceRange) => a.start - b.start;
  const covers = [...covering].sort(byStart);
  return [...ranges].sort(byStart).flatMap(({ start, end }) => {
    const left: SourceRange[] = [];
    let cursor = start;
    for (const cover of covers) {
      if (cursor >= end) break;
      if (cover.end <= cursor || cover.start >= end) continue;
      if (cover.start > cursor) left.push({ start: cursor, end: cover.start });
      cursor = cover.end;
    }
    if (cursor < end) left.push({ start: cursor, end });
    return left;
  });
}

/** Null unless there is a plan for every level. */
export function summarizeTrimModes(plans: Partial<Record<SilenceTrimMode, TrimPlan>>): TrimSummary | null {
  const { off } = plans;
  if (!off || !plans.light || !plans.normal) return null;
  const offKept = keptRanges(off.segments);
  const summarize = ({ segments, durationSeconds, playbackSpeed }: TrimPlan): TrimModeSummary => ({
    seconds: getSpedUpDuration(durationSeconds, playbackSpeed),
    deltaSeconds: roundTo(((durationSeconds || 0) - (off.durationSeconds || 0)) / playbackSpeed, 3),
    places: subtractRanges(offKept, keptRanges(segments)).filter(
      ({ start, end }) => end - start >= MIN_PLACE_SECONDS - TOUCH_SECONDS,
    ).length,
  });
  return { modes: { off: summarize(off), light: summarize(plans.light), normal: summarize(plans.normal) } };
}

/**
 * Identifies a request by its clip and by the length of its cuts before trimming, so that the page can ignore an
 * outdated answer.
 */
export function requestedOf(payload: RenderPayload): { clipId?: string; seconds: number } {
  const { candidate, speed } = payload;
  const seconds = (candidate?.segments ?? [])
    .map((cut) => Math.max(0, cut.sourceEndSeconds - cut.sourceStartSeconds) / segmentRate(cut.speed, speed))
    .reduce((sum, length) => sum + length, 0);
  return { ...(candidate?.id !== undefined && { clipId: candidate.id }), seconds };
}
