/** Makes the missing masks of some cuts, one after another. Nothing else may write in the folder meanwhile. */

import { mkdir } from 'node:fs/promises';
import { runProcess } from '#kit/process/run-process.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { failed } from '#shared/answer.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { readPersonMaskMetas, removePersonMaskStem, sweepMaskFolder } from './mask-files.ts';
import {
  framePtsArgs,
  frameTimesFrom,
  type MaskRange,
  maskFileStem,
  maskRange,
  sweepKeeping,
} from './mask-recipe.ts';
import type { MakeAnswer, MaskCut } from './mask-requests.ts';
import { coverFor } from './person-mask.ts';
import { type MaskOrder, makePersonMaskOne, type PersonMaskSource } from './write-mask.ts';

const PROBE_MS = 30_000;
const FRAME_TIMES_MS = 60_000;

export interface MakerServices extends Pick<MaskOrder, 'startRefiner'> {
  probe: Pick<MediaProbe, 'probeStreams' | 'decodedPicture'>;
  resolveMediaBinary: ResolveMediaBinary;
  projectFileExists(projectId: string): boolean;
  log(kind: string, message: string): void;
}

interface MaskTurn extends Pick<MaskOrder, 'videoPath' | 'fingerprint' | 'dir' | 'segmenter'> {
  projectId: string;
  cuts: readonly MaskCut[];
  hand: AbortController;
  began: number;
  /** `ratio` is the progress for the cut with this index. */
  onProgress(index: number, ratio: number): void;
}

function rateOf(text: unknown): Pick<PersonMaskSource, 'fps' | 'fpsText'> | null {
  const [frames, seconds] = String(text).split('/').map(Number);
  const fps = frames! / (seconds || 1);
  return fps > 0 && fps < 1000 ? { fps, fpsText: String(text) } : null;
}

async function probePersonMaskSource(probe: MakerServices['probe'], path: string, signal: AbortSignal) {
  const { format, streams } = asRecord(await probe.probeStreams(path, { timeoutMs: PROBE_MS, signal })) ?? {};
  const video = (streams as Record<string, unknown>[]).find((stream) => stream.codec_type === 'video');
  const picture = await probe.decodedPicture(path);
  if (!video || !picture) return null;
  const rate = rateOf(video.avg_frame_rate) ?? rateOf(video.r_frame_rate) ?? { fps: 30, fpsText: '30' };
  const duration = finiteNumber(asRecord(format)?.duration) ?? finiteNumber(video.duration) ?? 0;
  return { width: picture.width, height: picture.height, ...rate, duration };
}

export async function makePersonMasksInTurn(services: MakerServices, turn: MaskTurn): Promise<MakeAnswer> {
  const { projectId, videoPath, fingerprint, dir, segmenter, cuts, hand, onProgress } = turn;
  const { resolveMediaBinary, startRefiner } = services;
  const { signal } = hand;
  const log = (code: string, detail: string) => services.log('person-mask', `${code} ${detail}`);
  const isGone = () => !services.projectFileExists(projectId);

  async function frameTimes(range: MaskRange, frames: number) {
    const args = framePtsArgs(videoPath, range);
    const { stdout } = await runProcess(resolveMediaBinary('ffprobe'), args, {
      timeoutMs: FRAME_TIMES_MS,
      signal,
    });
    return frameTimesFrom(JSON.parse(stdout), range, frames);
  }

  if (isGone()) return failed('invalid-id');
  // Parent folders aren't created, because a project that is being deleted must not get its folder back.
  await mkdir(dir).catch((error) => error.code === 'EEXIST' || Promise.reject(error));
  let masks = await sweepMaskFolder(dir, fingerprint);
  const ready = Object.fromEntries(cuts.map(({ id }) => [id, false]));
  const used = new Set<string>();
  let source: Awaited<ReturnType<typeof probePersonMaskSource>> = null;
  let detail: string | undefined;

  for (const [index, cut] of cuts.entries()) {
    if (signal.aborted) break;
    const cover = coverFor(masks, fingerprint, cut.start, cut.end);
    if (cover) {
      ready[cut.id] = true;
      used.add(cover.stem);
      onProgress(index, 1);
      continue;
    }
    source ??= await probePersonMaskSource(services.probe, videoPath, signal).catch(() => null);
    if (signal.aborted) break;
    if (!source) return { ...failed('failed'), detail: 'probe' };
    const range = maskRange(cut, source.duration);
    if (range.end < cut.end) continue;

    const stem = maskFileStem(fingerprint, range);
    onProgress(index, 0);
    const made = await makePersonMaskOne({
      ffmpeg: resolveMediaBinary('ffmpeg'),
      videoPath,
      source,
      fingerprint,
      range,
      dir,
      stem,
      segmenter,
      startRefiner,
      signal,
      log,
      onRatio: (ratio) => (isGone() ? hand.abort() : onProgress(index, ratio)),
      frameTimes: (frames) => frameTimes(range, frames),
    });
    if (isGone()) return failed('invalid-id');
    if (made.ok) {
      log('refine', `${made.refineMs}ms/f ${made.meta.frames}f`);
      ready[cut.id] = true;
      used.add(stem);
      masks = await readPersonMaskMetas(dir);
      const surplus = sweepKeeping(masks, used);
      await Promise.all(surplus.map((old) => removePersonMaskStem(dir, old)));
      masks = masks.filter((mask) => !surplus.includes(mask.stem));
    } else if (made.reason === 'unsupported') {
      return failed(made.reason);
    } else if (made.reason === 'failed') {
      detail = made.detail;
      log('failed', detail);
    }
  }

  if (detail !== undefined && !signal.aborted && used.size === 0) return { ...failed('failed'), detail };
  const elapsedMs = Date.now() - turn.began;
  return { ok: true, ready, cancelled: signal.aborted, elapsedMs, ...(detail && { detail }) };
}
