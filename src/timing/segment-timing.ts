/** Exact lengths of the pieces a body is joined from, so that it never drifts from its captions. */
import { FINAL_FRAME_RATE } from '#shared/limits.ts';
import { getRateAudioFilter } from './segment-speed.ts';

const SEGMENT_SAMPLE_RATE = 48000;

const usableFrameRate = (frameRate: number) => (frameRate > 0 ? frameRate : FINAL_FRAME_RATE);

/**
 * How many frames each piece gets. The running sum is rounded, not each piece: half-frame errors would add up
 * along the body.
 */
export function segmentFrameCounts(durations: readonly number[], frameRate: number): number[] {
  const rate = usableFrameRate(frameRate);
  let seconds = 0;
  let placed = 0;
  return durations.map((duration) => {
    seconds += Math.max(0, duration || 0);
    const frames = Math.max(1, Math.round(seconds * rate) - placed);
    placed += frames;
    return frames;
  });
}

export function segmentSampleCount(
  frames: number,
  frameRate: number,
  sampleRate = SEGMENT_SAMPLE_RATE,
): number {
  return Math.round((Math.max(0, frames || 0) * sampleRate) / usableFrameRate(frameRate));
}

/**
 * The sound of one piece, from the first input to `[sa]`: silence where the source's sound begins late or ends
 * early, and exactly as many samples as its frames last.
 */
export function segmentAudioFilter(
  frames: number,
  frameRate: number,
  sampleRate = SEGMENT_SAMPLE_RATE,
  rate = 1,
): string {
  const samples = segmentSampleCount(frames, frameRate, sampleRate);
  const chain = [
    ...getRateAudioFilter(rate).split(',').filter(Boolean),
    `aresample=${sampleRate}:async=1:first_pts=0`,
    'aformat=sample_fmts=s16:channel_layouts=stereo',
    `apad=whole_len=${samples}`,
    `atrim=end_sample=${samples}`,
  ];
  return `[0:a]${chain.join(',')}[sa]`;
}
