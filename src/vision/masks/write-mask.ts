/**
 * Makes the mask of one range. Decoding, segmenting, improving and encoding run in parallel. Each step waits when the
 * next one is behind, so the memory doesn't grow with the range.
 */

import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { replaceFile } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { rename, rm, rmSync } from '#kit/patient-files.ts';
import { ownChild, signalChild } from '#kit/process/children.ts';
import { spawnProgram } from '#kit/process/spawn-program.ts';
import { roundTo } from '#shared/numbers.ts';
import type { Size } from '#shared/render/render-types.ts';
import { decodeArgs, encodeArgs, type MaskRange, maskSize } from './mask-recipe.ts';
import type { MaskRefiner, SegmentedBatch } from './mask-refiner.ts';
import { type FrameTimes, MASK_VERSION, maskBytesMax, type PersonMaskMeta } from './person-mask.ts';
import { BATCH, type PersonSegmenter } from './person-segmenter.ts';

export interface PersonMaskSource extends Size {
  fps: number;
  /** Frame rate as ffprobe returned it, such as "30000/1001". */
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

/** The incomplete file of each running write, with the function that stops it. */
const activeWrites = new Map<string, () => void>();

/** Used when the application quits and nothing can be awaited. */
export function stopAllSync(): void {
  for (const [partPath, stop] of activeWrites) {
    stop();
    try {
      rmSync(partPath, { force: true });
    } catch {
      // If removing fails, the next run in that folder removes the file.
    }
  }
  activeWrites.clear();
}

/** Never rejects. The code is -1 for a program that didn't start. */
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

/** An incomplete frame at the end of the output is dropped. */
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

/** Prepares the next item while the current one is being used. */
const ahead = <Item>(items: AsyncIterable<Item>): AsyncIterable<Item> =>
  Readable.from(items, { highWaterMark: 1 });

/** Never throws. Leaves a file only when the mask is complete. */
export async function makePersonMaskOne(order: MaskOrder): Promise<MadeMask> {
  const { ffmpeg, videoPath, source, range, signal, log } = order;
  const size = maskSize(source);
  const seconds = range.end - range.start;
  const base = join(order.dir, order.stem);
  const partPath = `${base}.pngs.part`;
  let frames = 0;
  let refineMs = 0;
  let refusal: 'unsupported' | 'too-big' | undefined;

  const start = (args: string[]) => ownChild(spawnProgram(ffmpeg, args, {}));
  const decoder = start(decodeArgs(videoPath, range, size));
  const encoder = start(encodeArgs(size, source.fpsText, partPath));
  const ends = Promise.all([endOf(decoder), endOf(encoder)]);
  const refiner = order.startRefiner(size);
  const hand = new AbortController();
  const stop = () => {
    hand.abort();
    // The output is destroyed, because a program's end isn't reported while output is unread.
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
    // The encoder exits with 0 even when its last bytes found no space, so its error output is checked too.
    if (decoded.code !== 0 || encoded.code !== 0 || encoded.errors || frames === 0) {
      throw new Error(
        `ffmpeg ${decoded.code}/${encoded.code} frames ${frames}: ${decoded.errors.slice(-160)}`,
      );
    }
    const { size: bytes } = await stat(partPath);
    checkSize(bytes);
    const times = await order.frameTimes(frames).catch(() => null);
    signal.throwIfAborted();
    // For a truncated file, the decoder exits with 0 as well. So three signs are combined, since each of them alone
    // also occurs for intact sources.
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
    // A broken pipe doesn't name the cause, such as a full disk, so the encoder's own message is preferred.
    const detail = encoded.errors.slice(-200) || (error as Error).message.slice(0, 200);
    return { ok: false, reason: 'failed', detail };
  } finally {
    activeWrites.delete(partPath);
    signal.removeEventListener('abort', stop);
    await refiner.close();
  }
}
