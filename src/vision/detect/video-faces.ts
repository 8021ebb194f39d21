// Finds the faces of a whole video at a few moments, for a crop that stays the same from beginning to end.
import type { Box } from '#geometry/crop-framing.ts';
import type { SegmentQueue } from '#kit/segment-queue.ts';
import { unlessAborted, withTimeLimit } from '#kit/time-limit.ts';
import type { NewFaceDetector } from './face-detectors.ts';
import type { FrameGrabber } from './frame-grabber.ts';

const MOMENTS = 6;
const LOOK_SECONDS = 0.5;
const TIMEOUT_MS = 30_000;

interface VideoFaceServices {
  newFaceDetector: NewFaceDetector;
  grabber: Pick<FrameGrabber, 'frames'>;
  heavyFinderTurn: SegmentQueue;
}

/** Returns nothing when this machine finds no faces in time. */
export function findVideoFaces(
  videoPath: string,
  durationSeconds: number,
  { newFaceDetector, grabber, heavyFinderTurn }: VideoFaceServices,
): Promise<Box[]> {
  const times = Array.from({ length: MOMENTS }, (_, index) => (durationSeconds * (index + 0.5)) / MOMENTS);
  async function search(signal: AbortSignal): Promise<Box[]> {
    const detector = newFaceDetector('look');
    try {
      const jpegs: Uint8Array[] = [];
      for (const start of times) {
        const range = { videoPath, start, end: start + LOOK_SECONDS, fps: 1 / LOOK_SECONDS };
        jpegs.push(...(await grabber.frames(range, { signal })).slice(0, 1));
      }
      const samples = await unlessAborted(detector.detect(jpegs, { fastMode: false }), signal);
      return samples?.flatMap(({ faces }) => faces) ?? [];
    } finally {
      detector.dispose();
    }
  }
  return withTimeLimit(TIMEOUT_MS, undefined, (signal) =>
    heavyFinderTurn.run(() => search(signal), signal),
  ).catch(() => []);
}
