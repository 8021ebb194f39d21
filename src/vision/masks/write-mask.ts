/**
 * Makes the mask of one range. Decoding, segmenting, refining and encoding run beside each other, and each waits when
 * the next is behind, so memory doesn't grow with the range.
 */

import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { rmSync } from 'node:fs';
import { rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { replaceFile } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { ownChild, signalChild } from '#kit/process/children.ts';
import { roundTo } from '#shared/numbers.ts';
import type { Size } from '#shared/render/render-types.ts';
import { decodeArgs, encodeArgs, type MaskRange, maskSize } from './mask-recipe.ts';
import type { MaskRefiner, SegmentedBatch } from './mask-refiner.ts';
import { type FrameTimes, MASK_VERSION, maskBytesMax, type PersonMaskMeta } from './person-mask.ts';
import { BATCH, type PersonSegmenter } from './person-segmenter.ts';

export interface PersonMaskSource extends Size {
  fps: number;
  /** As ffprobe gave it, such as "30000/1001". */
  fpsText: string;
}

export interface MaskOrder {
  ffmpeg: string;
  videoPath: string;
  source: PersonMaskSource;
  fingerprint: string;
  range: MaskRange;
  dir: string;
  stem: string;
  segmenter: Pick<PersonSegmenter, 'segment'>;
  startRefiner(size: Size): MaskRefiner;
  signal: AbortSignal;
  onRatio(ratio: number): void;
  log(code: string, detail: string): void;
  frameTimes(frames: number): Promise<FrameTimes | null>;
}

type MadeMask =
  | { ok: true; meta: PersonMaskMeta; refineMs: number }
  | { ok: false; reason: 'unsupported' | 'too-big' | 'aborted' }
  | { ok: false; reason: 'failed'; detail: string };

/** The unfinished stream of each writer, with what stops it. */
const activeWrites = new Map<string, () => void>();

/** For the end of the application, when nothing can be awaited. */
export function stopAllSync(): void {
  for (const [partPath, stop] of activeWrites) {
    stop();
    try {
      rmSync(partPath, { force: true });
    } catch {
      // The next make in that folder sweeps it.
    }
  }
  activeWrites.clear();
}

/** Never rejects; a program that didn't start ends with -1. */
function endOf(child: ChildProcessWithoutNullStreams): Promise<{ code: number; errors: string }> {
  let errors = '';
  child.stderr.setEncoding('utf8').on('data', (text) => {
    errors = (errors + text).slice(-600);
  });
  return new Promise((resolve) => {
    child.on('error', (error) => resolve({ code: -1, errors: error.message }));
    child.on('close', (code) => resolve({ code: code ?? -1, errors: errors.trim() }));
  });
}

/** A frame that the output ends in is dropped. */
async function* batchesOf(output: Readable, frameBytes: number): AsyncGenerator<Uint8Array[]> {
  let batch: Uint8Array[] = [];
  let frame = new Uint8Array(frameBytes);
  let filled = 0;
  for await (const chunk of output as AsyncIterable<Buffer>) {
    for (let at = 0; at < chunk.length; ) {
      const copied = chunk.copy(frame, filled, at);
      at += copied;
      filled += copied;
      if (filled < frameBytes) continue;
      batch.push(frame);
      [frame, filled] = [new Uint8Array(frameBytes), 0];
      if (batch.length < BATCH) continue;
      yield batch;
      batch = [];
    }
  }
  if (batch.length > 0) yield batch;
}

/** Works one item ahead of whoever takes them. */
const ahead = <Item>(items: AsyncIterable<Item>): AsyncIterable<Item> =>
  Readable.from(items, { highWaterMark: 1 });

/** Never throws, and leaves no file unless the mask is whole. */
export async function makePersonMaskOne(order: MaskOrder): Promise<MadeMask> {
  const { ffmpeg, videoPath, source, range, signal, log } = order;
  const size = maskSize(source);
  const seconds = range.end - range.start;
  const base = join(order.dir, order.stem);
  const partPath = `${base}.pngs.part`;
  let frames = 0;
  let refineMs = 0;
  let refusal: 'unsupported' | 'too-big' | undefined;

  const start = (args: string[]) => ownChild(spawn(ffmpeg, args, { windowsHide: true }));
  const decoder = start(decodeArgs(videoPath, range, size));
  const encoder = start(encodeArgs(size, source.fpsText, partPath));
  const ends = Promise.all([endOf(decoder), endOf(encoder)]);
  const refiner = order.startRefiner(size);
  const hand = new AbortController();
  const stop = () => {
    hand.abort();
    // A child's end is never told while its output waits to be read.
    decoder.stdout.destroy();
    signalChild(decoder, 'SIGKILL');
    signalChild(encoder, 'SIGKILL');
  };
  activeWrites.set(partPath, stop);
  signal.addEventListener('abort', stop);

  const refuse = (reason: typeof refusal) => {
    refusal = reason;
    return new Error(reason);
  };
  const checkSize = (bytes: number) => {
    if (bytes > maskBytesMax(seconds, source.fps)) throw refuse('too-big');
  };

  async function* segmented(): AsyncGenerator<SegmentedBatch> {
    for await (const batch of ahead(batchesOf(decoder.stdout, size.width * size.height * 4))) {
      const masks = await order.segmenter.segment(batch, size.width, size.height, hand.signal);
      if (!masks) throw refuse('unsupported');
      yield { frames: batch, masks };
    }
  }

  async function refine(batch: SegmentedBatch | null): Promise<Uint8Array> {
    const { masks, ms } = await refiner.refine(batch, hand.signal);
    refineMs += ms;
    frames += masks.length;
    order.onRatio(Math.min(1, frames / Math.max(1, Math.round(seconds * source.fps))));
    checkSize(await fileSize(partPath));
    return Buffer.concat(masks);
  }

  async function* refined(): AsyncGenerator<Uint8Array> {
    for await (const batch of ahead(segmented())) yield await refine(batch);
    yield await refine(null);
  }

  try {
    signal.throwIfAborted();
    await pipeline(ahead(refined()), encoder.stdin, { signal: hand.signal });
    const [decoded, encoded] = await ends;
    // The encoder ends with 0 when only its last bytes found no room, but it says so.
    if (decoded.code !== 0 || encoded.code !== 0 || encoded.errors || frames === 0) {
      throw new Error(
        `ffmpeg ${decoded.code}/${encoded.code} frames ${frames}: ${decoded.errors.slice(-160)}`,
      );
    }
    const { size: bytes } = await stat(partPath);
    checkSize(bytes);
    const times = await order.frameTimes(frames).catch(() => null);
    signal.throwIfAborted();
    // The decoder ends with 0 at the break of a cut-off file. Any one of these signs alone, a sound source can show.
    if (!times && decoded.errors && frames < 0.8 * seconds * source.fps) throw new Error('cut-off');
    if (!times) log('no-frame-times', `${frames}f`);

    const { fingerprint } = order;
    const meta = {
      version: MASK_VERSION,
      fingerprint,
      ...range,
      fps: source.fps,
      frames,
      ...size,
      bytes,
      ...times,
    };
    await rename(partPath, `${base}.pngs`);
    await replaceFile(`${base}.json`, `${JSON.stringify(meta)}\n`, { temporaryPath: `${base}.json.tmp` });
    return { ok: true, meta, refineMs: roundTo(refineMs / frames, 2) };
  } catch (error) {
    stop();
    const [, encoded] = await ends;
    await Promise.allSettled([partPath, `${base}.pngs`].map((path) => rm(path)));
    if (refusal === 'too-big') log(refusal, `${frames}f ${Math.round(seconds * 1000)}ms`);
    if (refusal) return { ok: false, reason: refusal };
    if (signal.aborted) return { ok: false, reason: 'aborted' };
    // A pipe that broke says nothing of the cause, such as a full disk.
    const detail = encoded.errors.slice(-200) || (error as Error).message.slice(0, 200);
    return { ok: false, reason: 'failed', detail };
  } finally {
    activeWrites.delete(partPath);
    signal.removeEventListener('abort', stop);
    await refiner.close();
  }
}
