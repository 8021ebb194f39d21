/**
 * Cuts with a speed of their own. Such a cut is drawn at an extra rate, so that the clip's speed on top of it gives
 * the cut's own; everything timed inside the cut moves onto the body with it.
 */

import { decimalText, roundTo } from '#shared/numbers.ts';
import type { CutCaption, StoredCue } from '#shared/render/caption-types.ts';
import type { PlanSegment } from '#shared/render/render-types.ts';
import { normalizeShortsSpeed, retimeFilter } from './playback-speed.ts';

/** Room for the noise of repeated halving. */
const EPSILON = 1e-9;

const usableRate = (rate: number | undefined) =>
  rate !== undefined && Number.isFinite(rate) && rate > 0 ? rate : 1;

/** The cut's speed over the clip's; 1 for a cut without its own. It may lie outside the range of speeds. */
export function segmentRate(cutSpeed: unknown, clipSpeed: unknown): number {
  if (cutSpeed === undefined || cutSpeed === null) return 1;
  return roundTo(normalizeShortsSpeed(cutSpeed) / normalizeShortsSpeed(clipSpeed), 6);
}

export function rateOf(segment: Pick<PlanSegment, 'rate'>): number {
  return usableRate(segment.rate);
}

/** What to read of the source. `durationSeconds` is the length on the body and wrong for seeking. */
export function sourceDurationOf(
  segment: Pick<PlanSegment, 'durationSeconds' | 'sourceDurationSeconds'>,
): number {
  const own = segment.sourceDurationSeconds;
  return own !== undefined && Number.isFinite(own) && own >= 0 ? own : segment.durationSeconds;
}

export function getRateVideoFilter(rate: number | undefined, frameRate?: number): string {
  return retimeFilter(usableRate(rate), frameRate);
}

/** One tempo filter reaches from half to double speed, so a stronger change takes several. The pitch stays. */
export function getRateAudioFilter(rate: number | undefined): string {
  const stages: number[] = [];
  let rest = usableRate(rate);
  for (; rest > 2 + EPSILON; rest /= 2) stages.push(2);
  for (; rest < 0.5 - EPSILON; rest *= 2) stages.push(0.5);
  stages.push(roundTo(rest, 6));
  return stages
    .filter((stage) => stage !== 1)
    .map((stage) => `,atempo=${decimalText(stage)}`)
    .join('');
}

/** Gives cuts with their own speed their rate and their times on the body. Without one, the list itself. */
export function applySegmentRates(segments: PlanSegment[], clipSpeed: unknown): PlanSegment[] {
  const rated = segments.map((segment) => {
    const rate = segmentRate(segment.speed, clipSpeed);
    return rate === 1 ? segment : withRate(segment, rate);
  });
  return rated.some((segment, index) => segment !== segments[index]) ? rated : segments;
}

function withRate(segment: PlanSegment, rate: number): PlanSegment {
  return {
    ...segment,
    rate,
    sourceDurationSeconds: segment.durationSeconds,
    durationSeconds: segment.durationSeconds / rate,
    captions: segment.captions.map((caption) => captionAtRate(caption, rate)),
  };
}

function captionAtRate(caption: CutCaption, rate: number): CutCaption {
  const scaled: CutCaption = {
    ...caption,
    startSeconds: caption.startSeconds / rate,
    endSeconds: caption.endSeconds / rate,
  };
  if (caption.words) {
    scaled.words = caption.words.map((word) => ({ ...word, from: word.from / rate, to: word.to / rate }));
  }
  if (caption.cues) scaled.cues = caption.cues.map((cue) => cueAtRate(cue, rate));
  return scaled;
}

/** Cues of older projects are plain texts, and a cue may carry no times. */
function cueAtRate(cue: StoredCue, rate: number): StoredCue {
  if (typeof cue === 'string') return cue;
  const scaled = { ...cue };
  if (typeof cue.fromSeconds === 'number') scaled.fromSeconds = cue.fromSeconds / rate;
  if (typeof cue.toSeconds === 'number') scaled.toSeconds = cue.toSeconds / rate;
  return scaled;
}
