/** Decides whether a second camera can show a cut. Export, stills and editor share this rule. */
import type { SourceSeconds } from '#shared/clocks.ts';
import type { CameraAngle, Segment } from '#shared/project/project-types.ts';
import type { Size } from '#shared/render/render-types.ts';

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

/** Returns a file's displayed size, from its stored size and its displayed aspect ratio. */
export function shownAngleSize(
  storedWidth: number | null | undefined,
  storedHeight: number | null | undefined,
  shownAspect: number | null | undefined,
): Size {
  const width = storedWidth || 0;
  const height = storedHeight || 0;
  if (!(width > 0 && height > 0 && shownAspect && shownAspect > 0)) return { width, height };
  const turned = Math.abs(shownAspect - height / width) < Math.abs(shownAspect - width / height);
  return turned ? { width: height, height: width } : { width, height };
}
