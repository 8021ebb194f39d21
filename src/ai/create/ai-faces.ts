import { captureProcessOutput } from '#kit/process/run-process.ts';
import { fixedText } from '#shared/numbers.ts';
import type { FaceFinders } from '#shell/concerns/faces.ts';
import type { FaceCheck } from './create-run.ts';

const FRAME_LIMITS = { timeoutMs: 15_000, maxBytes: 8 * 1024 * 1024 };
/** How many seconds before a video's end it is examined, because the very end often has no frame. */
const BEFORE_END_SECONDS = 0.2;

/** Finds faces in a picture, or at the beginning, middle and end of a video. It doesn't wait for other analyses. */
export function createAiFaces(ffmpeg: () => string, checkFaces: FaceFinders['checkFaces']): FaceCheck {
  return async (filePath, medium, { durationSeconds: length = 0 }) => {
    const isVideo = medium === 'video';
    if (isVideo && !(length > 0)) return null;
    const frameArgs = (at: number) => [
      ...['-v', 'error', ...(isVideo ? ['-ss', fixedText(at, 3)] : []), '-i', filePath],
      ...['-frames:v', '1', '-an', '-vf', 'scale=640:-2'],
      ...['-f', 'image2pipe', '-c:v', 'mjpeg', '-q:v', '4', 'pipe:1'],
    ];
    return checkFaces({
      times: isVideo ? [0, length / 2, Math.max(0, length - BEFORE_END_SECONDS)] : [0],
      grab: (at) => captureProcessOutput(ffmpeg(), frameArgs(at), FRAME_LIMITS),
    });
  };
}
