import type { Lyrics, Song } from '#ai/create/pick-song.ts';
import type { OkAnswer } from '#shared/answer.ts';

/** "song-mr" has only the accompaniment. */
export const SONG_MAKE_OPTIONS = ['song-2m', 'song-3m', 'song-mr'] as const;
export type SongMakeOption = (typeof SONG_MAKE_OPTIONS)[number];

interface SongVersion {
  index: number;
  mime: 'audio/mpeg';
  audioBase64: string;
  seconds?: number;
  /** Set when this version is in the music library. */
  kept?: KeptSong;
}

export interface MadeSong {
  takeId: string;
  versions: SongVersion[];
  /** Number of versions that the server could not make. */
  missed?: number;
  /** The disk has no room for it yet. Closing the application now could lose it. */
  isUnstored?: true;
}

export interface KeptSong {
  path: string;
  file: string;
  kind: 'music';
}

export interface SongRequests {
  /** With `onlyOpen`, only lyrics that were ordered before are fetched. The reason "gone" means that there are none. */
  'church:song-lyrics': (payload: { song: Song; onlyOpen?: true }) => OkAnswer<{ lyrics: Lyrics }>;
  /**
   * The songs of the `heard` takes go into the music library once the new one has arrived. A song that couldn't be downloaded is
   * delivered when the same one is requested again. Only if the user has heard it, another one is made from the same
   * lyrics.
   */
  'church:song-make': (payload: {
    option: SongMakeOption;
    song: Song;
    heard: readonly string[];
  }) => OkAnswer<MadeSong>;
  /**
   * Returns all songs that the user has neither put away nor replaced, the latest first, also after a restart. `isComing`:
   * he has ordered another one, which arrives by itself.
   */
  'church:song-heard': () => OkAnswer<{ songs: MadeSong[]; isComing: boolean }>;
  /** Copies one version into the music library. Possible reasons: off, missing, add-failed. */
  'church:song-keep': (payload: { takeId: string; index: number }) => OkAnswer<{ asset: KeptSong }>;
  'church:song-reveal': (payload: { path: string }) => OkAnswer;
  'church:song-drop': (payload: { takeId: string }) => OkAnswer;
}

export interface SongPushes {
  /** Another song can be heard, perhaps one that no page was waiting for, or one that was coming has been refunded. */
  'church:song-arrived': null;
}
