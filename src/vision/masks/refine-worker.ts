// Improves the masks of one range in a separate thread, because a frame would block the core for too long.
import { parentPort, workerData } from 'node:worker_threads';
import type { RefineAnswer, SegmentedBatch } from './mask-refiner.ts';
import { refinePipeline } from './refine-mask.ts';

const pipeline = refinePipeline(workerData.width, workerData.height);

parentPort?.on('message', (batch: SegmentedBatch | null) => {
  const began = performance.now();
  const given = batch
    ? batch.frames.map((rgba, at) => pipeline.push(rgba, batch.masks[at]!))
    : [pipeline.finish()];
  const masks = given.filter((mask) => mask !== null);
  parentPort?.postMessage(
    { masks, ms: performance.now() - began } satisfies RefineAnswer,
    masks.map(({ buffer }) => buffer as ArrayBuffer),
  );
});
