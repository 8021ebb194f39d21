/** Finds the hits of drums and bass in a track. The table of beats and downloaded tracks use the same measurement. */

/** Samples per second, seconds per frame, and how many seconds of a track are analysed. */
export const PCM = { rate: 4000, hop: 0.005, seconds: 75 } as const;
const HITS_MIN = 24;
const HEAD_MAX = 3;
const STEADY_SECONDS = 30;

const FRAME_SAMPLES = PCM.rate * PCM.hop;
/** Hits lie at least a quarter of a second apart. */
const MIN_GAP_FRAMES = 50;
/** A low note makes the level rise in every second frame by itself. A real hit also raises it over this many frames. */
const ATTACK_FRAMES = 6;
const SURROUND_FRAMES = 100;
const OVER_SURROUNDINGS = 1.8;
const SHARE_OF_STRONG = 0.3;

/** Writes the low frequencies as 32-bit floats to standard output. */
export const decodeArgs = (file: string): string[] => [
  ...['-v', 'error', '-t', String(PCM.seconds), '-i', file],
  ...['-af', `lowpass=f=180,aresample=${PCM.rate}`, '-ac', '1', '-f', 'f32le', '-'],
];

/** Returns for each frame how much louder it is than the previous one. */
export function onsetsOf(samples: Float32Array): number[] {
  const levels = Array.from({ length: Math.floor(samples.length / FRAME_SAMPLES) }, (_, frame) => {
    const own = samples.subarray(frame * FRAME_SAMPLES, (frame + 1) * FRAME_SAMPLES);
    return Math.hypot(...own) / Math.sqrt(FRAME_SAMPLES);
  });
  return levels.map((level, frame) => Math.max(0, level - (levels[frame - 1] ?? level)));
}

/**
 * Returns hits in seconds, in ascending order. The strongest rises are taken first and suppress weaker ones close to
 * them.
 */
export function hitsOf(onsets: readonly number[]): number[] {
  const meanOf = (from: number, to: number) => {
    const part = onsets.slice(Math.max(0, from), to);
    return part.reduce((sum, onset) => sum + onset, 0) / part.length;
  };
  const strong = [...onsets].sort((a, b) => b - a)[Math.floor(onsets.length / 200)] ?? 0;
  const rises = onsets
    .map((onset, frame) => ({ onset, frame }))
    .filter(
      ({ onset, frame }) =>
        onset > strong * SHARE_OF_STRONG &&
        meanOf(frame - 1, frame - 1 + ATTACK_FRAMES) >
          OVER_SURROUNDINGS * meanOf(frame - SURROUND_FRAMES, frame + SURROUND_FRAMES),
    )
    .sort((a, b) => b.onset - a.onset);

  const frames: number[] = [];
  for (const { frame } of rises) {
    if (frames.every((taken) => Math.abs(taken - frame) >= MIN_GAP_FRAMES)) frames.push(frame);
  }
  return frames.sort((a, b) => a - b).map((frame) => Number((frame * PCM.hop).toFixed(3)));
}

/** Whether cuts can follow the beat. A track whose drums start late has no beat in a short video. */
export function steady(entry: { hits: readonly number[] } | undefined): boolean {
  const early = entry?.hits.filter((hit) => hit < STEADY_SECONDS) ?? [];
  return early.length >= HITS_MIN && early[0]! <= HEAD_MAX;
}
