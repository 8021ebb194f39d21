/*
 * Decodes a picture to raw RGBA with ffmpeg, has a worker cut out the sticker, and encodes what is
 * left as a PNG. Pixels pass between the processes as two scratch files beside the output, which
 * are removed whether the job succeeds or fails. The size is read from the header first, so a
 * picture with too many pixels is refused before it is decoded.
 */
import { fileSize } from '#kit/file-facts.ts';
import { rm } from '#kit/patient-files.ts';
import { runInWorker } from '#kit/process/worker-job.ts';
import { readParts } from '#kit/read-parts.ts';
import { failed } from '#shared/answer.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { RunProgram } from '../pictures/apng-pack.ts';
import { imageDimensions, rasterDimensions, readDemuxer } from '../pictures/picture-heads.ts';
import { type KeyName, STICKER_LIMITS } from './key-colour.ts';

export type StickerAnswer = ({ ok: true; key: KeyName } & Size) | { ok: false; reason: string };

export interface KeyJob extends Size {
  rawPath: string;
  /**
   * Written only when the answer is ok. Its size is the one in the answer, not the job's.
   */
  keyedPath: string;
}

export interface StickerFiles {
  /** Path of a PNG, JPEG or WebP. */
  inPath: string;
  /** This file exists afterwards only when the answer is ok. */
  outPath: string;
}

/** Writes a sticker without its background as a PNG. Never throws. */
export async function stickerFromFile(
  { inPath, outPath }: StickerFiles,
  { run, ffmpegPath, workerPath }: { run: RunProgram; ffmpegPath: string; workerPath: string },
): Promise<StickerAnswer> {
  const demuxer = readDemuxer(inPath);
  const size = rasterDimensions(inPath) ?? readParts(inPath, (read) => imageDimensions(read(0, 64)));
  if (!demuxer || !size?.width || !size.height) return failed('unreadable');
  if (size.width * size.height > STICKER_LIMITS.maxPixels) return failed('too-big');

  const job: KeyJob = { ...size, rawPath: `${outPath}.in.rgba`, keyedPath: `${outPath}.out.rgba` };
  const drop = (path: string) => rm(path, { force: true }).catch(() => {});
  try {
    // The picture must not be turned, because its size was read from the header.
    await run(ffmpegPath, [
      ...['-v', 'error', '-noautorotate', '-f', demuxer, '-i', inPath, '-frames:v', '1'],
      ...['-f', 'rawvideo', '-pix_fmt', 'rgba', '-y', job.rawPath],
    ]);
    // Raw pixels carry no size, so the byte count is the check on the header: 100 x 50 must give
    // 20000 bytes.
    if ((await fileSize(job.rawPath)) !== 4 * size.width * size.height) return failed('unreadable');
    const keyed = (await runInWorker(workerPath, 'key', job)) as StickerAnswer;
    if (!keyed.ok) return keyed;
    await run(ffmpegPath, [
      ...['-v', 'error', '-f', 'rawvideo', '-pix_fmt', 'rgba', '-s', `${keyed.width}x${keyed.height}`],
      ...['-i', job.keyedPath, '-frames:v', '1', '-c:v', 'png', '-pix_fmt', 'rgba'],
      ...['-fflags', '+bitexact', '-flags', '+bitexact', '-f', 'image2', '-update', '1', '-y', outPath],
    ]);
    return keyed;
  } catch {
    // A failed encoding may have left part of a PNG.
    await drop(outPath);
    return failed('unreadable');
  } finally {
    await Promise.all([drop(job.rawPath), drop(job.keyedPath)]);
  }
}
