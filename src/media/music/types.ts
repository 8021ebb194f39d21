/** Music as page and core both know it. Nothing here leads to Node. */

export type Tempo = 'slow' | 'medium' | 'fast';

/** What the catalogue tells of a track. */
export interface TrackFacts {
  genre: string;
  /** A Korean word. */
  mood: string;
  bpm: number;
  tempo: Tempo;
  seconds: number;
  uses: readonly string[];
  instruments: readonly string[];
}

/** A track as the page sees it. */
export interface MusicTrack extends Partial<TrackFacts> {
  /** What a clip stores: the file's name, behind "user:" for the user's own. */
  id: string;
  fileName: string;
  source: 'bundled' | 'user';
  title: string;
  artist: string;
  label: string;
  origin?: 'cc0' | 'synth';
  /** It isn't shipped, and can be used once it is `cached`. */
  remote?: true;
  cached?: boolean;
  /** The user removed it, but something still uses it. */
  hidden?: true;
}

export interface BgmTrack extends MusicTrack {
  path: string;
}

export interface BgmCopyResult {
  added: { file: string; path: string }[];
  failed: { name: string; reason: 'unsupported' | 'unwritable' | 'unreadable' }[];
}
