/**
 * Computes the exact lengths of the pieces that are joined to a clip's body, so that captions stay in time to the end.
 */
import { FINAL_FRAME_RATE } from '#shared/limits.ts';
import { IN_STEREO } from '#shared/render/in-stereo.ts';
import { getRateAudioFilter } from './segment-speed.ts';

const SEGMENT_SAMPLE_RATE = 48000;

const usableFrameRate = (frameRate: number) => (frameRate > 0 ? frameRate : FINAL_FRAME_RATE);

/**
 * The number of frames of each piece. The running total is rounded instead of each piece, since rounding errors would
 * add up.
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

/** Where the sound jumps to another place of the source, its level would jump, too, which is heard as a click. */
const JUMP_FADE_SECONDS = 0.005;

/**
 * The filters for the sound of one piece, from the first input to `[sa]`. They add silence where the source's sound
 * starts late or ends early, so that sound and frames are equally long. `jumps` tells at which ends another place of
 * the source follows.
 */
export function segmentAudioFilter(
  frames: number,
  frameRate: number,
  sampleRate = SEGMENT_SAMPLE_RATE,
  rate = 1,
  jumps = { before: false, after: false },
): string {
  const samples = segmentSampleCount(frames, frameRate, sampleRate);
  const faded = Math.round(JUMP_FADE_SECONDS * sampleRate);
  const chain = [
    `aresample=${sampleRate}:async=1:first_pts=0`,
    // This filter goes by the number of samples, so all silence must already be in.
    ...getRateAudioFilter(rate).split(',').filter(Boolean),
    'aformat=sample_fmts=s16',
    IN_STEREO,
    `apad=whole_len=${samples}`,
    `atrim=end_sample=${samples}`,
    ...(jumps.before ? [`afade=ns=${faded}`] : []),
    ...(jumps.after ? [`afade=t=out:ss=${samples - faded}:ns=${faded}`] : []),
  ];
  return `[0:a]${chain.join(',')}[sa]`;
}
