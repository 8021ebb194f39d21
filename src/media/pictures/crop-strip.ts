import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { exifTurnSuffix } from '#geometry/picture-source.ts';
import { rm } from '#kit/patient-files.ts';
import { failed } from '#shared/answer.ts';
import type { Size } from '#shared/render/render-types.ts';
import { readImageOrientation } from '../image-orientation.ts';
import { randomStem } from './apng-pack.ts';
import { type ConvertOptions, failureOf } from './image-convert.ts';
import { readDemuxer, readImageHeadDimensions } from './picture-heads.ts';

/** Cuts the middle out of a picture that is taller than the frame. The caller removes the temporary PNG. */
export async function cropStrip(
  source: string,
  board: Size,
  { ffmpegPath, run, tmpDir }: ConvertOptions,
): Promise<({ ok: true; path: string } & Size) | { ok: false; reason: string }> {
  const [picture, demuxer] = [readImageHeadDimensions(source), readDemuxer(source)];
  if (!picture || !demuxer || board.width === 0 || board.height === 0) return failed('unreadable');
  const { width } = picture;
  const height = Math.max(1, Math.round((width * board.height) / board.width));
  if (height >= picture.height) return failed('invalid');

  // With reduced colour resolution, the picture could only be cut at every second row.
  const upright = `format=rgba${exifTurnSuffix(readImageOrientation(source))}`;
  const crop = `crop=${width}:${height}:0:${Math.floor((picture.height - height) / 2)}`;
  const path = join(tmpDir, `${randomStem()}.png`);
  try {
    await mkdir(tmpDir, { recursive: true });
    await run(ffmpegPath, [
      ...['-v', 'error', '-y', '-noautorotate', '-f', demuxer, '-i', source],
      ...['-frames:v', '1', '-vf', `${upright},${crop}`, '-update', '1', path],
    ]);
    return { ok: true, path, width, height };
  } catch (error) {
    await rm(path, { force: true });
    return failed(failureOf(error));
  }
}
