/** Cuts a part of the user's video into a flow's folder: without sound, upright, and in the colours of films. */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import { toFilmColours } from '#media/ffmpeg/picture-colours.ts';
import { failed } from '#shared/answer.ts';
import { decimalText, roundTo } from '#shared/numbers.ts';
import type { SceneClip } from '#shared/scratch/run.ts';
import { partPathOf, writeFailure } from '../../run/materials/place.ts';
import { probeVideo, type RunMedia, videoInput, withPictureFilters } from './video-input.ts';

/** Pixels. Reels are never higher. */
const CUT_HEIGHT_MAX = 1920;
/**
 * Makes the height even, because the encoder refuses odd ones. Interlaced video is converted too, since its lines would
 * otherwise stay visible.
 */
const CUT_SCALE = `yadif=deint=interlaced,scale=-2:'2*trunc(min(ih,${CUT_HEIGHT_MAX})/2)'`;
const CUT_SECONDS_MIN = 0.1;
const SCENE_INDEX_MAX = 99;

export interface CutRequest {
  clip: SceneClip;
  /** Index of the scene. */
  index: number;
  /** Folder of the flow. */
  dir: string;
  signal?: AbortSignal;
}

/** The reason is "invalid", "canceled", "space" or "failed". */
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

/** Never rejects, and leaves only the finished file behind. */
export async function cutOwnClip(
  { clip, index, dir, signal }: CutRequest,
  run: RunMedia,
): Promise<CutAnswer> {
  if (!Number.isInteger(index) || index < 0 || index > SCENE_INDEX_MAX) return failed('invalid');
  if (signal?.aborted) return failed('canceled');
  const path = join(dir, `own-${index}.mp4`);
  try {
    // The file is examined again, because it may have changed since it was read.
    const facts = await probeVideo(clip.path, run, signal);
    if (!facts) throw new Error('no video');
    await mkdir(dir, { recursive: true });
    await replaceThrough(path, partPathOf(path), async (out) => {
      await withPictureFilters({ colours: facts.colours, scale: CUT_SCALE, dir }, (filters) =>
        run('ffmpeg', cutArgs(clip, filters, out), { signal }),
      );
      // The result is checked, because ffmpeg also succeeds when the part lies after the video's last frame.
      if (!(await probeVideo(out, run, signal))) throw new Error('nothing was cut');
    });
    return { ok: true, kind: 'own-video', path };
  } catch (error) {
    return signal?.aborted ? failed('canceled') : writeFailure(error);
  }
}
