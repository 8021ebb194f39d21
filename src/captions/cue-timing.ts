/**
 * Decides when the cues of a caption line begin and end. They follow the line's transcript words if it has them.
 * Otherwise the line's text is spread over the time in which someone speaks, so that a pause doesn't make a cue appear
 * too early.
 */
import type { JoinedSeconds } from '#shared/clocks.ts';
import { clamp, looseNumber } from '#shared/numbers.ts';
import type { CaptionedCut, LineWord, TimeGap } from '#shared/render/caption-types.ts';
import { collapse } from './caption-lines.ts';

/** The shortest silence that counts as a pause. Silences are measured with the same minimum. */
const CUE_GAP_MIN_SECONDS = 0.12;
/** A word that starts at most this long before its line is moved to the line's start. */
const WORD_LEAD_CLAMP_SECONDS = 1;
/** A word may start at most this long after its line's end. Its own end is cut to the line's end. */
const WORD_TAIL_SLACK_SECONDS = 0.3;
/** The shortest cue that can result from word times. */
const WORD_CUE_MIN_SECONDS = 0.35;
/** Lets 0.34999… count as 0.35, since float arithmetic may return it. */
const WORD_EPSILON = 1e-9;
/** With less speech than this, silences are ignored, because all cues would crowd into one place. */
const MIN_SPEECH_SECONDS = 0.2;
const MIN_SPEECH_SHARE = 0.2;

export interface ResolvedWord {
  text: string;
  start: JoinedSeconds;
  end: JoinedSeconds;
}

export interface CueWindow {
  start: JoinedSeconds;
  end: JoinedSeconds;
}

/** The silences inside a time window, sorted and merged. Short ones are dropped. */
export function clipGaps(
  gaps: readonly TimeGap[] | null | undefined,
  startSeconds: number,
  endSeconds: number,
): TimeGap[] {
  const inside = (gaps ?? [])
    .map((gap) => ({
      startSeconds: Math.max(startSeconds, looseNumber(gap.startSeconds)),
      endSeconds: Math.min(endSeconds, looseNumber(gap.endSeconds)),
    }))
    .filter((gap) => gap.endSeconds - gap.startSeconds >= CUE_GAP_MIN_SECONDS)
    .sort((a, b) => a.startSeconds - b.startSeconds);
  const merged: TimeGap[] = [];
  for (const gap of inside) {
    const last = merged.at(-1);
    if (last && gap.startSeconds <= last.endSeconds) {
      last.endSeconds = Math.max(last.endSeconds, gap.endSeconds);
    } else {
      merged.push(gap);
    }
  }
  return merged;
}

/**
 * Returns a function that turns a share of the line's text, 0 to 1, into a moment. It counts only the time with speech.
 */
export function buildCueTimeMapper(
  startSeconds: number,
  endSeconds: number,
  gaps: readonly TimeGap[] | null | undefined,
): (share: number) => JoinedSeconds {
  const span = endSeconds - startSeconds;
  const linear = (share: number) => startSeconds + span * clamp(share, 0, 1);
  const pauses = clipGaps(gaps, startSeconds, endSeconds);
  if (!pauses.length) return linear;

  const edges = [startSeconds, ...pauses.flatMap((gap) => [gap.startSeconds, gap.endSeconds]), endSeconds];
  const runs: { start: number; length: number }[] = [];
  for (let at = 0; at < edges.length; at += 2) {
    const length = edges[at + 1]! - edges[at]!;
    if (length > 0) runs.push({ start: edges[at]!, length });
  }
  const speech = runs.reduce((sum, run) => sum + run.length, 0);
  if (speech < MIN_SPEECH_SECONDS || speech < span * MIN_SPEECH_SHARE) return linear;

  return (share) => {
    const wanted = speech * clamp(share, 0, 1);
    let elapsed = 0;
    for (const run of runs) {
      if (elapsed + run.length >= wanted) return run.start + (wanted - elapsed);
      elapsed += run.length;
    }
    return endSeconds;
  };
}

/** Converts the silences of the source to times on the clip's body. */
export function buildBodySilenceGaps(
  cuts: readonly CaptionedCut[],
  silenceMap: readonly TimeGap[] | null | undefined,
): TimeGap<JoinedSeconds>[] {
  const gaps: TimeGap<JoinedSeconds>[] = [];
  let offset = 0;
  for (const cut of cuts) {
    const duration = cut.durationSeconds;
    if (!(duration > 0)) continue;
    const rate = cut.rate && cut.rate > 0 ? cut.rate : 1;
    for (const gap of clipGaps(silenceMap, cut.startSeconds, cut.endSeconds)) {
      gaps.push({
        startSeconds: offset + (gap.startSeconds - cut.startSeconds) / rate,
        endSeconds: offset + Math.min(duration, (gap.endSeconds - cut.startSeconds) / rate),
      });
    }
    offset += duration;
  }
  return gaps;
}

/**
 * The times of a line's words on the clip's body. One invalid word makes all of them useless, since cues need the whole
 * line.
 */
export function resolveLineWords(
  words: readonly LineWord[] | null | undefined,
  lineStartSeconds: number,
  lineEndSeconds: number,
): ResolvedWord[] | null {
  if (!words?.length || !Number.isFinite(lineStartSeconds) || !Number.isFinite(lineEndSeconds)) return null;
  const tailLimit = lineEndSeconds - lineStartSeconds + WORD_TAIL_SLACK_SECONDS;
  const resolved: ResolvedWord[] = [];
  let previousFrom = -WORD_LEAD_CLAMP_SECONDS;
  for (const { text, from, to } of words) {
    const clean = typeof text === 'string' ? collapse(text) : '';
    const inOrder = Number.isFinite(from) && Number.isFinite(to) && from >= previousFrom && to >= from;
    if (!clean || !inOrder || from > tailLimit + WORD_EPSILON) return null;
    previousFrom = from;
    resolved.push({
      text: clean,
      start: lineStartSeconds + Math.max(0, from),
      end: lineStartSeconds + Math.max(0, from, Math.min(to, tailLimit)),
    });
  }
  return resolved;
}

/** The index of each cue's first word; null unless the cues contain exactly the line's words. */
export function matchCueWords(
  cueTexts: readonly string[],
  lineWords: readonly ResolvedWord[] | null | undefined,
): number[] | null {
  if (!lineWords?.length) return null;
  const firstWords: number[] = [];
  let next = 0;
  for (const text of cueTexts) {
    const words = text.split(/\s+/).filter(Boolean);
    if (!words.length) return null;
    firstWords.push(next);
    for (const word of words) if (lineWords[next++]?.text !== word) return null;
  }
  return next === lineWords.length ? firstWords : null;
}

/**
 * Times for cues that start with their first words. A short cue delays the next one, or starts earlier at the end of
 * the line. Null when a cue would then appear too long before its words.
 */
export function planWordCueWindows({
  startSeconds,
  endSeconds,
  firstWordStarts,
  gapSeconds,
  maxLeadSeconds,
  minSeconds = WORD_CUE_MIN_SECONDS,
}: {
  startSeconds: number;
  endSeconds: number;
  firstWordStarts: readonly number[];
  gapSeconds: number;
  maxLeadSeconds: number;
  minSeconds?: number;
}): CueWindow[] | null {
  const last = firstWordStarts.length - 1;
  if (last < 0) return null;
  const earliest = (cue: number) => firstWordStarts[cue]! - maxLeadSeconds;

  const windows: { start: number; end: number }[] = [];
  for (let cue = 0; cue <= last; cue++) {
    const start =
      cue === 0
        ? startSeconds
        : Math.min(endSeconds, Math.max(firstWordStarts[cue]!, windows[cue - 1]!.end + gapSeconds));
    const end =
      cue === last
        ? endSeconds
        : Math.min(endSeconds, Math.max(start + minSeconds, firstWordStarts[cue + 1]! - gapSeconds));
    windows.push({ start, end });
  }
  for (let cue = last; cue > 0; cue--) {
    const window = windows[cue]!;
    const before = windows[cue - 1]!;
    if (window.end - window.start < minSeconds - WORD_EPSILON) {
      window.start = Math.max(window.end - minSeconds, earliest(cue));
    }
    before.end = Math.min(before.end, window.start - gapSeconds);
  }
  const fits = windows.every(
    ({ start, end }, cue) =>
      end - start >= minSeconds - WORD_EPSILON && (cue === 0 || start >= earliest(cue) - WORD_EPSILON),
  );
  return fits ? windows : null;
}
