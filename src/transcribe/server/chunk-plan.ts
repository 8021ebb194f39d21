import { clamp } from '#shared/numbers.ts';
import { type LevelCurve, quietCut } from './quiet-cut.ts';

/** A part of the source that is transcribed separately, in seconds. */
export interface ChunkSpan {
  start: number;
  duration: number;
}

export const CHUNK_SEC = 60;
export const MIN_TAIL_SEC = 1;
/** The server accepts no longer chunks. */
export const SERVER_MAX_CHUNK_SEC = 61;
/** How much earlier or later than planned a chunk may end, so that it ends in a pause. */
const QUIET_EARLIER_SEC = 5;
const QUIET_LATER_SEC = SERVER_MAX_CHUNK_SEC - CHUNK_SEC;

/** Plans chunks of about a minute. They end in silence if the curve is known, else after exactly a minute. */
export function chunkPlan(audioSeconds: number, curve: LevelCurve | null): ChunkSpan[] {
  const audioMs = audioSeconds * 1000;
  const lastCutMs = Math.floor((audioSeconds - MIN_TAIL_SEC) * 1000);
  const cuts = [0];
  for (let startMs = 0; audioMs - startMs >= (CHUNK_SEC + MIN_TAIL_SEC) * 1000; ) {
    const defMs = startMs + CHUNK_SEC * 1000;
    const search = {
      startMs,
      loMs: defMs - QUIET_EARLIER_SEC * 1000,
      hiMs: Math.min(defMs + QUIET_LATER_SEC * 1000, lastCutMs),
      defMs,
    };
    startMs = curve?.db.length ? quietCut(curve, search) : defMs;
    cuts.push(startMs);
  }
  return cuts.map((from, index) => {
    const to = cuts[index + 1];
    const start = from / 1000;
    return { start, duration: to === undefined ? audioSeconds - start : (to - from) / 1000 };
  });
}

const CHUNK_PEAKS = 24;
/** Levels of speech in dB, which are drawn as the digits 0 to 9. */
const PEAK_FLOOR_DB = -48;
const PEAK_RANGE_DB = 40;

/** Returns the loudness of each chunk as a short text of digits, which the page draws. */
export function chunkPeaks({ step, db }: LevelCurve, chunks: readonly ChunkSpan[]): string[] {
  return chunks.map(({ start, duration }) => {
    const windowAt = (cell: number) => Math.floor((start + (duration * cell) / CHUNK_PEAKS) / step);
    return Array.from({ length: CHUNK_PEAKS }, (_, cell) => {
      const from = windowAt(cell);
      const loudest = Math.max(...db.subarray(from, Math.max(from + 1, windowAt(cell + 1))));
      return clamp(Math.round(((loudest - PEAK_FLOOR_DB) / PEAK_RANGE_DB) * 9), 0, 9);
    }).join('');
  });
}
