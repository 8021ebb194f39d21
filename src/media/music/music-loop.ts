import { BGM_CATALOG } from './bgm-catalog.ts';

const TRACKS = new Map(BGM_CATALOG.map((row) => [row.file, row]));
const RATE = 48000;
/** Seconds. Notes still sound where the track starts again, and cutting them off would cause an audible click. */
const FADE_SECONDS = 0.02;

/**
 * Returns after how many seconds a track starts again under a film of this length, or null when it plays to its end.
 * Our own tracks end in a final chord and start again before it, so that the beat continues.
 */
export function loopSeconds(file: string, filmSeconds: number): number | null {
  const track = TRACKS.get(file);
  return track?.loop && filmSeconds > track.seconds ? track.loop : null;
}

/** Returns the input for a track that lasts as long as its film, and the filters for its sound. */
export function loopedMusic(path: string, loop: number | null): { input: string[]; filters: string } {
  if (!loop) return { input: ['-stream_loop', '-1', '-i', path], filters: '' };
  const fade = `afade=t=out:st=${loop - FADE_SECONDS}:d=${FADE_SECONDS}`;
  return {
    input: ['-i', path],
    filters: `aresample=${RATE},atrim=end=${loop},${fade},aloop=loop=-1:size=${Math.round(loop * RATE)},`,
  };
}
