// A process for one cutout: the model holds about 3 GB, which go back to the system when it ends.
import { availableParallelism } from 'node:os';
import { loadModel } from '#kit/models/serve-model.ts';
import { serveOnce } from '#kit/process/ask-worker-once.ts';
import { type CutoutJob, cutoutImage } from './cutout-image.ts';

/** The user waits for it, so it takes more of the machine than the models that work in the background. */
const THREADS = Math.max(2, availableParallelism() >> 1);

serveOnce(async (job: CutoutJob) => {
  const [width, height] = [Math.round(job.width), Math.round(job.height)];
  if (!(width > 0 && height > 0)) throw new Error(`그림 크기가 이상해요: ${job.width}×${job.height}`);
  return cutoutImage(await loadModel(job.modelPath, THREADS), { ...job, width, height });
});
