/** Decides whether a second camera can show a cut. Export, stills and editor share this rule. */
import type { SourceSeconds } from '#shared/clocks.ts';
import type { CameraAngle, Segment } from '#shared/project/project-types.ts';

/** Tolerance in seconds, because lengths and offsets of cameras are rounded. */
const ANGLE_EDGE_SECONDS = 0.05;

interface AngleSpan {
  /** The camera's time minus the source's time, in seconds. */
  offset: number;
  /** Length of the camera's file in seconds. 0 means unknown; then no cut can show the camera. */
  length: number;
  startSeconds: SourceSeconds;
  durationSeconds: number;
}

/** Returns true only when the camera has filmed the whole cut. */
export function angleCoversSpan({ offset, length, startSeconds, durationSeconds }: AngleSpan): boolean {
  const start = startSeconds + offset;
  return length > 0 && start >= -ANGLE_EDGE_SECONDS && start + durationSeconds <= length + ANGLE_EDGE_SECONDS;
}

export const showsCut = (
  { offset, durationSeconds: length }: Pick<CameraAngle, 'offset' | 'durationSeconds'>,
  { sourceStart, sourceEnd }: Pick<Segment, 'sourceStart' | 'sourceEnd'>,
): boolean =>
  angleCoversSpan({
    offset,
    length,
    startSeconds: sourceStart,
    durationSeconds: sourceEnd - sourceStart,
  });
