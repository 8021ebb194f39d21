import type { Lyrics, Song } from '#ai/create/pick-song.ts';
import type { OkAnswer } from '#shared/answer.ts';

/** "song-mr" is the accompaniment alone. */
export const SONG_MAKE_OPTIONS = ['song-2m', 'song-3m', 'song-mr'] as const;
export type SongMakeOption = (typeof SONG_MAKE_OPTIONS)[number];

interface SongVersion {
  index: number;
  mime: 'audio/mpeg';
  audioBase64: string;
  seconds?: number;
}

export interface MadeSong {
  takeId: string;
  versions: SongVersion[];
  /** How many versions the server could not make. */
  missed?: number;
}

export interface KeptSong {
  path: string;
  file: string;
  kind: 'music';
}

export interface SongRequests {
  'church:song-lyrics': (payload: { song: Song }) => OkAnswer<{ lyrics: Lyrics }>;
  /** The song before is gone once this one is here. One that could not be fetched comes when it is asked for again. */
  'church:song-make': (payload: { option: SongMakeOption; song: Song }) => OkAnswer<MadeSong>;
  /** Copies one version into the music library. Reasons: off, missing, add-failed. */
  'church:song-keep': (payload: { takeId: string; index: number }) => OkAnswer<{ asset: KeptSong }>;
  'church:song-reveal': (payload: { path: string }) => OkAnswer;
  'church:song-drop': (payload: { takeId: string }) => OkAnswer;
}
