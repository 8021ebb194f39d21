import { BGM_CATALOG } from './bgm-catalog.ts';

const TRACKS = new Map(BGM_CATALOG.map((row) => [row.file, row]));
const RATE = 48000;
/** Notes still sound where the track starts over. Breaking them off would be heard as a click. */
const FADE_SECONDS = 0.02;

/**
 * When a track starts over under a film of this length; null for one that is played to its end. Our own end in a last
 * chord and start over where that would begin, so that the beat goes on.
 */
export function loopSeconds(file: string, filmSeconds: number): number | null {
  const track = TRACKS.get(file);
  return track?.loop && filmSeconds > track.seconds ? track.loop : null;
}

/** The input of a track that lasts as long as its film, and the filters that its sound passes first. */
export function loopedMusic(path: string, loop: number | null): { input: string[]; filters: string } {
  if (!loop) return { input: ['-stream_loop', '-1', '-i', path], filters: '' };
  const fade = `afade=t=out:st=${loop - FADE_SECONDS}:d=${FADE_SECONDS}`;
  return {
    input: ['-i', path],
    filters: `aresample=${RATE},atrim=end=${loop},${fade},aloop=loop=-1:size=${Math.round(loop * RATE)},`,
  };
}
