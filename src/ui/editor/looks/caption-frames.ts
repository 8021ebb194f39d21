// The pieces in which a caption appears, with their words, and which neighbours can be joined.

import { tidy } from '#editing/script/speech.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { hasWords, textOfWords } from '#shared/project/captions/caption-builder.ts';
import { MIN_CAPTION_SECONDS } from '#shared/project/editor-limits.ts';
import {
  type Caption,
  roundSeconds,
  type Segment,
  type TranscriptWord,
} from '#shared/project/project-types.ts';

/** A gap between two words. The piece can be split there unless `block` is set. */
interface FrameGap {
  atSeconds: SourceSeconds | null;
  block: 'short' | 'failed' | null;
}

export interface CaptionFrame {
  words: string[];
  wordAt: SourceSeconds[];
  /** One for each gap between words; null when the word times are unknown. */
  gaps: FrameGap[] | null;
  start: SourceSeconds;
  end: SourceSeconds;
  /** Why the piece can't be joined with the previous one; null when it can. */
  join: 'locked' | 'long' | 'failed' | null;
}

export interface CaptionFrameSet {
  frames: CaptionFrame[];
  /** Why the pieces have no word times. */
  block: 'no-words' | 'locked' | null;
  hand: boolean;
}

/** A piece as reported by the core. Its times count from the caption's start. */
interface FrameRow {
  fromSeconds: number;
  toSeconds: number;
  text: string;
}

export function captionFramesOf(
  caption: Caption,
  { sourceStart }: Pick<Segment, 'sourceStart'>,
  words: readonly TranscriptWord[],
  rows: readonly FrameRow[],
): CaptionFrameSet {
  const hand = caption.hand !== undefined;
  const length = Math.max(0, caption.toSeconds - caption.fromSeconds);
  const at = (seconds: number) => roundSeconds(sourceStart + caption.fromSeconds + clamp(seconds, 0, length));

  const untimed = (join: CaptionFrame['join']): CaptionFrame[] =>
    rows.map(({ text, fromSeconds, toSeconds }, place) => {
      const start = at(fromSeconds);
      const texts = tidy(text).split(' ');
      const wordAt = texts.map(() => start);
      return { words: texts, wordAt, gaps: null, start, end: at(toSeconds), join: place > 0 ? join : null };
    });

  const isWhole = rows.length > 0 && tidy(rows.map(({ text }) => text).join(' ')) === tidy(caption.text);
  const range = hasWords(caption) ? { from: caption.wordStart, to: caption.wordEnd } : null;
  const own = range ? words.slice(range.from, range.to + 1) : [];
  if (!range || own.length === 0)
    return { frames: untimed(isWhole ? null : 'locked'), block: 'no-words', hand };

  const locked: CaptionFrameSet = { frames: untimed('locked'), block: 'locked', hand };
  if (!isWhole || tidy(textOfWords(words, range)) !== tidy(caption.text)) return locked;

  const frames: CaptionFrame[] = [];
  for (const row of rows) {
    const [start, end] = [at(row.fromSeconds), at(row.toSeconds)];
    const said = own.filter((word) => {
      const middle = (word.start + word.end) / 2;
      return middle >= start && middle < end;
    });
    if (tidy(said.map(({ text }) => text).join(' ')) !== tidy(row.text)) return locked;
    const gaps = said.slice(1).map(({ start: atSeconds }): FrameGap => {
      const isShort = Math.min(atSeconds - start, end - atSeconds) < MIN_CAPTION_SECONDS;
      return { atSeconds, block: isShort ? 'short' : null };
    });
    frames.push({
      words: said.map(({ text }) => text),
      wordAt: said.map((word) => word.start),
      gaps,
      start,
      end,
      join: null,
    });
  }
  return { frames, block: null, hand };
}

/** Unchanged pieces are returned as the same objects. */
export function markFrameJoins(
  set: CaptionFrameSet,
  { rowsState = 'fresh', lineChars }: { rowsState?: 'fresh' | 'failed'; lineChars?: number | null },
): CaptionFrameSet {
  const hasFailed = rowsState === 'failed';
  const frames = set.frames.map((frame, place) => {
    const before = set.frames[place - 1];
    const isLong =
      before && lineChars != null && [...before.words, ...frame.words].join(' ').length > lineChars;
    const join = frame.join ?? (isLong ? 'long' : before && hasFailed ? 'failed' : null);
    const gaps = hasFailed
      ? (frame.gaps?.map((gap): FrameGap => (gap.block ? gap : { atSeconds: null, block: 'failed' })) ?? null)
      : frame.gaps;
    return join === frame.join && gaps === frame.gaps ? frame : { ...frame, join, gaps };
  });
  return { ...set, frames };
}
