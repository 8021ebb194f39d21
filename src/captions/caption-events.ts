/**
 * When a caption comes on the screen and leaves it, after its cue was timed: events are kept apart by one gap,
 * short ones are stretched into free time, and a line's last cue stays a moment after the speech. The caption
 * rows of the panel and of the exports are made from the same events that the render draws.
 */
import type { JoinedSeconds } from '#shared/clocks.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { CaptionCue, CaptionEvent, CaptionedCut, CaptionRow } from '#shared/render/caption-types.ts';

/** The one gap between consecutive captions. */
export const CAPTION_EVENT_GAP_SECONDS = 0.04;
/** How long a line's last cue stays after the speech. */
const CAPTION_HOLD_SECONDS = 0.4;
/** When the next caption of the same cut comes sooner than this, the held one stays until then. */
const CAPTION_CHAIN_GAP_SECONDS = 0.6;
/** Cue times are stored on a grid of 1 ms. */
const CAPTION_CUE_END_TOLERANCE_SECONDS = 0.002;
/** Long pauses are filled only partly. */
const CAPTION_GAP_FILL_MAX_SECONDS = 1.5;
const CAPTION_ROW_TAIL_MIN_SECONDS = 0.001;

/** An event that is not longer than this is dropped. */
const DROP_SECONDS = 0.24;
const STABLE_MIN_SECONDS = 0.25;
const READABLE_SECONDS = 0.64;
const APART_MIN_SECONDS = 0.28;
/** Short lines are lengthened up to this, and may begin a little earlier. */
const LENGTHENED_SECONDS = 0.9;
/** Captions that begin further apart leave each other enough time. */
const CLOSE_SECONDS = 0.55;

type TimedEvent = Pick<CaptionEvent, 'start' | 'end'>;

/** Until its end is held, the last event of a line knows when the line's speech ends. */
export type Held<Event> = Event & { holdFromSeconds?: JoinedSeconds };

const inOrder = <Event extends TimedEvent>(events: readonly Event[]) =>
  [...events].sort((a, b) => a.start - b.start || a.end - b.end);

/**
 * A short caption was lengthened to be readable. Where the next one comes before that, it ends earlier: the clean-up would
 * show the next one late or drop one of the two.
 */
export function makeRoomAfterShortEvents<Event extends TimedEvent>(
  events: readonly Event[],
  duration: number,
): Event[] {
  const ordered = inOrder(events).map((event) => ({ ...event }));
  for (const [at, event] of ordered.entries()) {
    const next = ordered[at + 1];
    if (!next || next.start - event.start > CLOSE_SECONDS) continue;
    if (event.end - event.start > LENGTHENED_SECONDS) continue;
    const end = Math.max(event.start + APART_MIN_SECONDS, next.start - CAPTION_EVENT_GAP_SECONDS);
    const nextStart = end + CAPTION_EVENT_GAP_SECONDS;
    if (nextStart + APART_MIN_SECONDS > duration) continue;
    event.end = Math.min(event.end, end);
    next.start = Math.max(next.start, nextStart);
    next.end = Math.max(next.end, next.start + APART_MIN_SECONDS);
  }
  return ordered;
}

/** Orders the events, keeps them apart, and stretches short ones as far as the next event leaves room. */
export function stabilizeCaptionEvents<Event extends TimedEvent>(
  events: readonly Event[],
  duration: number,
): Event[] {
  const kept: Event[] = [];
  const ordered = inOrder(events);
  for (const [at, event] of ordered.entries()) {
    const previous = kept.at(-1);
    const next = ordered[at + 1];
    const limit = next ? clamp(next.start - CAPTION_EVENT_GAP_SECONDS, 0, duration) : duration;
    let start = clamp(event.start, 0, duration);
    let end = Math.max(start + STABLE_MIN_SECONDS, Math.min(duration, event.end));
    if (previous && start < previous.end + CAPTION_EVENT_GAP_SECONDS) {
      start = Math.min(duration, previous.end + CAPTION_EVENT_GAP_SECONDS);
      end = Math.max(end, start + STABLE_MIN_SECONDS);
    }
    if (end - start < READABLE_SECONDS) end = Math.min(limit, start + READABLE_SECONDS);
    if (end <= duration && end > start + DROP_SECONDS) kept.push({ ...event, start, end });
  }
  return kept;
}

/** Where two events overlap, the earlier one is shortened, replaced, or pushes the later one on. */
export function enforceCaptionEventNonOverlap<Event extends TimedEvent>(
  events: readonly Event[],
  duration: number,
): Event[] {
  const kept: Event[] = [];
  const inside = events
    .map((event) => ({
      ...event,
      start: clamp(event.start, 0, duration),
      end: clamp(event.end, 0, duration),
    }))
    .filter((event) => event.end - event.start > DROP_SECONDS);
  for (const event of inOrder(inside)) {
    let start: number = event.start;
    let end = Math.max(event.end, start + APART_MIN_SECONDS);
    for (let last = kept.at(-1); last; last = kept.at(-1)) {
      if (start >= last.end + CAPTION_EVENT_GAP_SECONDS) break;
      if (Math.abs(start - last.start) <= CAPTION_EVENT_GAP_SECONDS && last.end <= end) {
        kept.pop();
        continue;
      }
      const shortened = Math.min(last.end, start - CAPTION_EVENT_GAP_SECONDS);
      if (shortened - last.start >= APART_MIN_SECONDS) {
        last.end = shortened;
      } else {
        start = Math.min(duration, last.end + CAPTION_EVENT_GAP_SECONDS);
        end = Math.max(end, start + APART_MIN_SECONDS);
      }
      break;
    }
    end = Math.min(duration, end);
    if (end > start + DROP_SECONDS) kept.push({ ...event, start, end });
  }
  return kept;
}

/** The last look before the events are written: nothing overlaps, nothing only flashes. */
export function finalizeCaptionEventsForAss<Event extends TimedEvent>(
  events: readonly Event[],
  duration: number,
): Event[] {
  const limit = Math.max(0.5, duration);
  const kept: Event[] = [];
  for (const event of inOrder(events)) {
    const previous = kept.at(-1);
    let start = clamp(event.start, 0, limit);
    let end = clamp(event.end, start, limit);
    if (previous && start < previous.end + CAPTION_EVENT_GAP_SECONDS) {
      const before = Math.max(previous.start + DROP_SECONDS, start - CAPTION_EVENT_GAP_SECONDS);
      previous.end = Math.min(previous.end, before);
      start = Math.max(start, previous.end + CAPTION_EVENT_GAP_SECONDS);
      end = Math.max(end, start + DROP_SECONDS);
    }
    end = Math.min(limit, end);
    if (end > start + DROP_SECONDS) kept.push({ ...event, start, end });
  }
  return kept;
}

/** The cut that a moment belongs to, as its place among the boundaries. */
function cutOf(boundaries: readonly JoinedSeconds[], seconds: number): number {
  const cut = boundaries.findIndex((boundary) => boundary > seconds);
  return cut < 0 ? boundaries.length : cut;
}

/** Keeps a line's last cue after its speech, up to the next cue when that comes soon. Only ends grow. */
export function holdCaptionEventEnds<Event extends TimedEvent>(
  events: readonly Held<Event>[],
  {
    duration = Number.POSITIVE_INFINITY,
    cutBoundaries = [],
  }: { duration?: number; cutBoundaries?: readonly JoinedSeconds[] } = {},
): Omit<Event, 'holdFromSeconds'>[] {
  const ordered = inOrder(events);
  return ordered.map(({ holdFromSeconds: speechEnd, ...event }, at) => {
    if (speechEnd === undefined) return event;
    const cut = cutOf(cutBoundaries, event.start);
    const next = ordered[at + 1];
    const limit = next ? next.start - CAPTION_EVENT_GAP_SECONDS : Number.POSITIVE_INFINITY;
    const chained =
      next && cutOf(cutBoundaries, next.start) === cut && next.start - speechEnd < CAPTION_CHAIN_GAP_SECONDS;
    const wanted = chained ? limit : speechEnd + CAPTION_HOLD_SECONDS;
    const held = Math.min(wanted, limit, cutBoundaries[cut] ?? duration, duration);
    return held > event.end ? { ...event, end: held } : event;
  });
}

/** Lengthens captions over the pause to the next one of the same cut, when the user asked for it. */
export function fillCaptionEventGaps<Event extends TimedEvent>(
  events: Event[],
  {
    enabled = false,
    maxGapSeconds = CAPTION_GAP_FILL_MAX_SECONDS,
    segmentBoundaries = [],
  }: { enabled?: boolean; maxGapSeconds?: number; segmentBoundaries?: readonly JoinedSeconds[] } = {},
): Event[] {
  if (!enabled || events.length < 2) return events;
  const ordered = inOrder(events);
  return ordered.map((event, at) => {
    const next = ordered[at + 1];
    if (!next || cutOf(segmentBoundaries, event.start) !== cutOf(segmentBoundaries, next.start)) return event;
    const end = Math.min(next.start - CAPTION_EVENT_GAP_SECONDS, event.end + maxGapSeconds);
    return end > event.end ? { ...event, end } : event;
  });
}

/**
 * Where a caption may not stay on: the ends of the cuts, and the starts of silent lines, whose speech plays
 * without a caption.
 */
export function buildSegmentBoundaries(
  cuts: readonly Pick<CaptionedCut, 'durationSeconds' | 'captions'>[],
): JoinedSeconds[] {
  const boundaries: number[] = [];
  let offset = 0;
  for (const { durationSeconds, captions = [] } of cuts) {
    if (!(durationSeconds > 0)) continue;
    for (const { silent, startSeconds } of captions) {
      if (silent && startSeconds > 0 && startSeconds < durationSeconds)
        boundaries.push(offset + startSeconds);
    }
    offset += durationSeconds;
    boundaries.push(offset);
  }
  return boundaries.sort((a, b) => a - b);
}

/** False only when the user moved the end of the line's last cue away from the line's end. */
export function captionCueEndsAtLineEnd(cues: readonly CaptionCue[] | null, lineSeconds: number): boolean {
  const last = cues?.at(-1);
  if (!last || last.fromSeconds === null || last.toSeconds === null) return true;
  return Math.abs(last.toSeconds - lineSeconds) <= CAPTION_CUE_END_TOLERANCE_SECONDS + 1e-9;
}

export function captionRowsFromEvents(events: readonly CaptionEvent[], speed: number): CaptionRow[] {
  return events
    .filter((event) => event.cueText)
    .map((event) => {
      const tail = event.end - event.start - (event.cueToSeconds - event.cueFromSeconds);
      return {
        captionId: event.captionId,
        mergedCaptionIds: event.mergedCaptionIds,
        cueIndex: event.cueIndex,
        startSeconds: event.start / speed,
        endSeconds: event.end / speed,
        fromSeconds: event.cueFromSeconds,
        toSeconds: event.cueToSeconds,
        lines: event.cueText.split('\n'),
        text: event.cueText.replaceAll('\n', ' '),
        ...(tail > CAPTION_ROW_TAIL_MIN_SECONDS && { tailSeconds: roundTo(tail, 6) }),
      };
    });
}
