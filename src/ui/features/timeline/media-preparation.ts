// How far the pictures and the sound curve of the timeline are. The core makes them stretch by stretch: first the
// pictures of one, then its sound.

import type { SourceStretch } from '#editing/script/script-cuts.ts';
import type { TimelineProgress } from '#media/timeline/media-timeline.ts';
import type { TimelineRange } from '#media/timeline/timeline-ranges.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import type { KeptSpan } from '#shared/project/cut-times.ts';
import { roundSeconds } from '#shared/project/project-types.ts';

const SLACK = 1e-9;

export interface PreparationPoint {
  phase: 'thumbs' | 'waveform';
  /** Up to where the running phase has come. */
  at: SourceSeconds;
}

/** `ranges`: what is being prepared; null for the whole source. */
export function preparationPoint(
  progress: number,
  phase: TimelineProgress['phase'],
  ranges: readonly TimelineRange[] | null,
  sourceSeconds: SourceSeconds,
): PreparationPoint | null {
  if (!Number.isFinite(progress) || (phase !== 'thumbs' && phase !== 'waveform')) return null;
  const percent = clamp(progress, 0, 100);
  const half = phase === 'thumbs' ? 0 : 0.5;
  /** Of a share of the work, how much of the running phase is done; null when it runs elsewhere. */
  const phaseShare = (share: number) =>
    share >= half - SLACK && share <= half + 0.5 + SLACK ? clamp((share - half) / 0.5, 0, 1) : null;
  if (!ranges) {
    const share = clamp((percent / 100 - half) / 0.5, 0, 1);
    return sourceSeconds > 0 ? { phase, at: roundSeconds(sourceSeconds * share) } : null;
  }
  const lengthOf = ({ startSeconds, endSeconds }: TimelineRange) => endSeconds - startSeconds;
  let done = (percent / 100) * ranges.reduce((sum, range) => sum + lengthOf(range), 0);
  for (const range of ranges) {
    const length = lengthOf(range);
    const share = phaseShare(done / length);
    if (share !== null) return { phase, at: roundSeconds(range.startSeconds + length * share) };
    done -= length;
  }
  return null;
}

/** What of the source is ready. `point`: up to where a missing range has come. */
export function readySpans(
  missing: readonly TimelineRange[],
  sourceSeconds: SourceSeconds,
  point: SourceSeconds | null,
  isAllReady = false,
): SourceStretch[] {
  if (isAllReady) return [{ from: 0, to: sourceSeconds }];
  const ready: SourceStretch[] = [];
  let cursor = 0;
  for (const { startSeconds, endSeconds } of missing.toSorted(
    (one, other) => one.startSeconds - other.startSeconds,
  )) {
    ready.push({ from: cursor, to: startSeconds });
    if (point !== null && point > startSeconds)
      ready.push({ from: startSeconds, to: Math.min(point, endSeconds) });
    cursor = endSeconds;
  }
  ready.push({ from: cursor, to: sourceSeconds });
  return ready.filter(({ from, to }) => to > from);
}

/** Shares of a length, from 0 to 1. */
export type Share = SourceStretch;

/** Where on the joined cuts some spans of the source lie. */
export function spansToClipShares(cuts: readonly KeptSpan[], spans: readonly SourceStretch[]): Share[] {
  const lengthOf = ({ sourceStart, sourceEnd }: KeptSpan) => Math.max(0, sourceEnd - sourceStart);
  const total = cuts.reduce((sum, cut) => sum + lengthOf(cut), 0);
  if (total <= 0) return [];
  let before = 0;
  const shares = cuts.flatMap((cut) => {
    const start = before;
    before += lengthOf(cut);
    return spans.flatMap((span) => {
      const from = Math.max(span.from, cut.sourceStart);
      const to = Math.min(span.to, cut.sourceEnd);
      const at = (time: SourceSeconds) => roundSeconds((start + time - cut.sourceStart) / total);
      return to > from ? { from: at(from), to: at(to) } : [];
    });
  });
  return shares.sort((one, other) => one.from - other.from);
}

export interface PreparationState extends PreparationPoint {
  missing: readonly TimelineRange[];
}

export interface ReadyShares {
  video: Share[];
  sound: Share[];
}

export function clipReadyShares(
  cuts: readonly KeptSpan[],
  sourceSeconds: SourceSeconds,
  state: PreparationState | null,
): ReadyShares | null {
  if (!state) return null;
  const { phase, at, missing } = state;
  const sharesTo = (point: SourceSeconds | null) =>
    spansToClipShares(cuts, readySpans(missing, sourceSeconds, point));
  if (phase === 'thumbs') return { video: sharesTo(at), sound: sharesTo(null) };
  const range = missing.find(({ startSeconds, endSeconds }) => startSeconds <= at && at <= endSeconds);
  return { video: sharesTo(range?.endSeconds ?? at), sound: sharesTo(at) };
}
