/**
 * Handles requests for black bars, held objects and subtitles in the picture. These searches are fast enough to run
 * without waiting for the heavy ones.
 */

import { createHash } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { setImmediate as breathe } from 'node:timers/promises';
import type { RegisterHandle } from '#bridge/contract.ts';
import { DEFAULT_SOURCE_ASPECT } from '#geometry/crop-framing.ts';
import { captureProcessOutput } from '#kit/process/run-process.ts';
import { RecentMap } from '#kit/recent-map.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { splitJpegStream } from '../detect/face-frames.ts';
import { productFind } from './held-object.ts';
import {
  type FaceRow,
  faceTimes,
  MOTION_FPS,
  MOTION_FRAME_BYTES,
  motionArgs,
  motionTimes,
  productBox,
} from './motion-map.ts';
import type { Span } from './requests.ts';
import { BARS_MAX_SECONDS, detectBars } from './source-bars.ts';
import { buildTextFrameArgs, findSubtitleBand, planTextSamples } from './subtitle-band.ts';
import type { TextDetector } from './text-detector.ts';

/**
 * Holds for each cache separately.
 */
const CACHE_MAX = 64;
const BARS_LIMITS = { timeoutMs: 30_000, maxBytes: 8 * 1024 * 1024 };
/**
 * Both the longest span that is searched and the length assumed when no end is given.
 */
const PRODUCT_MAX_SECONDS = 600;
const MAX_FACE_ROWS = 20_000;
const MAX_TEXT_CUTS = 200;

interface FinderServices extends Pick<MediaProbe, 'decodedPicture'> {
  isTimelineSourceAllowed(projectId: string, videoPath: string): Promise<boolean>;
  resolveMediaBinary: ResolveMediaBinary;
  newTextDetector(): TextDetector;
}

/**
 * Requests are unchecked input, so anything but a list counts as empty, and the cap bounds the
 * work that one request can cause.
 */
const listOf = (value: unknown, most: number): unknown[] =>
  Array.isArray(value) ? value.slice(0, most) : [];

/** Without a valid end, the span lasts this many seconds. */
function spanOf(payload: unknown, seconds: number): Span {
  const from = Math.max(0, finiteNumber(asRecord(payload)?.from) ?? 0);
  const to = finiteNumber(asRecord(payload)?.to) ?? 0;
  // An end at or before the start counts as missing: from 30 with no end and 600 seconds gives 30
  // to 630.
  return { from, to: to > from ? to : from + seconds };
}

/**
 * Drops malformed rows instead of refusing the request. Rows are cut to four values before the
 * check, so extra values do no harm, but a number given as text does.
 */
const faceRowsOf = (rows: unknown) =>
  listOf(rows, MAX_FACE_ROWS)
    .map((row) => listOf(row, 4))
    .filter((row) => row.length === 4 && row.every(Number.isFinite)) as unknown as FaceRow[];

/** Keeps results until their file changes. Errors aren't kept. */
function createAnswerCache() {
  const answers = new RecentMap<string, object>(CACHE_MAX);
  // `asked` must hold every input besides the file that changes the answer. Otherwise a request
  // would get the result of a different one.
  return async <Answer extends object>(path: string, asked: unknown[], find: () => Promise<Answer>) => {
    const { size, mtimeMs } = await stat(path);
    const key = [path, size, mtimeMs, ...asked].join('|');
    // Returns a copy, so the `cached` mark doesn't get into the stored answer.
    if (answers.has(key)) return { ...(answers.get(key) as Answer), cached: true as const };
    const answer = await find();
    answers.set(key, answer);
    return answer;
  };
}

export function registerFinderChannels(handle: RegisterHandle, services: FinderServices): void {
  const ffmpeg = () => services.resolveMediaBinary('ffmpeg');
  // The keys don't name the search, so each search has its own cache. Both live as long as the
  // registration.
  const sourceBarsCache = createAnswerCache();
  const productFindCache = createAnswerCache();

  // Common entry of the three channels. It checks the id, the path and the project's right to the
  // file before `find` may touch the file, and it turns a rejected search into an answer. A file
  // that isn't allowed gets the same reason as a malformed path.
  async function onSource<Answer>(payload: unknown, find: (videoPath: string) => Promise<Answer>) {
    const { projectId, videoPath } = asRecord(payload) ?? {};
    if (!isValidId(projectId)) return failed('invalid-id');
    if (typeof videoPath !== 'string' || !videoPath) return failed('invalid-path');
    if (!(await services.isTimelineSourceAllowed(projectId, videoPath))) return failed('invalid-path');
    return find(videoPath).catch((error: Error) => ({
      ...failed('failed'),
      detail: error.message.slice(0, 200),
    }));
  }

  handle('qx:shorts:source:bars', (_event, payload) =>
    onSource(payload, (sourcePath) => {
      const { from, to } = spanOf(payload, BARS_MAX_SECONDS);
      // Times are rounded to milliseconds, so tiny differences in a fraction don't cause a new
      // search.
      return sourceBarsCache(sourcePath, [from.toFixed(3), to.toFixed(3)], async () => {
        const size = await services.decodedPicture(sourcePath);
        // Throws instead of returning a failure, because a returned answer would be cached.
        if (!size) throw new Error('no picture');
        const run = async (args: string[]) => String(await captureProcessOutput(ffmpeg(), args, BARS_LIMITS));
        return { ok: true as const, crop: await detectBars({ sourcePath, from, to }, size, run) };
      });
    }),
  );

  handle('qx:shorts:product:find', (_event, payload) =>
    onSource(payload, (videoPath) => {
      // Measured for the search itself, so a cached answer repeats the time of the first run.
      const began = Date.now();
      const { from, to: wanted } = spanOf(payload, PRODUCT_MAX_SECONDS);
      const to = Math.min(wanted, from + PRODUCT_MAX_SECONDS);
      const given = finiteNumber(payload?.aspect) ?? 0;
      // An aspect that is missing, not positive, or 10 and above is replaced by the default.
      const aspect = given > 0 && given < 10 ? given : DEFAULT_SOURCE_ASPECT;
      const faceRows = faceRowsOf(payload?.faceRows);
      // The faces affect the result and so belong in the key. A digest keeps the key short even
      // with 20,000 rows.
      const faces = createHash('sha1').update(JSON.stringify(faceRows)).digest('hex').slice(0, 16);

      return productFindCache(
        videoPath,
        [from.toFixed(3), to.toFixed(3), aspect.toFixed(4), faces],
        async () => {
          // The time limit grows with the span but is at least two minutes: 60 seconds of video
          // get 120, and 600 get 600. The byte limit leaves room for two seconds of frames more
          // than the span holds.
          const frames = await captureProcessOutput(ffmpeg(), motionArgs(videoPath, from, to), {
            timeoutMs: 1000 * Math.max(120, to - from),
            maxBytes: Math.ceil((to - from + 2) * MOTION_FPS) * MOTION_FRAME_BYTES,
          });
          const times = motionTimes(frames, from);
          const faceRowsByTime = faceTimes(faceRows);
          const boxes = [];
          // Adds one entry for each time, so `boxes` and `times` keep the same index, also where
          // no object is found.
          for (const [index, t] of times.entries()) {
            boxes.push(productBox(frames, index, t, faceRowsByTime, aspect));
            // Pauses regularly, because ten minutes at once would block the core.
            await breathe();
          }
          const found = productFind(boxes, times, faceRowsByTime, { from, to });
          return { ok: true as const, ...found, elapsedMs: Date.now() - began };
        },
      );
    }),
  );

  handle('qx:shorts:text:find-subtitles', (_event, payload) =>
    onSource(payload, async (videoPath) => {
      const jpegs: Buffer[] = [];
      // Cuts are read one after another, so only one ffmpeg process runs for a request at a time.
      for (const cut of planTextSamples(listOf(payload?.segments, MAX_TEXT_CUTS)))
        jpegs.push(
          ...splitJpegStream(await captureProcessOutput(ffmpeg(), buildTextFrameArgs(videoPath, cut))),
        );
      // Answered before a detector is created, so there is nothing to dispose of.
      if (jpegs.length === 0) return failed('no-frames');
      const detector = services.newTextDetector();
      // `dispose` is passed without its object, so an implementation must not rely on `this`. It
      // runs after a failed detection too.
      const samples = await detector.detect(jpegs).finally(detector.dispose);
      if (!samples) return failed('unsupported');
      // If no frame was read, an empty result would look like a video without subtitles. The error
      // becomes a "failed" answer in `onSource`.
      if (samples.every(({ unread }) => unread)) throw new Error('no frame could be read');
      return { ok: true as const, ...findSubtitleBand(samples) };
    }),
  );
}
