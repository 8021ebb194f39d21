/**
 * Searches the silence map of a source: its pauses of at least 0.12 s, sorted by start and without overlaps. Each
 * function reads the map once, and stops after the time in question.
 */
import type { SilenceInterval } from '#shared/render/render-types.ts';

export type SilenceMap = readonly SilenceInterval[];

const TOLERANCE_SECONDS = 0.001;
const MIN_LEAD_IN_SECONDS = 0.05;

/**
 * Reads the pauses from the output of ffmpeg's `silencedetect`, which may write small numbers as "2.1e-05". When a
 * source ends in silence, ffmpeg reports no end for it, so the source's length is used.
 */
export function parseSilenceLog(log: string, mediaDurationSeconds?: number | null): SilenceInterval[] {
  const map: SilenceInterval[] = [];
  let start: number | null = null;
  const close = (endSeconds: number) => {
    if (start !== null && endSeconds > start) map.push({ startSeconds: Math.max(0, start), endSeconds });
    start = null;
  };
  for (const [, edge, seconds] of log.matchAll(/silence_(start|end):\s*(-?[\d.]+(?:e-?\d+)?)/g)) {
    if (edge === 'start') start = Number(seconds);
    else close(Number(seconds));
  }
  if (mediaDurationSeconds) close(mediaDurationSeconds);
  return map.sort((one, other) => one.startSeconds - other.startSeconds);
}

/** The pause that contains the time, including its start and end. */
export function findSilenceAt(map: SilenceMap, seconds: number): SilenceInterval | null {
  for (const silence of map) {
    if (silence.startSeconds > seconds) return null;
    if (seconds <= silence.endSeconds) return silence;
  }
  return null;
}

/**
 * When the speech near the given time really begins: at the end of the pause that contains the time, or that ended
 * shortly before it.
 */
export function findSpeechOnset(map: SilenceMap, seconds: number, windowSeconds = 1.2): number {
  const holding = findSilenceAt(map, seconds);
  if (holding) return holding.endSeconds;
  let onset = seconds;
  for (const { endSeconds } of map) {
    if (endSeconds > seconds) break;
    if (seconds - endSeconds <= windowSeconds) onset = endSeconds;
  }
  return onset;
}

/** The nearest pause that has ended by the given time. */
export function findSilenceBefore(map: SilenceMap, seconds: number, windowSeconds = 2.5) {
  let nearest: SilenceInterval | null = null;
  for (const silence of map) {
    if (silence.startSeconds > seconds) break;
    const distance = seconds - silence.endSeconds;
    if (distance >= -TOLERANCE_SECONDS && distance <= windowSeconds) nearest = silence;
  }
  return nearest;
}

/** The first pause that begins at or after the given time. */
export function findSilenceAfter(map: SilenceMap, seconds: number, windowSeconds = 2.5) {
  for (const silence of map) {
    const distance = silence.startSeconds - seconds;
    if (distance > windowSeconds) return null;
    if (distance >= -TOLERANCE_SECONDS) return silence;
  }
  return null;
}

/** Where to cut in a pause: `leadSeconds` before the speech, or in the middle of a short pause. */
export function pickCutInsideSilence(silence: SilenceInterval, leadSeconds: number): number {
  const wanted = silence.endSeconds - leadSeconds;
  return wanted > silence.startSeconds + MIN_LEAD_IN_SECONDS
    ? wanted
    : (silence.startSeconds + silence.endSeconds) / 2;
}
