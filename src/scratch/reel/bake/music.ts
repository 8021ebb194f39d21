/** Chooses the music track of a new reel and finds its beats. */
import { readdir } from 'node:fs/promises';
import { captureProcessOutput, HANG_MS } from '#kit/process/run-process.ts';
import { BGM_CATALOG } from '#media/music/bgm-catalog.ts';
import { decodeArgs, hitsOf, onsetsOf } from '#media/music/hit-measure.ts';
import { type MusicPick, scratchBgmFor } from '../../run/materials/music-pick.ts';
import { bgmTurn } from '../cuts/beats.ts';

/** Tense music announces a crime or a race. Nobody chose it for this film, and a school's notice has neither. */
const FITTING = BGM_CATALOG.filter(({ genre }) => genre !== 'tension');

const DECODE_LIMITS = { maxBytes: 8 * 2 ** 20, timeoutMs: HANG_MS };

/**
 * Every flow has a folder in `scratchRoot`. Their number selects the track, so that flows of the same mood use
 * different ones.
 */
export async function pickMusic(
  mood: string,
  scratchRoot: string,
  plain: boolean,
): Promise<MusicPick | null> {
  const flows = await readdir(scratchRoot).catch(() => []);
  return (!plain && bgmTurn(mood, FITTING, flows.length)) || scratchBgmFor(mood, FITTING);
}

export function trackOf(bgmId?: string | null): MusicPick | null {
  const track = BGM_CATALOG.find(({ file }) => file === bgmId);
  return track ? { file: track.file, remote: Boolean(track.remote) } : null;
}

/** Returns no beats for a track that can't be decoded. */
export async function fetchedHits(path: string, ffmpeg: string, signal: AbortSignal): Promise<number[]> {
  const bytes = await captureProcessOutput(ffmpeg, decodeArgs(path), { ...DECODE_LIMITS, signal }).catch(
    () => null,
  );
  if (!bytes) return [];
  return hitsOf(onsetsOf(new Float32Array(new Uint8Array(bytes).buffer, 0, bytes.length >> 2)));
}
