/** The music that the application offers. `scripts/music/tables.mjs` writes the rows; nobody edits them by hand. */
import rows from './tables/catalog.json';
import type { TrackFacts } from './types.ts';

interface CatalogRow extends TrackFacts {
  /** By which the track is known everywhere else. */
  file: string;
  /** Names its preview and its Korean name. */
  id: string;
  title: string;
  /** Our own tracks have none here: theirs is the name of the edition that runs. */
  artist?: string;
  source: 'cc0' | 'synth';
  /** Seconds after which a track that is shorter than its film starts over. */
  loop?: number;
  album?: string;
  url?: string;
}

/** Fetched from the archive when it is first used. */
export interface RemoteTrack extends CatalogRow {
  remote: true;
  item: string;
  /** The file's name inside the item. */
  src: string;
  sha1: string;
  size: number;
  /** How many seconds of it are kept. */
  cut: number;
}

export type CatalogTrack = Readonly<RemoteTrack | (CatalogRow & { remote?: undefined })>;

/** Grouped by genre; in each, the shipped tracks come first. */
export const BGM_CATALOG = rows as readonly CatalogTrack[];
