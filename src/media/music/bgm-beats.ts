import entries from './tables/beats.json';

interface BeatEntry {
  /** As measured; it may be half or twice the catalogue's. */
  bpm: number;
  /** The median of the seconds between hits. */
  gap: number;
  /** What `hitsOf` finds in the track. */
  hits: readonly number[];
}

/** Of every shipped track, by its file. */
export const BGM_BEATS: Readonly<Record<string, BeatEntry>> = entries;
