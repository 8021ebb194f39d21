/** Cuts a stretch of the user's video into a flow's folder: silent, upright, and in the colours that films have. */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import { toFilmColours } from '#media/ffmpeg/picture-colours.ts';
import { failed } from '#shared/answer.ts';
import { decimalText, roundTo } from '#shared/numbers.ts';
import type { SceneClip } from '#shared/scratch/run.ts';
import { partPathOf, writeFailure } from '../../run/materials/place.ts';
import { probeVideo, type RunMedia, videoInput, withPictureFilters } from './video-input.ts';

/** The bake draws nothing higher. */
const CUT_HEIGHT_MAX = 1920;
/** The encoder refuses an odd height, and a camcorder's half pictures would be combed for good. */
const CUT_SCALE = `yadif=deint=interlaced,scale=-2:'2*trunc(min(ih,${CUT_HEIGHT_MAX})/2)'`;
const CUT_SECONDS_MIN = 0.1;
const SCENE_INDEX_MAX = 99;

export interface CutRequest {
  clip: SceneClip;
  /** Of the scene. */
  index: number;
  /** The flow's folder. */
  dir: string;
  signal?: AbortSignal;
}

/** The reasons are "invalid", "canceled", "space" and "failed". */
export type CutAnswer = { ok: true; kind: 'own-video'; path: string } | { ok: false; reason: string };

function cutArgs({ path, start, end }: SceneClip, filters: string, out: string): string[] {
  const [from, length] = [start, Math.max(CUT_SECONDS_MIN, end - start)].map((s) =>
    decimalText(roundTo(s, 3)),
  );
  return [
    ...['-v', 'error', '-y', '-ss', from!, '-t', length!, ...videoInput(path)],
    ...['-filter_complex', toFilmColours(`[0:v:0]${filters}[v]`), '-map', '[v]'],
    ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '18', '-pix_fmt', 'yuv420p'],
    ...['-movflags', '+faststart', '-f', 'mp4', out],
  ];
}

/** Never fails, and leaves nothing behind but the finished file. */
export async function cutOwnClip(
  { clip, index, dir, signal }: CutRequest,
  run: RunMedia,
): Promise<CutAnswer> {
  if (!Number.isInteger(index) || index < 0 || index > SCENE_INDEX_MAX) return failed('invalid');
  if (signal?.aborted) return failed('canceled');
  const path = join(dir, `own-${index}.mp4`);
  try {
    // The file may have become another since it was read.
    const facts = await probeVideo(clip.path, run, signal);
    if (!facts) throw new Error('no video');
    await mkdir(dir, { recursive: true });
    await replaceThrough(path, partPathOf(path), async (out) => {
      await withPictureFilters({ colours: facts.colours, scale: CUT_SCALE, dir }, (filters) =>
        run('ffmpeg', cutArgs(clip, filters, out), { signal }),
      );
      // ffmpeg ends well also when the stretch lies behind the video's last picture.
      if (!(await probeVideo(out, run, signal))) throw new Error('nothing was cut');
    });
    return { ok: true, kind: 'own-video', path };
  } catch (error) {
    return signal?.aborted ? failed('canceled') : writeFailure(error);
  }
}
