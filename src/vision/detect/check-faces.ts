import { unlessAborted, withTimeLimit } from '#kit/time-limit.ts';
import { type FaceDetector, wasRead } from './face-sample.ts';

export interface FaceCheck {
  times: readonly number[];
  /** Returns one frame as a JPEG, or nothing. */
  grab(at: number): Promise<Uint8Array | null | undefined>;
  makeDetector(): FaceDetector;
  timeoutMs?: number;
}

/**
 * Whether a picture or video shows a face at any of these moments. Returns null when this can't be determined reliably.
 */
export async function checkFaces({
  times,
  grab,
  makeDetector,
  timeoutMs = 15_000,
}: FaceCheck): Promise<boolean | null> {
  let detector: FaceDetector | undefined;
  async function check(signal: AbortSignal) {
    const frames: Uint8Array[] = [];
    for (const at of times) {
      const frame = await grab(at);
      // After the time limit, no detector may be created, because nothing would close it.
      if (!frame?.length || signal.aborted) return null;
      frames.push(frame);
    }
    detector = makeDetector();
    const found = await detector.detect(frames, { fastMode: false });
    return found?.length === frames.length && found.every(wasRead)
      ? found.some(({ faces }) => faces.length > 0)
      : null;
  }
  if (times.length === 0) return null;
  return withTimeLimit(timeoutMs, undefined, (signal) => unlessAborted(check(signal), signal))
    .catch(() => null)
    .finally(() => detector?.dispose());
}
