/**
 * Cuts with their own speed. Such a cut is drawn at an extra rate, so that it reaches its own speed once the clip's
 * speed is applied, too. Times inside the cut are converted by the same rate.
 */

import { decimalText, roundTo } from '#shared/numbers.ts';
import type { CutCaption, StoredCue } from '#shared/render/caption-types.ts';
import type { PlanSegment } from '#shared/render/render-types.ts';
import { retimeFilter } from './playback-speed.ts';

/** Allows for rounding errors when a rate is halved repeatedly. */
const EPSILON = 1e-9;

const usableRate = (rate: number | undefined) =>
  rate !== undefined && Number.isFinite(rate) && rate > 0 ? rate : 1;

/**
 * The cut's speed divided by the clip's, or 1 for a cut without its own. The result may lie outside the range of
 * speeds.
 */
export function segmentRate(cutSpeed: number | undefined, clipSpeed = 1): number {
  return cutSpeed === undefined ? 1 : roundTo(cutSpeed / clipSpeed, 6);
}

export function rateOf(segment: Pick<PlanSegment, 'rate'>): number {
  return usableRate(segment.rate);
}

/**
 * How many seconds of the source a cut shows. `durationSeconds` is its length on the body, and can't be used for
 * reading the source.
 */
export function sourceDurationOf(
  segment: Pick<PlanSegment, 'durationSeconds' | 'sourceDurationSeconds'>,
): number {
  const own = segment.sourceDurationSeconds;
  return own !== undefined && Number.isFinite(own) && own >= 0 ? own : segment.durationSeconds;
}

/**
 * Returns the filter that changes the speed of the picture. It takes exactly as many pictures from the source as the
 * film needs.
 */
export function getRateVideoFilter(rate: number | undefined): string {
  return retimeFilter(usableRate(rate));
}

/**
 * The filters that change the speed of sound at the same pitch. One filter only reaches from half to double speed, so
 * stronger changes need several.
 */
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

/** Adds rate and body times to cuts with their own speed. Returns the same list when there are none. */
export function applySegmentRates(segments: PlanSegment[], clipSpeed: number): PlanSegment[] {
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

/** Converts the times of a stored cue. Older projects store plain texts, and some cues have no times. */
function cueAtRate(cue: StoredCue, rate: number): StoredCue {
  if (typeof cue === 'string') return cue;
  const scaled = { ...cue };
  if (typeof cue.fromSeconds === 'number') scaled.fromSeconds = cue.fromSeconds / rate;
  if (typeof cue.toSeconds === 'number') scaled.toSeconds = cue.toSeconds / rate;
  return scaled;
}
