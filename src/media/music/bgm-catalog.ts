/**
 * Lists the music that the application offers. `scripts/music/tables.mjs` writes the rows, and nobody edits them by
 * hand.
 */
import rows from './tables/catalog.json';
import type { TrackFacts } from './types.ts';

interface CatalogRow extends TrackFacts {
  /** The file name identifies the track everywhere else. */
  file: string;
  /** Identifies the track's preview and its Korean name. */
  id: string;
  title: string;
  /** Absent for our own tracks. They carry the name of the running edition. */
  artist?: string;
  source: 'cc0' | 'synth';
  /** When a track is shorter than its film, it starts again after this many seconds. */
  loop?: number;
  album?: string;
  url?: string;
}

/** A track that is downloaded from the archive at its first use. */
export interface RemoteTrack extends CatalogRow {
  remote: true;
  item: string;
  /** Name of the file inside the archive's item. */
  src: string;
  sha1: string;
  size: number;
  /** Seconds of the recording that are kept. */
  cut: number;
}

export type CatalogTrack = Readonly<RemoteTrack | (CatalogRow & { remote?: undefined })>;

/** Grouped by genre. In each genre the shipped tracks come first. */
export const BGM_CATALOG = rows as readonly CatalogTrack[];
