/** Fits a reel to the chosen length, with one tempo for all voices and a pause after each. */

import { roundTo } from '#shared/numbers.ts';
import { VOICE_EDGE } from '#shared/scratch/bake.ts';
import { FIT_SECONDS } from '#shared/scratch/plan.ts';
import { lengthOr0, reelPlan, round3 } from './reel-plan.ts';

/** Outside these limits a voice sounds hurried or tired. */
const TEMPO = { min: 0.95, max: 1.08 } as const;
const BASE_TEMPO_MAX = 1.5;
const PAD_MAX = 0.4;
/** Seconds. A reel this close to the chosen length stays unchanged. */
const SLACK = 1;
const PAD_SLACK = 0.2;
const HEAD_TRIM = `silenceremove=start_periods=1:start_threshold=-50dB:start_silence=${VOICE_EDGE}`;
const EDGE_TRIM = `${HEAD_TRIM},areverse,${HEAD_TRIM},areverse`;

export interface VoiceFit {
  tempo: number;
  /** Seconds of silence after every voice. */
  pad: number;
}

const fitOn = (value: unknown): value is number => FIT_SECONDS.some((seconds) => seconds === value);

const lengthAt = (voices: readonly number[], tempo: number, pad = 0) =>
  reelPlan(voices.map((seconds) => ({ voiceSeconds: seconds && seconds / tempo + pad }))).duration;

/** Returns the slowest tempo at which the reel isn't too long. */
function fitTempo(voices: readonly number[], target: number): number {
  if (Math.abs(lengthAt(voices, 1) - target) <= SLACK) return 1;
  let [low, high]: [number, number] = [TEMPO.min, TEMPO.max];
  if (lengthAt(voices, high) >= target) return high;
  if (lengthAt(voices, low) <= target) return low;
  for (let round = 0; round < 30; round++) {
    const middle = (low + high) / 2;
    if (lengthAt(voices, middle) > target) low = middle;
    else high = middle;
  }
  return round3(high);
}

function fitPlan(voices: readonly number[], target: unknown): VoiceFit {
  const spoken = voices.filter(Boolean).length;
  if (!fitOn(target) || spoken === 0) return { tempo: 1, pad: 0 };
  const tempo = fitTempo(voices, target);
  const shortWith = (pad: number) => target - lengthAt(voices, tempo, pad);
  if (shortWith(0) <= SLACK) return { tempo, pad: 0 };

  // A scene of the shortest allowed length absorbs part of its pause, so the remaining time is distributed again.
  let pad = 0;
  for (let round = 0; round < 5 && pad < PAD_MAX && shortWith(pad) > PAD_SLACK; round++) {
    pad = Math.min(PAD_MAX, pad + shortWith(pad) / spoken);
  }
  return { tempo, pad: roundTo(pad, 2) };
}

/** `base` is the speed-up that the server left to the application. The tempo for the chosen length is added to it. */
export function fitWithBase(voiceSeconds: readonly number[], target: unknown, base?: unknown): VoiceFit {
  const baseTempo = typeof base === 'number' && base > 1 && base <= BASE_TEMPO_MAX ? base : 1;
  const { tempo, pad } = fitPlan(
    voiceSeconds.map((seconds) => lengthOr0(seconds) / baseTempo),
    target,
  );
  return { tempo: round3(tempo * baseTempo), pad };
}

/** Also removes the silence at both ends, which would lengthen the gaps between scenes. */
export function tempoArgs(input: string, { tempo, pad }: VoiceFit, output: string): string[] {
  const filters = [EDGE_TRIM, tempo !== 1 && `atempo=${tempo}`, pad > 0 && `apad=pad_dur=${pad}`];
  return [
    ...['-v', 'error', '-y', '-i', input, '-vn', '-filter:a', filters.filter(Boolean).join(',')],
    ...['-c:a', 'pcm_s16le', '-f', 'wav', output],
  ];
}
