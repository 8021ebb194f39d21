import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { Size } from '#shared/render/render-types.ts';

export interface SegmentedBatch {
  /** Frames with four bytes per pixel. Each has its own buffer, which the refiner takes over. */
  frames: Uint8Array[];
  masks: Uint8Array[];
}

export interface RefineAnswer {
  masks: Uint8Array[];
  ms: number;
}

export interface MaskRefiner {
  /** Processes one batch at a time. Null requests the last mask. */
  refine(batch: SegmentedBatch | null, signal: AbortSignal): Promise<RefineAnswer>;
  close(): unknown;
}

export function startMaskRefiner(workerPath: string, size: Size): MaskRefiner {
  const worker = new Worker(workerPath, { workerData: size });
  let failure: unknown;
  worker.on('error', (error) => {
    failure = error;
  });
  return {
    async refine(batch, signal) {
      if (failure) throw failure;
      const buffers = batch?.frames.map(({ buffer }) => buffer as ArrayBuffer);
      worker.postMessage(batch, buffers);
      const [answer] = await once(worker, 'message', { signal });
      return answer;
    },
    close: () => worker.terminate(),
  };
}
