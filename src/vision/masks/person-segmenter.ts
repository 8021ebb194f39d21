/**
 * Computes raw person masks for frames in a hidden window. The window receives its runtime, its model and the frames as
 * data, and can't load anything from outside.
 */

import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Requests, Shell, Win } from '#platform/types.ts';
import type { Size } from '#shared/render/render-types.ts';
import {
  type AssetName,
  CHANNELS,
  PERSON_SEGMENT_ASSET_FILES,
  pageSource,
  SEGMENTER_BRIDGE,
} from './segmenter-page.ts';

/** Number of frames that are sent to the window at once. */
export const BATCH = 8;
const SEGMENT_TIMEOUT_MS = 20_000;

export interface PersonSegmenter {
  /**
   * Returns one byte per pixel for each frame, with 255 where a person is, or null when this machine can't compute
   * masks. Calls must not overlap.
   */
  segment(
    frames: Uint8Array[],
    width: number,
    height: number,
    signal?: AbortSignal,
  ): Promise<Uint8Array[] | null>;
  dispose(): void;
}

interface SegmenterServices {
  createWindow: Shell['createWindow'];
  pageFile: string;
  requests: Requests;
  assetDir: string;
  timeoutMs?: number;
}

interface SegmentJob extends Size {
  frames: Uint8Array[];
  masks?: Uint8Array[];
}

const allowSegmentUrl = (url: string) => /^(blob|file|devtools):/.test(url);
const stopError = (code: 'timeout' | 'aborted' | 'window-gone') => Object.assign(new Error(code), { code });

/** Only one segmenter may exist at a time, because its channels have fixed names. */
export function createPersonSegmenter(services: SegmenterServices): PersonSegmenter {
  const { requests, timeoutMs = SEGMENT_TIMEOUT_MS } = services;
  const jobs = new Map<unknown, SegmentJob>();
  const registered = new Set<string>();
  let win: Win | null = null;
  /** False when the window is open but its runtime failed to start. */
  let ready = false;
  /** Ends the wait for the window. */
  let interrupt: (error: Error) => void = () => {};

  const jobOf = (id: unknown) => {
    const job = jobs.get(id);
    if (!job) throw new Error('person-seg: unknown job');
    return job;
  };
  const handlers: Record<string, (...args: unknown[]) => unknown> = {
    [CHANNELS.asset](name) {
      if (typeof name !== 'string' || !Object.hasOwn(PERSON_SEGMENT_ASSET_FILES, name))
        throw new Error('person-seg: unknown asset');
      return readFile(join(services.assetDir, PERSON_SEGMENT_ASSET_FILES[name as AssetName]));
    },
    [CHANNELS.take]: jobOf,
    [CHANNELS.give](id, masks) {
      const job = jobOf(id);
      const fits = (mask: unknown) => mask instanceof Uint8Array && mask.length === job.width * job.height;
      if (!Array.isArray(masks) || masks.length !== job.frames.length || !masks.every(fits))
        throw new Error('person-seg: bad masks');
      job.masks = masks;
      return true;
    },
  };

  function registerChannels(): void {
    for (const [channel, handler] of Object.entries(handlers)) {
      if (registered.has(channel)) continue;
      requests.handle(channel, ({ sender }, ...args) => {
        if (!win || sender !== win.page) throw new Error('person-seg: not from the segment window');
        return handler(...args);
      });
      registered.add(channel);
    }
  }

  function closeWindow(): void {
    const open = win;
    win = null;
    open?.destroy();
  }

  /** When the wait for a window is interrupted, the window is closed, because its state is unknown. */
  function guard<Result>(work: Promise<Result>, signal?: AbortSignal, limitMs = timeoutMs): Promise<Result> {
    const onAbort = () => interrupt(stopError('aborted'));
    const timer = setTimeout(() => interrupt(stopError('timeout')), limitMs);
    signal?.addEventListener('abort', onAbort);
    return new Promise<Result>((resolve, reject) => {
      interrupt = (error) => {
        reject(error);
        closeWindow();
      };
      work.then(resolve, reject);
    }).finally(() => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', onAbort);
    });
  }

  async function openWindow(signal?: AbortSignal): Promise<void> {
    registerChannels();
    const own = services.createWindow({
      width: 64,
      height: 64,
      title: '',
      show: false,
      bridge: SEGMENTER_BRIDGE,
      session: { allow: allowSegmentUrl },
    });
    win = own;
    const onGone = () => win === own && interrupt(stopError('window-gone'));
    own.on('closed', onGone);
    own.page.on('gone', onGone);
    try {
      const started = own.page.loadFile(services.pageFile).then(() => own.page.run(pageSource()));
      // Allows more time, because this may include starting a browser and compiling the runtime.
      ready = (await guard(started, signal, 3 * timeoutMs)) === true;
    } catch (error) {
      closeWindow();
      throw error;
    }
  }

  async function runBatch(job: SegmentJob, signal?: AbortSignal): Promise<Uint8Array[] | null> {
    if (signal?.aborted) throw stopError('aborted');
    if (!win) await openWindow(signal);
    if (!ready) return null;
    const id = randomUUID();
    jobs.set(id, job);
    try {
      if ((await guard(win!.page.run(`__personSeg("${id}")`), signal)) === -1) return null;
      if (!job.masks) throw new Error('person-seg: no masks');
      return job.masks;
    } finally {
      jobs.delete(id);
    }
  }

  return {
    async segment(frames, width, height, signal) {
      const masks: Uint8Array[] = [];
      for (let from = 0; from < frames.length; from += BATCH) {
        const run = () => runBatch({ width, height, frames: frames.slice(from, from + BATCH) }, signal);
        const made = await run().catch((error) =>
          error?.code === 'timeout' ? run() : Promise.reject(error),
        );
        if (!made) return null;
        masks.push(...made);
      }
      return masks;
    },

    dispose() {
      interrupt(stopError('aborted'));
      for (const channel of registered) requests.remove(channel);
      registered.clear();
    },
  };
}
