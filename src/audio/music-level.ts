/** How loud the film's music is at one moment: what `buildBgmAudioFilter` does, for the stage. */
import type { PlayedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import type { RenderCut } from '#shared/render/render-payload.ts';
import { DUCKING, getBgmFadeSeconds } from './audio-graph.ts';
import { type AudioLevels, amplitudeOf } from './level-curve.ts';

/** The root mean square of speech that the loudness filter has evened out. */
const EVEN_VOICE = 0.15;
/** ffmpeg's compressor lets go four times as fast as its `release` says. */
const RELEASE_SECONDS = DUCKING.releaseMs / 4000;
/** It rises faster than it falls, and so rides on the beats of a voice, far above its root mean square. */
const OVER_MEAN = 1.9;
const REMEMBERED_SECONDS = 1;

export function fadeGain(at: PlayedSeconds, length: PlayedSeconds, fades: boolean): number {
  const fade = getBgmFadeSeconds(length, fades);
  return fade ? clamp(Math.min(at, length - at) / fade, 0, 1) : 1;
}

type SourceRange = Pick<RenderCut, 'sourceStartSeconds' | 'sourceEndSeconds'>;

/** By about how much the film's voice enhancement raises these stretches of a source. */
export function voiceLift({ step, levels }: AudioLevels, cuts: readonly SourceRange[]): number {
  const heard = cuts
    .flatMap((cut) =>
      levels.slice(Math.floor(cut.sourceStartSeconds / step), Math.ceil(cut.sourceEndSeconds / step)),
    )
    .filter((level) => level > 0);
  const power = heard.reduce((sum, level) => sum + amplitudeOf(level) ** 2, 0) / heard.length;
  return power > 0 ? EVEN_VOICE / Math.sqrt(power) : 1;
}

/** From 0 to 1: what the voice leaves of the music. `voiceGain` is what the film does to the source. */
export function duckingGain({ step, levels }: AudioLevels, at: SourceSeconds, voiceGain: number): number {
  const now = Math.floor(at / step);
  let power = 0;
  for (let back = 0; back * step < REMEMBERED_SECONDS; back += 1) {
    const voice = amplitudeOf(levels[now - back] ?? 0) * voiceGain * OVER_MEAN;
    power = Math.max(power, voice ** 2 * Math.exp((-back * step) / RELEASE_SECONDS));
  }
  return Math.min(1, (DUCKING.threshold / Math.sqrt(power)) ** (1 - 1 / DUCKING.ratio));
}
