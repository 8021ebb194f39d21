/** Whether a second camera can show a cut. Film, stills and editor ask the same question. */
import type { SourceSeconds } from '#shared/clocks.ts';
import type { Size } from '#shared/render/render-types.ts';

/** Lengths and offsets of cameras are rounded. */
const ANGLE_EDGE_SECONDS = 0.05;

interface AngleSpan {
  /** The camera's time minus the source's. */
  offset: number;
  /** Of the camera's file; 0 when unknown, which covers nothing. */
  length: number;
  startSeconds: SourceSeconds;
  durationSeconds: number;
}

/** A cut shows the camera only when the camera filmed all of it. */
export function angleCoversSpan({ offset, length, startSeconds, durationSeconds }: AngleSpan): boolean {
  const start = startSeconds + offset;
  return length > 0 && start >= -ANGLE_EDGE_SECONDS && start + durationSeconds <= length + ANGLE_EDGE_SECONDS;
}

/** The size a file is shown at, from its stored size and its shown width over height. */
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
