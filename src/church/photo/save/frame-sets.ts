/** A span of a clip as numbered pictures, which the stage shows in the clip's place. */
import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { withPictureFilters } from '#scratch/intake/videos/video-input.ts';
import { fixedText, roundTo } from '#shared/numbers.ts';
import type { Size } from '#shared/render/render-types.ts';
import { type ClipSpan, STAGE_FPS } from '../../photo-stage/plan/stage-plan.ts';
import { discard } from '../files.ts';
import { probeClip } from '../look/clip-probe.ts';
import { type PhotoTools, QUIETLY, timeoutFor } from '../tools.ts';

export const FRAME_PATTERN = 'f-%04d.jpg';
const FRAME_NAME = /^f-\d{4,}\.jpg$/;
/** Written last: a folder without it is no set. */
const READY = 'ready.json';
/**
 * A span begins between two frames of the clip. Half way between them, their rounded times would fall now on one side
 * and now on the other, so the first is moved to the start, unless the clip's frames lie far apart.
 */
const EVEN_FRAMES = `setpts='PTS-if(lt(STARTT,0.05),STARTPTS,0)',fps=${STAGE_FPS}:start_time=0`;
/** So much more is read, lest the last frame be missing. */
const SPARE_SECONDS = 0.1;

export interface FrameWish extends ClipSpan, Size {
  file: string;
}

export interface FrameSet {
  dir: string;
  count: number;
  /** False when the run had it already. */
  isNew: boolean;
}

interface FrameSetting {
  tools: PhotoTools;
  workDir: string;
  signal: AbortSignal;
}

/** Answers how many there are. */
async function extractFrames(wish: FrameWish, dir: string, { tools, signal }: FrameSetting): Promise<number> {
  const { file, start, seconds, width, height } = wish;
  const { colours, plain } = await probeClip(file, tools, signal);
  const cover = `scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height},setsar=1`;
  await withPictureFilters({ colours, scale: [...plain, EVEN_FRAMES, cover].join(','), dir }, (filters) => {
    const args = [
      ...[...QUIETLY, '-ss', fixedText(start, 3), '-t', fixedText(seconds + SPARE_SECONDS, 3), '-i', file],
      ...['-map', '0:V:0', '-vf', `${filters},format=yuvj420p`, '-q:v', '3', '-start_number', '1'],
      ...['-frames:v', `${Math.max(1, Math.round(seconds * STAGE_FPS))}`],
      // ffmpeg reads a "%" anywhere in the path as a part of the pattern.
      join(dir.replaceAll('%', '%%'), FRAME_PATTERN),
    ];
    return tools.ffmpeg(args, { signal, timeoutMs: timeoutFor(seconds) });
  });
  return (await readdir(dir)).filter((name) => FRAME_NAME.test(name)).length;
}

/** Finds the set in the run's folder or makes it there. A failure leaves nothing. */
export async function frameSetFor(wish: FrameWish, setting: FrameSetting): Promise<FrameSet> {
  const { file, start, seconds, width, height } = wish;
  const named = JSON.stringify([file, roundTo(start, 3), roundTo(seconds, 3), width, height]);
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
