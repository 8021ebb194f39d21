/** Computes the volume of the film's music at one moment for the stage. It follows `buildBgmAudioFilter`. */
import type { PlayedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import type { RenderCut, RenderPayload } from '#shared/render/render-payload.ts';
import { DUCKING, getBgmFadeSeconds } from './audio-graph.ts';
import { type AudioLevels, amplitudeOf } from './level-curve.ts';

/** Root mean square of speech in each of the two channels, after the loudness filter. */
const EVEN_VOICE = 0.106;
/** ffmpeg's compressor recovers this many times as fast as its `release` states. */
const RELEASE_HASTE = 4;
/**
 * The compressor's level rises faster than it falls. So it follows the peaks of a voice, which are far above its root
 * mean square.
 */
const OVER_MEAN = 1.9;
/** After this many times the release time, even the loudest voice has no effect any more. */
const REMEMBERED_RELEASES = 7;

export function fadeGain(at: PlayedSeconds, length: PlayedSeconds, fades: boolean): number {
  const fade = getBgmFadeSeconds(length, fades);
  return fade ? clamp(Math.min(at, length - at) / fade, 0, 1) : 1;
}

type SourceRange = Pick<RenderCut, 'sourceStartSeconds' | 'sourceEndSeconds'>;

/** Sums from a source's start up to each of its levels. */
interface HeardSums {
  power: Float64Array;
  count: Uint32Array;
}

/** Cached, so that the levels of long sources aren't added up again at every edit. */
const knownSums = new WeakMap<readonly number[], HeardSums>();

function heardSums(levels: readonly number[]): HeardSums {
  const known = knownSums.get(levels);
  if (known) return known;
  const sums = { power: new Float64Array(levels.length + 1), count: new Uint32Array(levels.length + 1) };
  for (const [place, level] of levels.entries()) {
    sums.power[place + 1] = sums.power[place]! + amplitudeOf(level) ** 2;
    sums.count[place + 1] = sums.count[place]! + Number(level > 0);
  }
  knownSums.set(levels, sums);
  return sums;
}

const heardWithin = (
  sums: ArrayLike<number>,
  step: number,
  { sourceStartSeconds, sourceEndSeconds }: SourceRange,
) => {
  const last = sums.length - 1;
  const [from, to] = [Math.floor(sourceStartSeconds / step), Math.ceil(sourceEndSeconds / step)];
  return sums[clamp(to, 0, last)]! - sums[clamp(from, 0, last)]!;
};

/** Whoever speaks is heard for more than this share of the time, even with a very quiet voice or single words. */
const SPOKEN_SHARE = 0.1;
/** A single sentence is heard for this much of a second. A cup that clinks or a door that closes is heard for less. */
const SENTENCE_SECONDS = 0.8;

/** Whether these parts of a source are silent but for short noises. A source that couldn't be measured counts as heard. */
function isUnheard({ step, levels }: AudioLevels, cuts: readonly SourceRange[]): boolean {
  const { count } = heardSums(levels);
  const heard = (cut: SourceRange) => step * heardWithin(count, step, cut);
  const hasSentence = ({ sourceStartSeconds, sourceEndSeconds: end }: SourceRange) => {
    for (let at = sourceStartSeconds; at < end; at += step) {
      const second = { sourceStartSeconds: at, sourceEndSeconds: Math.min(at + 1, end) };
      if (heard(second) >= SENTENCE_SECONDS) return true;
    }
    return false;
  };
  const whole = cuts.reduce((sum, cut) => sum + cut.sourceEndSeconds - cut.sourceStartSeconds, 0);
  const total = cuts.reduce((sum, cut) => sum + heard(cut), 0);
  return levels.length > 0 && total <= SPOKEN_SHARE * whole && !cuts.some(hasSentence);
}

interface SourceSound {
  hasAudio: boolean;
  /** Null while it is being measured. */
  levels: AudioLevels | null;
}

/** Whether nothing but its music is heard in a film. Film and stage both ask this, since such music is much louder. */
export function isMusicAlone(
  { narration, sourceVolume, candidate }: Pick<RenderPayload, 'narration' | 'sourceVolume' | 'candidate'>,
  { hasAudio, levels }: SourceSound,
): boolean {
  if (narration) return false;
  if (sourceVolume === 0 || !hasAudio) return true;
  return levels !== null && isUnheard(levels, candidate?.segments ?? []);
}

/**
 * Returns the approximate factor by which the film's voice enhancement amplifies these parts of a source. Without speech
 * it is 1, since the hiss of a quiet room would become as loud as a voice.
 */
export function voiceLift(sound: AudioLevels, cuts: readonly SourceRange[]): number {
  if (isUnheard(sound, cuts)) return 1;
  const { step, levels } = sound;
  const { power, count } = heardSums(levels);
  const total = (sums: ArrayLike<number>) => cuts.reduce((sum, cut) => sum + heardWithin(sums, step, cut), 0);
  const mean = total(power) / total(count);
  return mean > 0 ? EVEN_VOICE / Math.sqrt(mean) : 1;
}

/** The loudness filter decides from this many seconds whether a film begins with a pause. */
const START_SECONDS = 3;
/** Noise is steadier than this, in shares of the range of levels. Between its words, speech is much quieter. */
const STEADY = 0.2;

/**
 * Returns by how many decibels a film's start must be quieter than the whole to count as a pause. A prayer before a song
 * can be 18 dB quieter, and so can the noise of a street before the first word.
 */
export function startPause({ step, levels }: AudioLevels, cuts: readonly SourceRange[]): number {
  const start = cuts
    .flatMap((cut) => levels.slice(cut.sourceStartSeconds / step, cut.sourceEndSeconds / step))
    .slice(0, START_SECONDS / step)
    .sort((one, other) => one - other);
  const at = (share: number) => start[Math.floor(share * start.length)] ?? 0;
  return at(0.9) - at(0.1) < STEADY ? 14 : 20;
}

/**
 * Returns the share of the volume that a sound keeps under a voice, from 0 to 1. `at` is a time of the voice's file, and
 * `voiceGain` is the film's amplification of it.
 */
export function duckingGain(
  { step, levels }: AudioLevels,
  at: SourceSeconds,
  voiceGain: number,
  { threshold, ratio, releaseMs } = DUCKING,
): number {
  const release = releaseMs / 1000 / RELEASE_HASTE;
  const now = Math.floor(at / step);
  let power = 0;
  for (let back = 0; back * step < REMEMBERED_RELEASES * release; back += 1) {
    const voice = amplitudeOf(levels[now - back] ?? 0) * voiceGain * OVER_MEAN;
    power = Math.max(power, voice ** 2 * Math.exp((-back * step) / release));
  }
  return Math.min(1, (threshold / Math.sqrt(power)) ** (1 - 1 / ratio));
}
