/**
 * Removes repeated passages, because a proposal sometimes contains the same one twice. A cut with sound of its own must
 * never be removed.
 */
import type { PlanSegment } from '#shared/render/render-types.ts';

type Cut = Pick<PlanSegment, 'id' | 'startSeconds' | 'endSeconds' | 'coldOpen' | 'repeat'>;

const MIN_SHARED_SECONDS = 1.5;
const MIN_SHARED_PART = 0.55;
const NEAR_SECONDS = 1.2;
/** More exact word times may make neighbouring cuts overlap by this many seconds. */
const TOUCH_SECONDS = 0.2;

/** Whether an id identifies a passage even across clips. */
function isStableSegmentId(id: unknown): boolean {
  return typeof id === 'string' && /^[hH]\d+$|^manual-|^transcript-/.test(id);
}

function getSegmentOverlapSeconds(one: Cut, other: Cut): number {
  return Math.max(
    0,
    Math.min(one.endSeconds, other.endSeconds) - Math.max(one.startSeconds, other.startSeconds),
  );
}

/**
 * Whether two cuts are the same passage. Their texts aren't compared, because the user may have edited the captions.
 */
export function areDuplicateRenderSegments(one: Cut, other: Cut): boolean {
  if (one.coldOpen || other.coldOpen || one.repeat || other.repeat) return false;
  if (one.id && one.id === other.id && isStableSegmentId(one.id)) return true;
  const shorter = Math.max(
    0,
    Math.min(one.endSeconds - one.startSeconds, other.endSeconds - other.startSeconds),
  );
  const shared = getSegmentOverlapSeconds(one, other);
  if (shorter > 0 && shared >= MIN_SHARED_SECONDS && shared / shorter >= MIN_SHARED_PART) return true;
  return (
    Math.abs(one.startSeconds - other.startSeconds) < NEAR_SECONDS &&
    Math.abs(one.endSeconds - other.endSeconds) < NEAR_SECONDS
  );
}

/**
 * Keeps the first cut of each passage. Short neighbouring cuts are close enough to look like duplicates, so cuts with
 * different ids and no common sound are kept.
 */
export function dedupeParentSegments<Segment extends Cut>(segments: readonly Segment[]): Segment[] {
  const apart = (one: Cut, other: Cut) =>
    Boolean(one.id && other.id && one.id !== other.id) &&
    getSegmentOverlapSeconds(one, other) <= TOUCH_SECONDS;
  return keepFirst(segments, (one, other) => areDuplicateRenderSegments(one, other) && !apart(one, other));
}

/**
 * Removes exact repetitions of a cut or piece. Times aren't compared, because the pieces of one cut touch each other.
 */
export function dedupeRenderSegments<Segment extends Cut>(segments: readonly Segment[]): Segment[] {
  return keepFirst(segments, (one, other) => one === other || Boolean(one.id && one.id === other.id));
}

function keepFirst<Segment>(
  segments: readonly Segment[],
  same: (kept: Segment, next: Segment) => boolean,
): Segment[] {
  const kept: Segment[] = [];
  for (const segment of segments) {
    if (!kept.some((earlier) => same(earlier, segment))) kept.push(segment);
  }
  return kept;
}
