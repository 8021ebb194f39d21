// Progress of the timeline's pictures and sound curve. For each part of the source, the core first makes the pictures
// and then the sound curve.

import type { SourceStretch } from '#editing/script/script-cuts.ts';
import type { TimelineProgress } from '#media/timeline/media-timeline.ts';
import type { TimelineRange } from '#media/timeline/timeline-ranges.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import type { KeptSpan } from '#shared/project/cuts/cut-times.ts';
import { roundSeconds } from '#shared/project/project-types.ts';

const SLACK = 1e-9;

interface PreparationPoint {
  phase: 'thumbs' | 'waveform';
  /** The position that the running phase has reached. */
  at: SourceSeconds;
}

/** `ranges` are the parts being prepared; null for the whole source. */
export function preparationPoint(
  progress: number,
  phase: TimelineProgress['phase'],
  ranges: readonly TimelineRange[] | null,
  sourceSeconds: SourceSeconds,
): PreparationPoint | null {
  if (!Number.isFinite(progress) || (phase !== 'thumbs' && phase !== 'waveform')) return null;
  const percent = clamp(progress, 0, 100);
  const half = phase === 'thumbs' ? 0 : 0.5;
  /** Converts overall progress to that of the running phase; null when another phase runs. */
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

export function picturedRanges(
  ranges: readonly TimelineRange[],
  { phase, at }: PreparationPoint,
): TimelineRange[] {
  return ranges
    .filter(({ startSeconds }) => startSeconds <= at)
    .map(({ startSeconds, endSeconds }) => ({
      startSeconds,
      endSeconds: phase === 'thumbs' ? Math.min(at, endSeconds) : endSeconds,
    }));
}

/** A range in shares of a length, from 0 to 1. */
export type Share = SourceStretch;

/** Converts ranges of the source to their places on the joined cuts. */
function spansToClipShares(cuts: readonly KeptSpan[], spans: readonly SourceStretch[]): Share[] {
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

/** The parts of the source that are ready, for whichever clip they were made. The ranges in a list don't overlap. */
export type PreparationState = Record<keyof ReadyShares, readonly TimelineRange[]>;

export interface ReadyShares {
  video: Share[];
  sound: Share[];
}

export function clipReadyShares(cuts: readonly KeptSpan[], { video, sound }: PreparationState): ReadyShares {
  const sharesOf = (ranges: readonly TimelineRange[]) =>
    spansToClipShares(
      cuts,
      ranges.map(({ startSeconds, endSeconds }) => ({ from: startSeconds, to: endSeconds })),
    );
  return { video: sharesOf(video), sound: sharesOf(sound) };
}
