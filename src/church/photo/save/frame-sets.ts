/** Converts a part of a clip to numbered pictures, which the stage shows instead of the clip. */
import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { withPictureFilters } from '#scratch/intake/videos/video-input.ts';
import { fixedText, roundTo } from '#shared/numbers.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { PhotoLook } from '../../photo-stage/plan/photo-look.ts';
import { type ClipSpan, STAGE_FPS } from '../../photo-stage/plan/stage-plan.ts';
import { discard } from '../files.ts';
import { probeClip } from '../look/clip-probe.ts';
import { type PhotoTools, QUIETLY, timeoutFor } from '../tools.ts';

export const FRAME_PATTERN = 'f-%04d.jpg';
const FRAME_NAME = /^f-\d{4,}\.jpg$/;
/** This file is written last. A folder without it is incomplete. */
const READY = 'ready.json';
/**
 * A part usually begins between two frames of the clip, so rounding could assign frames inconsistently. The first frame
 * is therefore moved to the start, unless the clip's frames are far apart.
 */
const EVEN_FRAMES = `setpts='PTS-if(lt(STARTT,0.05),STARTPTS,0)',fps=${STAGE_FPS}:start_time=0`;
/** Additional seconds to read, so that the last frame isn't missed. */
const SPARE_SECONDS = 0.1;

export interface FrameWish extends ClipSpan, Size, Pick<PhotoLook, 'path' | 'fingerprint'> {}

export interface FrameSet {
  dir: string;
  count: number;
  /** False when the run already had these frames. */
  isNew: boolean;
}

interface FrameSetting {
  tools: PhotoTools;
  workDir: string;
  signal: AbortSignal;
}

async function extractFrames(wish: FrameWish, dir: string, { tools, signal }: FrameSetting): Promise<number> {
  const { path, start, seconds, width, height } = wish;
  const { colours, plain } = await probeClip(path, tools, signal);
  const cover = `scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height},setsar=1`;
  await withPictureFilters({ colours, scale: [...plain, EVEN_FRAMES, cover].join(','), dir }, (filters) => {
    const args = [
      ...[...QUIETLY, '-ss', fixedText(start, 3), '-t', fixedText(seconds + SPARE_SECONDS, 3), '-i', path],
      ...['-map', '0:V:0', '-vf', `${filters},format=yuvj420p`, '-q:v', '3', '-start_number', '1'],
      ...['-frames:v', `${Math.max(1, Math.round(seconds * STAGE_FPS))}`],
      // A "%" in the folder's name is doubled, because ffmpeg would read it as part of the pattern.
      join(dir.replaceAll('%', '%%'), FRAME_PATTERN),
    ];
    return tools.ffmpeg(args, { signal, timeoutMs: timeoutFor(seconds) });
  });
  return (await readdir(dir)).filter((name) => FRAME_NAME.test(name)).length;
}

/** Finds the frames in the run's folder or creates them. After a failure no files remain. */
export async function frameSetFor(wish: FrameWish, setting: FrameSetting): Promise<FrameSet> {
  const { fingerprint, start, seconds, width, height } = wish;
  const named = JSON.stringify([fingerprint, roundTo(start, 3), roundTo(seconds, 3), width, height]);
  const dir = join(setting.workDir, `frames-${createHash('sha1').update(named).digest('hex').slice(0, 16)}`);
  const ready = await readFile(join(dir, READY), 'utf8')
    .then(JSON.parse)
    .catch(() => null);
  if (Number.isInteger(ready?.count) && ready.count > 0) return { dir, count: ready.count, isNew: false };
  try {
    await discard(dir);
    await mkdir(dir);
    const count = await extractFrames(wish, dir, setting);
    if (count === 0) throw new Error('frames:empty');
    await replaceFile(join(dir, READY), JSON.stringify({ count }));
    return { dir, count, isNew: true };
  } catch (error) {
    await discard(dir);
    throw error;
  }
}
