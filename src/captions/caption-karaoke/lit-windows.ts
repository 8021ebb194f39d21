/**
 * When each word of a cue is lit inside its event. The document holds times in centiseconds and the renderer
 * counts the times of tags from the event's start as written there, so everything below does too.
 */
import type { LitWindow, WordBoxRect, WordTiming } from '#shared/render/caption-types.ts';

/** The last word of a cue stays lit at least this long, if the cue leaves room. */
const MIN_HOLD_SECONDS = 0.12;
/** A word with less time inside its event is not lit at all. */
const MIN_LIT_MS = 20;

/** The final caption event. Without an end it never ends. */
export interface EventWindow {
  eventStart?: number;
  eventEnd?: number;
}

interface WordHold {
  start: number;
  end: number;
}

type Timed = Pick<WordTiming, 'start' | 'end'>;

const toMs = (seconds: number) => Math.max(0, Math.round(seconds * 1000));

export const writtenEventStartCs = (eventStart = 0) => Math.round(Math.max(0, eventStart) * 100);

/**
 * Milliseconds from the written start. What begins with the event is there from its first frame, whichever way
 * the start was rounded.
 */
export function eventOffsetMs(seconds: number, eventStart = 0): number {
  return seconds <= eventStart ? 0 : toMs(seconds - writtenEventStartCs(eventStart) / 100);
}

/**
 * A word stays lit until the next one starts, so one word at a time is. One whose next word starts at the same
 * moment gets no time. Middle words are never held longer: that would delay the next word against its sound.
 */
export function holdUntilNext(
  words: readonly Timed[],
  { end: cueEnd }: { end?: number } = {},
): (WordHold | null)[] {
  return words.map(({ start, end }, at) => {
    const next = words[at + 1];
    const longest = cueEnd ?? Number.NEGATIVE_INFINITY;
    const until = next ? next.start : Math.max(end, Math.min(start + MIN_HOLD_SECONDS, longest));
    return until > start ? { start, end: until } : null;
  });
}

export function clampLitWindow(
  hold: WordHold | null,
  { eventStart = 0, eventEnd = Number.POSITIVE_INFINITY }: EventWindow,
): LitWindow | null {
  if (!hold) return null;
  const startCs = writtenEventStartCs(eventStart);
  const from = startCs / 100;
  // Whether the word is lit is decided on its true times: rounding moves the written start by up to 5 ms.
  const trueStart = Math.max(eventStart, Math.min(eventEnd, hold.start));
  const trueEnd = Math.max(trueStart, Math.min(eventEnd, hold.end));
  if (toMs(trueEnd - eventStart) - toMs(trueStart - eventStart) < MIN_LIT_MS) return null;

  const start = hold.start <= eventStart ? from : Math.max(from, Math.min(eventEnd, hold.start));
  const end = Math.max(start, Math.min(eventEnd, hold.end));
  return {
    start: start,
    end: end,
    onMs: toMs(start - from),
    // Not cut at the event's end: a word still lit there vanishes with its event.
    offMs: toMs(hold.end - from),
    onCs: Math.round(start * 100) - startCs,
    offCs: Math.round(end * 100) - startCs,
  };
}

/** One entry per word. With `untilEnd` a word stays lit to the end of the event. */
export function litWindows(
  words: readonly Timed[],
  { untilEnd = false, ...event }: EventWindow & { untilEnd?: boolean },
): (LitWindow | null)[] {
  const holds = untilEnd
    ? words.map(({ start }) => ({ start, end: event.eventEnd ?? Number.POSITIVE_INFINITY }))
    : holdUntilNext(words, { end: event.eventEnd });
  return holds.map((hold) => clampLitWindow(hold, event));
}

/** When the box behind each word is shown; null for a box that isn't. */
export function wordBoxWindows(
  boxes: readonly WordBoxRect[],
  { untilEnd = false, ...event }: EventWindow & { untilEnd?: boolean },
): (WordHold | null)[] {
  return boxes.map((box) => {
    const end = untilEnd ? (event.eventEnd ?? Number.POSITIVE_INFINITY) : box.end;
    const lit = clampLitWindow({ start: box.start, end }, event);
    return lit && { start: lit.start, end: lit.end };
  });
}
