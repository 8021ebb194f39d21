/** Types of music, shared by page and core. This file must not import Node modules. */

export type Tempo = 'slow' | 'medium' | 'fast';

/** Facts about a track from the catalogue. */
export interface TrackFacts {
  genre: string;
  /** The mood as a Korean word. */
  mood: string;
  bpm: number;
  tempo: Tempo;
  seconds: number;
  uses: readonly string[];
  instruments: readonly string[];
}

/** A track as the page sees it. */
export interface MusicTrack extends Partial<TrackFacts> {
  /** The id that clips store: the file name, with the prefix "user:" for the user's own music. */
  id: string;
  fileName: string;
  source: 'bundled' | 'user';
  title: string;
  artist: string;
  label: string;
  origin?: 'cc0' | 'synth';
  /** Set for tracks that aren't shipped. They can be used once they are `cached`. */
  remote?: true;
  cached?: boolean;
  /** Set when the user removed the track while something still used it. */
  hidden?: true;
}

export interface BgmTrack extends MusicTrack {
  path: string;
}

export interface BgmCopyResult {
  added: { file: string; path: string }[];
  failed: { name: string; reason: 'unsupported' | 'unwritable' | 'unreadable' }[];
}
