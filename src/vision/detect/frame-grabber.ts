/*
 * Runs ffmpeg with the arguments built in `face-frames.ts` and parses what it prints into pictures
 * or times. The functions share only the `ffmpeg` callback, which is asked for the program again
 * at each call.
 */
import { type CaptureOptions, captureProcessOutput } from '#kit/process/run-process.ts';
import {
  buildFrameArgs,
  buildRunArgs,
  type FrameRange,
  faceThumbArgs,
  parseSceneLog,
  type RunRequest,
  sceneArgs,
  splitJpegStream,
  splitRun,
} from './face-frames.ts';

const MIB = 1024 * 1024;

type Limits = Pick<CaptureOptions, 'timeoutMs' | 'signal' | 'maxBytes'>;

export type FrameGrabber = ReturnType<typeof createFrameGrabber>;

/** Every function rejects when ffmpeg fails, or with the code "timeout" or "aborted". */
export function createFrameGrabber(ffmpeg: () => string) {
  return {
    async frames(range: FrameRange, limits?: Limits): Promise<Buffer[]> {
      return splitJpegStream(await captureProcessOutput(ffmpeg(), buildFrameArgs(range), limits));
    },

    async run(request: RunRequest, limits?: Limits) {
      // The caller's limits are spread last, so they replace these defaults. The result is null
      // when the log and the pictures don't match in number.
      const { stdout, stderr } = await captureProcessOutput(ffmpeg(), buildRunArgs(request), {
        maxBytes: 512 * MIB,
        stderrBytes: 32 * MIB,
        ...limits,
      });
      return splitRun(stdout, stderr, request.pieces);
    },

    async scenes(range: FrameRange, limits?: Limits, isQuick?: boolean) {
      const args = sceneArgs(range, isQuick);
      const log = await captureProcessOutput(ffmpeg(), args, { maxBytes: 4 * MIB, ...limits });
      // Seeking before the input makes ffmpeg count from zero, so the start is added back: 1.5 in
      // a range from 20 becomes 21.5.
      return parseSceneLog(log.toString(), range.start);
    },

    faceThumb: (request: Parameters<typeof faceThumbArgs>[0]): Promise<Buffer> =>
      captureProcessOutput(ffmpeg(), faceThumbArgs(request), { timeoutMs: 15_000, maxBytes: 2 * MIB }),
  };
}
