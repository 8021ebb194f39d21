/**
 * Decides when captions appear and disappear. Events are kept apart by a fixed gap, short ones are lengthened into free
 * time, and a line's last cue stays for a moment after the speech. The caption panel and the exports use the same
 * events as the render.
 */
import type { JoinedSeconds } from '#shared/clocks.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { CaptionCue, CaptionEvent, CaptionedCut, CaptionRow } from '#shared/render/caption-types.ts';

/** The gap between two consecutive captions. */
export const CAPTION_EVENT_GAP_SECONDS = 0.04;
/** How long the last cue of a line stays after the speech. */
const CAPTION_HOLD_SECONDS = 0.4;
/** A held cue stays until the next caption when that comes sooner than this in the same cut. */
const CAPTION_CHAIN_GAP_SECONDS = 0.6;
/** Cue times are stored in whole milliseconds, so comparisons allow for rounding. */
const CAPTION_CUE_END_TOLERANCE_SECONDS = 0.002;
/** The most that a caption is lengthened to fill a pause. */
const CAPTION_GAP_FILL_MAX_SECONDS = 1.5;
const CAPTION_ROW_TAIL_MIN_SECONDS = 0.001;
/** A first caption that begins this soon is seen from the film's first picture on. */
const OPENING_SECONDS = 0.3;

/** Events that aren't longer than this are dropped. */
const DROP_SECONDS = 0.24;
const STABLE_MIN_SECONDS = 0.25;
const READABLE_SECONDS = 0.64;
const APART_MIN_SECONDS = 0.28;
/** Short captions are lengthened up to this, and may start slightly earlier for it. */
const LENGTHENED_SECONDS = 0.9;
/** Two captions whose starts are further apart than this both have enough time. */
const CLOSE_SECONDS = 0.55;

type TimedEvent = Pick<CaptionEvent, 'start' | 'end'>;

/** The last event of a line also knows when the line's speech ends, until `holdCaptionEventEnds` has used that. */
export type Held<Event> = Event & { holdFromSeconds?: JoinedSeconds };

const inOrder = <Event extends TimedEvent>(events: readonly Event[]) =>
  [...events].sort((a, b) => a.start - b.start || a.end - b.end);

/**
 * Shortens a lengthened caption when the next one follows soon. Otherwise the next one would appear late, or one of the
 * two would be dropped.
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

/** Sorts the events, keeps them apart, and lengthens short ones as far as the next event allows. */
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

/** Resolves overlaps: the earlier event is shortened or dropped, or the later one is delayed. */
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

/** The final check before events are written: none overlap, and none are too short to see. */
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

/** The index of the cut that contains a moment. */
function cutOf(boundaries: readonly JoinedSeconds[], seconds: number): number {
  const cut = boundaries.findIndex((boundary) => boundary > seconds);
  return cut < 0 ? boundaries.length : cut;
}

/**
 * Keeps the last cue of a line visible after its speech, up to the next cue if that comes soon. It changes only ends.
 */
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

/**
 * Lets the first caption begin with the film when its speech does so after a breath. Platforms take the first picture as
 * the cover, which would have no words.
 */
export function openWithCaption<Event extends TimedEvent>(events: Event[]): Event[] {
  const [first, ...others] = inOrder(events);
  return first && first.start > 0 && first.start <= OPENING_SECONDS
    ? [{ ...first, start: 0 }, ...others]
    : events;
}

/** Lengthens captions to the next one or to the end of their cut, when the user chose to fill gaps. */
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
    if (!next) return event;
    const cutEnd = segmentBoundaries[cutOf(segmentBoundaries, event.start)] ?? Number.POSITIVE_INFINITY;
    const end = Math.min(next.start - CAPTION_EVENT_GAP_SECONDS, cutEnd, event.end + maxGapSeconds);
    return end > event.end ? { ...event, end } : event;
  });
}

/**
 * The moments at which every caption has to end: the ends of cuts, and the starts of silent lines, whose speech has no
 * caption. A line that goes on in the next cut stays.
 */
export function buildSegmentBoundaries(
  cuts: readonly Pick<CaptionedCut, 'durationSeconds' | 'captions'>[],
): JoinedSeconds[] {
  const boundaries: number[] = [];
  let offset = 0;
  const played = cuts.filter(({ durationSeconds }) => durationSeconds > 0);
  for (const [place, { durationSeconds, captions = [] }] of played.entries()) {
    for (const { silent, startSeconds } of captions) {
      if (silent && startSeconds > 0 && startSeconds < durationSeconds)
        boundaries.push(offset + startSeconds);
    }
    offset += durationSeconds;
    if (!played[place + 1]?.captions?.some((caption) => caption.continues)) boundaries.push(offset);
  }
  return boundaries.sort((a, b) => a - b);
}

/** Whether the last cue ends with its line. False only when the user moved that cue's end. */
export function captionCueEndsAtLineEnd(cues: readonly CaptionCue[] | null, lineSeconds: number): boolean {
  const last = cues?.at(-1);
  if (!last || last.fromSeconds === null || last.toSeconds === null) return true;
  return Math.abs(last.toSeconds - lineSeconds) <= CAPTION_CUE_END_TOLERANCE_SECONDS + 1e-9;
}

/** `rates` are those of the cuts, by the ids of their captions. */
export function captionRowsFromEvents(
  events: readonly CaptionEvent[],
  speed: number,
  rates: ReadonlyMap<unknown, number>,
): CaptionRow[] {
  return events
    .filter((event) => event.cueText)
    .map((event) => {
      const tail = event.end - event.start - (event.cueToSeconds - event.cueFromSeconds);
      const rate = rates.get(event.captionId) ?? 1;
      return {
        captionId: event.captionId,
        mergedCaptionIds: event.mergedCaptionIds,
        cueIndex: event.cueIndex,
        startSeconds: event.start / speed,
        endSeconds: event.end / speed,
        fromSeconds: event.cueFromSeconds * rate,
        toSeconds: event.cueToSeconds * rate,
        lines: event.cueText.split('\n'),
        text: event.cueText.replaceAll('\n', ' '),
        ...(tail > CAPTION_ROW_TAIL_MIN_SECONDS && { tailSeconds: roundTo(tail, 6) }),
      };
    });
}
