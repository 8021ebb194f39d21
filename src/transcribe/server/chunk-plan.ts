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
const QUIET_MIN_CHUNK_SEC = 55;

/** Plans chunks of one minute. A rest of less than a second joins the last chunk. */
function chunkPlan(audioSeconds: number): ChunkSpan[] {
  const count = Math.max(1, Math.floor((audioSeconds - MIN_TAIL_SEC) / CHUNK_SEC) + 1);
  return Array.from({ length: count }, (_, index) => {
    const start = index * CHUNK_SEC;
    return { start, duration: index < count - 1 ? CHUNK_SEC : audioSeconds - start };
  });
}

/** Plans chunks of about a minute that end in silence. The same sound always gives the same chunks. */
export function quietChunkPlan(audioSeconds: number, curve: LevelCurve | null): ChunkSpan[] {
  if (!curve?.db.length) return chunkPlan(audioSeconds);
  const spans: ChunkSpan[] = [];
  const lastCutMs = Math.floor((audioSeconds - MIN_TAIL_SEC) * 1000);
  let startMs = 0;
  while (audioSeconds * 1000 - startMs >= (CHUNK_SEC + MIN_TAIL_SEC) * 1000) {
    const cutMs = quietCut(curve, {
      startMs,
      loMs: startMs + QUIET_MIN_CHUNK_SEC * 1000,
      hiMs: Math.min(startMs + SERVER_MAX_CHUNK_SEC * 1000, lastCutMs),
      defMs: startMs + CHUNK_SEC * 1000,
    });
    spans.push({ start: startMs / 1000, duration: (cutMs - startMs) / 1000 });
    startMs = cutMs;
  }
  return [...spans, { start: startMs / 1000, duration: audioSeconds - startMs / 1000 }];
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
