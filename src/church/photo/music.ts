import { roundTo } from '#shared/numbers.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';
import type { PhotoTools } from './tools.ts';

const BGM_ID_MAX = 200;
const BEAT_SECONDS = 20;
const BEAT_FILTER = 'silencedetect=n=-35dB:d=0.05';
/** Seconds. Silence that begins later than this belongs to the music and isn't skipped. */
const BEAT_LEAD_START = 0.05;

type Music = Pick<ChurchDeps, 'bgmReady'>;

export const isBgmId = (id: unknown) => typeof id === 'string' && id !== '' && id.length <= BGM_ID_MAX;

/** Downloads a remote track first. Returns null when the track isn't available. */
export async function musicPathOf(id: unknown, { bgmReady }: Music): Promise<string | null> {
  return (isBgmId(id) && (await bgmReady(id).catch(() => null))?.track?.path) || null;
}

function firstSilenceEnd(log: string): number {
  const [, start, end] = /silence_start: (\S+).*?silence_end: (\S+)/s.exec(log) ?? [];
  return Number(start) <= BEAT_LEAD_START && Number(end) > 0 ? roundTo(Number(end), 3) : 0;
}

/**
 * Returns the second at which a track's silent beginning ends: 0 when there is no silence, and null when it can't be
 * measured.
 */
export async function firstBeatOf(id: unknown, music: Music, tools: PhotoTools): Promise<number | null> {
  const path = await musicPathOf(id, music);
  if (!path) return null;
  const args = [
    '-hide_banner',
    '-nostats',
    '-t',
    `${BEAT_SECONDS}`,
    '-i',
    path,
    '-vn',
    '-af',
    BEAT_FILTER,
    '-f',
    'null',
    '-',
  ];
  return tools.ffmpeg(args).then(
    ({ stderr }) => firstSilenceEnd(stderr),
    () => null,
  );
}
