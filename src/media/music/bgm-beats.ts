import entries from './tables/beats.json';

interface BeatEntry {
  /** Measured beats per minute. It may be half or twice the catalogue's value. */
  bpm: number;
  /** Median distance between hits, in seconds. */
  gap: number;
  /** The hits that `hitsOf` finds in the track. */
  hits: readonly number[];
}

/** Beats of every shipped track, by file name. */
export const BGM_BEATS: Readonly<Record<string, BeatEntry>> = entries;
