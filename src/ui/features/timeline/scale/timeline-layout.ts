import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { candidateRanges } from '#shared/project/checks/recommendation.ts';
import { MAX_ZOOM_PX_PER_SECOND, MIN_ZOOM_PX_PER_SECOND } from '#shared/project/editor-limits.ts';
import type { RecommendCandidate, SourceSpan } from '#shared/project/project-types.ts';

const FIT_MARGIN_SECONDS = 1;
const CANDIDATE_LANES = 3;
/** How many marks at one place remain distinguishable. */
const STACKED_MARKS = 3;

export interface Zoom {
  pxPerSecond: number;
}

const SMALLEST_PX_PER_SECOND = 0.01;
/** The zoom, in pixels per second, is rounded to steps of one divided by this. */
const ZOOM_GRAIN = 100;

const soundZoom = (pxPerSecond: number, least: number): Zoom => ({
  pxPerSecond: clamp(roundTo(pxPerSecond, 2), least, MAX_ZOOM_PX_PER_SECOND),
});

/**
 * Zooms by a factor. The point under the anchor, counted from the view's left edge, stays in place. `whole` is the zoom
 * that shows everything, which is the limit if it is lower than the usual one.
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

/** Returns the zoom at which the given ranges exactly fill the view; null when there is nothing to show. */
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
  // Rounded down, because rounding up would push the end of two hours far outside the view.
  const fitting = Math.floor((ZOOM_GRAIN * viewWidth) / (end - start)) / ZOOM_GRAIN;
  const zoom = soundZoom(fitting, SMALLEST_PX_PER_SECOND);
  return { zoom, scrollPx: Math.round(start * zoom.pxPerSecond) };
}

// ── Lanes ───────────────────────────────────────────────────────────────────────────────────────────────

/**
 * Minimum width in pixels to be pressable. Narrower things are merged into a band, on which a press moves the playhead.
 */
export const PRESSABLE_PX = 6;

interface Stretch {
  from: number;
  to: number;
}

/**
 * Separates things that are wide enough to be pressed from the rest, which is merged into bands. `things` must be
 * sorted; gaps between bands are at least `leastPx` wide.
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
  /** Index of the row, from 0. */
  lane: number;
  pieces: SourceSpan[];
}

/**
 * Distributes proposed clips over as few rows as possible without overlaps. Clips without room are placed in the last
 * row.
 */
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
  /** The number of hidden marks that this one represents. */
  more: number;
}

/** Marks whose moments the clip doesn't contain share the same places, so they are stacked. */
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
