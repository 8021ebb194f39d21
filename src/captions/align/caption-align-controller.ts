// The core's only access to precise word alignment: the model, its state for the page, and the runs. It never changes a
// project.
import { join } from 'node:path';
import type { HeavyLock } from '#kit/heavy-lock.ts';
import { type DownloadOptions, isMemorySufficient } from '#kit/models/model-store.ts';
import { createModelWorker } from '#kit/models/model-worker.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { failed } from '#shared/answer.ts';
import { createAlignCache } from './align-cache.ts';
import { type AlignRequest, createAlignRuns } from './align-runs.ts';
import { type AlignManifests, createAlignModel } from './caption-align-model.ts';
import type { AlignCalls } from './caption-align-worker.ts';
import type { AlignAnswer, AlignDownloadAnswer, AlignState } from './requests.ts';

const PROGRESS_PUSH_MS = 250;

export interface CaptionAlignOptions
  extends AlignManifests,
    Pick<DownloadOptions, 'fetchImpl' | 'measureFreeBytes'> {
  userDataDir: string;
  ffmpegPath: string;
  workerPath: string;
  totalMemoryBytes: number;
  /** Whether models can run on this kind of computer. */
  hasRuntime: boolean;
  lock: HeavyLock;
  emit(state: AlignState): void;
}

export type CaptionAlignController = ReturnType<typeof createCaptionAlignController>;

export function createCaptionAlignController(options: CaptionAlignOptions) {
  const { userDataDir, ffmpegPath, manifest, fetchImpl, measureFreeBytes } = options;
  const model = createAlignModel(join(userDataDir, 'models', 'caption-align'), options);
  const hasMemory = isMemorySufficient(manifest, options.totalMemoryBytes);
  const lacks = options.hasRuntime ? (hasMemory ? undefined : 'memory') : 'runtime';
  let status: Pick<AlignState, 'download' | 'aligning' | 'alignProgress' | 'lastError'> = {
    download: null,
    aligning: false,
    alignProgress: null,
    lastError: null,
  };
  let download: { stopper: AbortController; answer: Promise<AlignDownloadAnswer> } | null = null;

  async function getStateAsync(): Promise<AlignState> {
    const { version, displaySize, sizeBytes } = manifest;
    // The status is read before the disk. Otherwise the page could see a finished download together with a missing
    // model.
    const told = status;
    return {
      deviceSupported: !lacks,
      lacks,
      manifest: { version, displaySize, sizeBytes },
      model: await model.state(),
      ...told,
    };
  }

  /** Every update reads the disk, so updates run in turn and none arrives after a newer one. */
  const inTurn = createSerialQueue();
  function tell(change: Partial<typeof status> = {}): Promise<void> {
    status = { ...status, ...change };
    return inTurn(async () => options.emit(await getStateAsync())).catch(() => {});
  }

  const runs = createAlignRuns({
    cache: createAlignCache(join(userDataDir, 'caption-align-cache'), manifest),
    lock: options.lock,
    isModelReady: async () => (await model.state()).status === 'ready',
    async runWorker({ mediaPath, ranges, words }, signal) {
      const vocab = await model.readVocabulary();
      const worker = createModelWorker<AlignCalls>(options.workerPath);
      const job = { ffmpegPath, mediaPath, ranges, words, modelPath: model.path, vocab };
      return worker.call('run', job, signal).finally(worker.dispose);
    },
    tell,
  });

  async function fetchModel(signal: AbortSignal): Promise<AlignDownloadAnswer> {
    void tell({ download: { receivedBytes: 0, totalBytes: manifest.sizeBytes }, lastError: null });
    let toldAt = 0;
    const onProgress: DownloadOptions['onProgress'] = (progress) => {
      status = { ...status, download: progress };
      if (Date.now() - toldAt <= PROGRESS_PUSH_MS && progress.receivedBytes !== progress.totalBytes) return;
      toldAt = Date.now();
      void tell();
    };
    const answer = await model
      .download({ signal, onProgress, fetchImpl, measureFreeBytes })
      .catch((error: Error) => ({
        ...failed(signal.aborted ? 'cancelled' : 'exception'),
        detail: error.message,
      }));
    download = null;
    await tell({
      download: null,
      lastError: answer.ok || answer.reason === 'cancelled' ? null : answer.reason,
    });
    return answer;
  }

  function cancelDownload(): boolean {
    download?.stopper.abort();
    return download !== null;
  }

  return {
    getStateAsync,
    cancelDownload,
    cancelAlign: runs.cancelAlign,

    /** Starts the download. While one is running, further calls get its result. */
    async startDownload(): Promise<AlignDownloadAnswer> {
      if (lacks) return failed('device-unsupported');
      const stopper = new AbortController();
      download ??= { stopper, answer: fetchModel(stopper.signal) };
      return download.answer;
    },

    async deleteModel(): Promise<boolean> {
      cancelDownload();
      // A cancelled download may still write its file, so it has to end before the model is deleted.
      await download?.answer;
      await model.remove();
      await tell({ lastError: null });
      return true;
    },

    align: async (request: AlignRequest): Promise<AlignAnswer> =>
      lacks ? failed('device-unsupported') : runs.align(request),
  };
}
