/**
 * Computes when each word of a cue is highlighted inside its event. The document stores times in centiseconds, and the
 * renderer counts tag times from the event's stored start. So all times here are relative to that rounded start.
 */
import type { LitWindow, WordBoxRect, WordTiming } from '#shared/render/caption-types.ts';

/** The last word of a cue stays highlighted at least this long, if the cue has time for it. */
const MIN_HOLD_SECONDS = 0.12;
/** A word with less time than this in its event isn't highlighted. */
const MIN_LIT_MS = 20;

/** The start and end of the final caption event. Without an end it lasts forever. */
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
 * Milliseconds after the event's stored start. Anything that starts with the event gets 0, however the start was
 * rounded.
 */
export function eventOffsetMs(seconds: number, eventStart = 0): number {
  return seconds <= eventStart ? 0 : toMs(seconds - writtenEventStartCs(eventStart) / 100);
}

/**
 * Highlights each word until the next one starts, so that only one is highlighted at a time. A word that starts
 * together with the next one gets no time. Words inside the cue aren't held longer, since that would delay the next
 * word.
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
  // The unrounded times decide whether the word is highlighted, because rounding moves the event's start by up to 5 ms.
  const trueStart = Math.max(eventStart, Math.min(eventEnd, hold.start));
  const trueEnd = Math.max(trueStart, Math.min(eventEnd, hold.end));
  if (toMs(trueEnd - eventStart) - toMs(trueStart - eventStart) < MIN_LIT_MS) return null;

  const start = hold.start <= eventStart ? from : Math.max(from, Math.min(eventEnd, hold.start));
  const end = Math.max(start, Math.min(eventEnd, hold.end));
  return {
    start: start,
    end: end,
    onMs: toMs(start - from),
    // This time may lie after the event's end. The highlight then disappears together with the event.
    offMs: toMs(hold.end - from),
    onCs: Math.round(start * 100) - startCs,
    offCs: Math.round(end * 100) - startCs,
  };
}

/** The highlight times for each word. With `untilEnd` a word stays highlighted until the event ends. */
export function litWindows(
  words: readonly Timed[],
  { untilEnd = false, ...event }: EventWindow & { untilEnd?: boolean },
): (LitWindow | null)[] {
  const holds = untilEnd
    ? words.map(({ start }) => ({ start, end: event.eventEnd ?? Number.POSITIVE_INFINITY }))
    : holdUntilNext(words, { end: event.eventEnd });
  return holds.map((hold) => clampLitWindow(hold, event));
}

/** When the box behind each word is visible; null for a word without a box. */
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
