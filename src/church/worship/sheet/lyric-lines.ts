// Gives the lines of a lyric sheet their times: from the server, from recognised words, or by hand.
import { lettersOf } from '#shared/letters.ts';
import { MIN_CAPTION_SECONDS } from '#shared/project/editor-limits.ts';
import {
  type LyricLine,
  type Lyrics,
  roundSeconds,
  type SourceSpan,
  type SungWord,
} from '#shared/project/project-types.ts';
import type { LyricSyncResult } from '../requests.ts';
import { commonLetters, followText, heardIn, newLine, spelled } from './follow-text.ts';

/** Pause in seconds that a singer makes between lines. */
const BREATH_SECONDS = 0.6;
const EASY_LINE_CHARS = 22;
/** When a smaller share of a line was recognised, its time counts as uncertain. */
const MIN_HEARD_SHARE = 0.6;
/**
 * Longest time in seconds for which a line timed by hand is shown, so that it doesn't stay during an instrumental part.
 */
const HOLD_SECONDS = 15;

type Timing = Omit<LyricLine, 'id' | 'text'>;

const untimed = ({ id, text }: LyricLine): LyricLine => ({ id, text });
const joined = (texts: readonly { text: string }[]) => texts.map(({ text }) => text).join(' ');

const spanOf = (start: number, end: number): SourceSpan => ({
  start: roundSeconds(start),
  end: roundSeconds(Math.max(end, start + MIN_CAPTION_SECONDS)),
});

/** Ends each line before the next begins. A line that doesn't start after the one before it loses its time. */
function inTurn(lines: readonly LyricLine[]): LyricLine[] {
  const kept = [...lines];
  let last = -1;
  lines.forEach((line, at) => {
    if (!line.time) return;
    const before = kept[last];
    if (before?.time) {
      const { start, end } = before.time;
      if (roundSeconds(line.time.start - start) < MIN_CAPTION_SECONDS) {
        kept[at] = untimed(line);
        return;
      }
      kept[last] = { ...before, time: { start, end: Math.min(end, line.time.start) } };
    }
    last = at;
  });
  return kept;
}

// ── Times from recognised words ───────────────────────────────────────────────────────────────────────────

function timingOf(words: readonly SungWord[]): Timing {
  const heard = heardIn(words);
  return {
    time: spanOf(words[0]!.start, words.at(-1)!.end),
    ...(words.some(({ unsure }) => unsure) && { unsure: true, ...(heard && { heard }) }),
  };
}

function startsByBreath(words: readonly SungWord[]): number[] {
  const starts = [0];
  for (let at = 1; at < words.length; at++) {
    const isFull = joined(words.slice(starts.at(-1), at + 1)).length > EASY_LINE_CHARS;
    if (isFull || words[at]!.start - words[at - 1]!.end >= BREATH_SECONDS) starts.push(at);
  }
  return starts;
}

function timingsByLetters(lines: readonly LyricLine[], words: readonly SungWord[]): Timing[] {
  const [written, sung] = [spelled(lines), spelled(words)];
  const hits = lines.map((): number[] => []);
  for (const [one, other] of commonLetters(written, sung))
    hits[written[one]!.owner]!.push(sung[other]!.owner);
  return hits.map((owners, at) => {
    if (owners.length === 0) return {};
    const own = words.slice(owners[0], owners.at(-1)! + 1);
    const letters = Math.max(lettersOf(lines[at]!.text).length, lettersOf(joined(own)).length);
    const isHeard = owners.length / letters >= MIN_HEARD_SHARE;
    return isHeard ? timingOf(own) : { ...timingOf(own), unsure: true, heard: joined(own) };
  });
}

function lyricsAsTold(before: Lyrics, sent: readonly LyricLine[], answer: LyricSyncResult): Lyrics {
  if ('lines' in answer) {
    const lines = answer.lines.map(({ start, end, sure, text }, at) => ({
      ...(text === undefined ? untimed(sent[at]!) : newLine(text)),
      time: spanOf(start, end),
      ...(!sure && { unsure: true as const }),
    }));
    return { ...before, lines: inTurn(lines) };
  }
  const words = answer.words ?? [];
  const told = 'starts' in answer ? answer.starts : null;
  if (sent.length > 0 && told?.length !== sent.length) {
    const timings = timingsByLetters(sent, words);
    return { words, lines: inTurn(sent.map((line, at) => ({ ...untimed(line), ...timings[at] }))) };
  }
  const lines = (told ?? startsByBreath(words)).map((first, at, starts) => {
    const own = words.slice(first, starts[at + 1]);
    return { ...untimed(sent[at] ?? newLine(joined(own))), ...timingOf(own) };
  });
  return { words, lines: inTurn(lines) };
}

/**
 * Returns the sheet with the server's answer applied. `sent` holds the lines that the server was asked about, if any. The
 * user may have edited them since.
 */
export function lyricsFromAnswer(
  before: Lyrics,
  sent: readonly LyricLine[],
  answer: LyricSyncResult,
): Lyrics {
  if ('words' in answer && !answer.words) return before;
  const told = lyricsAsTold(before, sent, answer);
  if (sent.length === 0) return told;
  const lines = before.lines.length > 0 ? before.lines : sent;
  const texts = lines.map(({ text }) => text);
  return { ...told, lines: followText(told.lines, texts, told.words) };
}

export const lineTextsOf = (text: string) =>
  text.split('\n').flatMap((line) => line.replace(/\s+/g, ' ').trim() || []);

/**
 * Returns the sheet with an edited text. Lines that say something new are timed by the recognised words, if the server has
 * returned any.
 */
export function withLyricText(before: Lyrics, text: string): Lyrics {
  const { words } = before;
  const known = lettersOf(joined(before.lines));
  const lines = followText(before.lines, lineTextsOf(text), words).map(
    ({ unsure, heard, ...line }, at, all) =>
      // What the user has corrected needs no other check.
      known.includes(lettersOf(line.text)) ? all[at]! : line,
  );
  const isAdded = (line: LyricLine) => !line.time && !before.lines.includes(line);
  const timings = words && lines.some(isAdded) && timingsByLetters(lines, words);
  if (!timings) return { ...before, lines };
  const timed = lines.map((line, at) => {
    const next = lines.slice(at + 1).find(({ time }) => time)?.time;
    const start = timings[at]!.time?.start ?? 0;
    // An estimated time never overlaps a line that already has its time.
    const hasRoom = !next || start + MIN_CAPTION_SECONDS <= next.start;
    return isAdded(line) && hasRoom ? { ...line, ...timings[at] } : line;
  });
  return { ...before, lines: inTurn(timed) };
}

// ── Times set by hand ─────────────────────────────────────────────────────────────────────────────────────

/**
 * Starts a line at this moment. Returns null when that isn't after the line before it. With `follows`, the previous
 * line is still being sung and stays until now. Later lines that had begun earlier lose their times.
 */
export function beginLine(lines: readonly LyricLine[], index: number, at: number, follows: boolean) {
  const line = lines[index];
  const before = lines.slice(0, index).findLast(({ time }) => time);
  if (!line || (before?.time && roundSeconds(at - before.time.start) < MIN_CAPTION_SECONDS)) return null;
  const held = (start: number) => spanOf(start, start + HOLD_SECONDS);
  return inTurn(
    lines.map((each) => {
      if (each === line) return { ...untimed(line), time: held(at) };
      return follows && each === before ? { ...each, time: held(each.time!.start) } : each;
    }),
  );
}

export const endLine = (lines: readonly LyricLine[], index: number, at: number) =>
  inTurn(
    lines.map((line, place) =>
      place === index && line.time ? { ...line, time: spanOf(line.time.start, at) } : line,
    ),
  );

/** Moves a line's start by the given seconds. A previous line that ended there moves its end along. */
export function nudgeLine(lines: readonly LyricLine[], index: number, seconds: number): readonly LyricLine[] {
  const time = lines[index]?.time;
  if (!time) return lines;
  const start = roundSeconds(Math.max(0, time.start + seconds));
  const before = lines.slice(0, index).findLast((line) => line.time);
  const room = Math.min(time.end - start, start - (before?.time?.start ?? Number.NEGATIVE_INFINITY));
  if (roundSeconds(room) < MIN_CAPTION_SECONDS) return lines;
  return inTurn(
    lines.map((line, at) => {
      if (at === index) return { ...line, time: { ...time, start } };
      const adjoins = line === before && line.time?.end === time.start;
      return adjoins ? { ...line, time: { start: line.time!.start, end: start } } : line;
    }),
  );
}
