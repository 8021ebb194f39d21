// Checks that all requests about faces need, and their common errors.
import type { SegmentQueue } from '#kit/segment-queue.ts';
import { type FailedAnswer, failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { MAX_FACE_CUTS } from '#shared/limits.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { type NewFaceDetector, NoFaceModel } from '../detect/face-detectors.ts';
import type { FrameGrabber } from '../detect/frame-grabber.ts';
import { NoDetector } from './track-run.ts';

export const GRAB_TIMEOUT_MS = 60_000;
/** Time limit that only ends a hanging ffmpeg: ten times the duration of the part. */
export const grabTimeoutMs = (start: number, end: number) =>
  Math.min(GRAB_TIMEOUT_MS + 10_000 * (end - start), 60 * GRAB_TIMEOUT_MS);
export const CROWD_PEOPLE_MAX = 12;

export interface FaceServices {
  isTimelineSourceAllowed(projectId: string, videoPath: string): Promise<boolean>;
  newFaceDetector: NewFaceDetector;
  grabber: FrameGrabber;
  heavyFinderTurn: SegmentQueue;
  analyzingFaceIds: Set<string>;
  faceTrackControllers: Map<string, AbortController>;
}

interface AskedSource {
  projectId: string;
  videoPath: string;
}

export function cleanCuts(value: unknown) {
  return (Array.isArray(value) ? value.slice(0, MAX_FACE_CUTS) : []).flatMap((cut) => {
    const { id, start, end, cutEnd } = asRecord(cut) ?? {};
    if (!isValidId(id) || typeof start !== 'number' || typeof end !== 'number') return [];
    if (!Number.isFinite(end - start) || end <= start) return [];
    return { id, sourceStart: start, sourceEnd: end, cutEnd: finiteNumber(cutEnd) };
  });
}

export const failedWith = (detail: string) => ({ ...failed('failed'), detail: detail.slice(0, 200) });

/**
 * Runs one request, unless another one from `busyIds` is running for its project. `fault` describes an error in the
 * request's own fields.
 */
export async function forProject<Answer>(
  { isTimelineSourceAllowed }: FaceServices,
  payload: unknown,
  { busyIds, fault }: { busyIds: Set<string>; fault?: string | false },
  work: (source: AskedSource) => Promise<Answer>,
): Promise<Answer | FailedAnswer> {
  const { projectId, videoPath } = asRecord(payload) ?? {};
  if (!isValidId(projectId)) return failed('invalid-id');
  if (typeof videoPath !== 'string' || !videoPath) return failed('invalid-path');
  if (fault) return failed(fault);
  if (!(await isTimelineSourceAllowed(projectId, videoPath))) return failed('invalid-path');
  if (busyIds.has(projectId)) return failed('busy');
  busyIds.add(projectId);
  try {
    return await work({ projectId, videoPath });
  } catch (error) {
    if (error instanceof NoFaceModel) return failed(error.reason);
    if (error instanceof NoDetector) return failed('unsupported');
    return failedWith(error instanceof Error ? error.message : String(error));
  } finally {
    busyIds.delete(projectId);
  }
}
