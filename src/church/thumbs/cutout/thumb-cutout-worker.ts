// Runs as a process for a single cutout. The model needs about 3 GB, which are freed when the process ends.
import { availableParallelism } from 'node:os';
import { loadModel } from '#kit/models/serve-model.ts';
import { serveOnce } from '#kit/process/ask-worker-once.ts';
import { type CutoutJob, cutoutImage } from './cutout-image.ts';

/** This worker uses more processor cores than background models, because the user is waiting. */
const THREADS = Math.max(2, availableParallelism() >> 1);

serveOnce(async (job: CutoutJob) => {
  const [width, height] = [Math.round(job.width), Math.round(job.height)];
  if (!(width > 0 && height > 0)) throw new Error(`그림 크기가 이상해요: ${job.width}×${job.height}`);
  return cutoutImage(await loadModel(job.modelPath, THREADS), { ...job, width, height });
});
