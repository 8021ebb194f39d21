// Zoom, and how things stand on the timeline when several share a place.
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { MAX_ZOOM_PX_PER_SECOND, MIN_ZOOM_PX_PER_SECOND } from '#shared/project/editor-limits.ts';
import type { RecommendCandidate, SourceSpan } from '#shared/project/project-types.ts';
import { candidateRanges } from '#shared/project/recommendation.ts';

const FIT_MARGIN_SECONDS = 1;
const CANDIDATE_LANES = 3;
/** Marks at one place of which each can still be seen. */
const STACKED_MARKS = 3;

export interface Zoom {
  pxPerSecond: number;
}

const SMALLEST_PX_PER_SECOND = 0.01;
/** Steps of a zoom to one pixel a second. */
const ZOOM_GRAIN = 100;

const soundZoom = (pxPerSecond: number, least: number): Zoom => ({
  pxPerSecond: clamp(roundTo(pxPerSecond, 2), least, MAX_ZOOM_PX_PER_SECOND),
});

/**
 * Zooms by a factor. What lies under the anchor, counted from the view's left edge, stays there. `whole`: the zoom that
 * shows everything, as far as one can go back where that is further than usual.
 */
export function zoomAround(
  zoom: Zoom,
  factor: number,
  anchorPx: number,
  scrollLeft: number,
  whole: Zoom | null = null,
): { zoom: Zoom; scrollLeft: number } {
  const least = Math.min(MIN_ZOOM_PX_PER_SECOND, whole?.pxPerSecond ?? MIN_ZOOM_PX_PER_SECOND);
  const usable = factor > 0 && [factor, anchorPx, scrollLeft].every(Number.isFinite);
  const next = usable ? soundZoom(zoom.pxPerSecond * factor, least) : zoom;
  if (next.pxPerSecond === zoom.pxPerSecond) return { zoom, scrollLeft };
  const second = (scrollLeft + anchorPx) / zoom.pxPerSecond;
  return { zoom: next, scrollLeft: Math.max(0, second * next.pxPerSecond - anchorPx) };
}

/** The zoom at which some stretches just fill the view; null when there is nothing to show. */
export function fitZoom(
  spans: readonly { start: number; end: number }[],
  viewWidth: number,
  length = 0,
  margin = FIT_MARGIN_SECONDS,
): { zoom: Zoom; scrollPx: number } | null {
  const shown = spans.filter(
    ({ start, end }) => Number.isFinite(start) && Number.isFinite(end) && end > start,
  );
  if (!Number.isFinite(viewWidth) || viewWidth <= 0 || shown.length === 0) return null;
  const start = Math.max(0, Math.min(...shown.map((span) => span.start)) - margin);
  const last = Math.max(...shown.map((span) => span.end)) + margin;
  const end = length > 0 ? Math.min(last, length) : last;
  if (end <= start) return null;
  // Rounded up, the end of two hours would lie far outside the view.
  const fitting = Math.floor((ZOOM_GRAIN * viewWidth) / (end - start)) / ZOOM_GRAIN;
  const zoom = soundZoom(fitting, SMALLEST_PX_PER_SECOND);
  return { zoom, scrollPx: Math.round(start * zoom.pxPerSecond) };
}

// ── Lanes ───────────────────────────────────────────────────────────────────────────────────────────────

/** A narrower thing is part of a band, on which a press moves the playhead. */
export const PRESSABLE_PX = 6;

interface Stretch {
  from: number;
  to: number;
}

/**
 * Parts what is wide enough to be pressed from the rest, which is drawn as bands: two hours of speech are thousands of
 * things, each under a pixel wide. `things` lie in the order of the axis; no gap between bands is under `leastPx`.
 */
export function bandNarrow<Thing extends Stretch>(
  things: readonly Thing[],
  { pxPerSecond }: Zoom,
  leastPx: number,
): { wide: Thing[]; bands: Stretch[] } {
  const least = leastPx / pxPerSecond;
  const wide: Thing[] = [];
  const bands: Stretch[] = [];
  let open: Stretch | null = null;
  for (const thing of things) {
    const { from, to } = thing;
    if (to - from >= least) {
      wide.push(thing);
      open = null;
    } else if (open && from >= open.from && from - open.to < least) open.to = Math.max(open.to, to);
    else {
      open = { from, to };
      bands.push(open);
    }
  }
  return { wide, bands };
}

interface CandidateLane {
  candidate: RecommendCandidate;
  /** From 0. */
  lane: number;
  pieces: SourceSpan[];
}

/** Puts proposed clips on as few lanes as keep them apart; what finds no room lies on the last. */
export function candidateLanes(
  candidates: readonly RecommendCandidate[],
  length: SourceSeconds,
): CandidateLane[] {
  const lanes: SourceSpan[][] = Array.from({ length: CANDIDATE_LANES }, () => []);
  return candidates.map((candidate) => {
    const spans = candidateRanges(candidate)
      .map(({ start, end }) => ({ start: clamp(start, 0, length), end: clamp(end, 0, length) }))
      .filter(({ start, end }) => end > start);
    const isFree = (taken: readonly SourceSpan[]) =>
      !taken.some((other) => spans.some((span) => span.start < other.end && span.end > other.start));
    const free = lanes.findIndex(isFree);
    const lane = free < 0 ? CANDIDATE_LANES - 1 : free;
    lanes[lane]!.push(...spans);
    return { candidate, lane, pieces: spans };
  });
}

interface MarkPlace {
  offset: number;
  hidden: boolean;
  /** How many hidden marks it stands for. */
  more: number;
}

/** Marks whose moment the clip doesn't show crowd at the same places, so they stand in steps. */
export function stackOutsideMarks(
  marks: readonly { id: string; outside: boolean; lane: number }[],
): Map<string, MarkPlace> {
  const groups = new Map<number, string[]>();
  const places = new Map<string, MarkPlace>();
  for (const { id, outside, lane } of marks) {
    places.set(id, { offset: 0, hidden: false, more: 0 });
    if (outside) groups.set(roundTo(lane, 3), [...(groups.get(roundTo(lane, 3)) ?? []), id]);
  }
  for (const group of groups.values()) {
    for (const [place, id] of group.entries()) {
      const offset = Math.min(place, STACKED_MARKS - 1);
      const more = place === STACKED_MARKS - 1 ? group.length - STACKED_MARKS : 0;
      places.set(id, { offset, hidden: place >= STACKED_MARKS, more });
    }
  }
  return places;
}
