import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { createChunkNews } from './controller/chunk-news.ts';
import { type ControllerContext, createWorkFolders, pickThreads } from './controller/context.ts';
import { createLocalJob } from './controller/local-job.ts';
import { createTranscribeLock, type LockKind } from './controller/lock.ts';
import { createModelControl } from './controller/model-control.ts';
import { createServerJob } from './controller/server-job.ts';
import { createStart } from './controller/start.ts';
import { normalizeLanguage } from './controller/start-rules.ts';
import type { ServerTranscriber, TranscribeJob, TranscribeState } from './types.ts';
import { pickModelForDevice, type WhisperModel } from './whisper-models.ts';
import { resolveWhisperBinary, type WhisperPlaces } from './whisper-runner.ts';

export { fastTranscribeOn } from './controller/start-rules.ts';

export const STATE_CHANNEL = 'qx:shorts:transcribe:state';

export interface TranscribeControllerOptions extends WhisperPlaces {
  userDataDir: string;
  totalMemoryBytes: number;
  arch: string;
  ffmpegPath: string;
  /** Makes a new, empty folder for one run, which removes it. */
  tempDirFactory: () => Promise<string>;
  /** Gets the whole state at every change. */
  emit: (channel: typeof STATE_CHANNEL, state: TranscribeState) => void;
  /** For the model download. */
  fetchImpl?: typeof fetch;
  /** For requests that name none, or one that nobody knows. */
  language?: string;
  cpuCount?: number;
  env?: Readonly<Record<string, string | undefined>>;
  models?: { pickModelForDevice: (device: Parameters<typeof pickModelForDevice>[0]) => WhisperModel };
  /** The own server's client. Without it all speech is heard on this machine. */
  cloud?: ServerTranscriber;
}

export interface CancelOptions {
  only?: unknown;
  videoPath?: unknown;
}

export type TranscribeController = ReturnType<typeof createTranscribeController>;

/** The one place through which the core hears speech: a lock, the model on the disk, and the running job. */
export function createTranscribeController(options: TranscribeControllerOptions) {
  const {
    userDataDir,
    totalMemoryBytes,
    ffmpegPath,
    tempDirFactory,
    emit,
    fetchImpl,
    cpuCount = availableParallelism(),
    env = process.env,
    models = { pickModelForDevice },
    cloud,
  } = options;
  const lock = createTranscribeLock();
  const news = createChunkNews();
  let job: TranscribeJob | null = null;

  const snapshot = (): TranscribeState => ({ model: model.snapshot(), job });
  const push = () => emit(STATE_CHANNEL, snapshot());

  const model = createModelControl({
    manifest: models.pickModelForDevice(options),
    dir: env.QX_WHISPER_MODEL_DIR || join(userDataDir, 'models', 'whisper'),
    totalMemoryBytes,
    fetchImpl,
    onChange: push,
  });

  const context: ControllerContext = {
    lock,
    model,
    ffmpegPath,
    defaultLanguage: normalizeLanguage(options.language) ?? 'ko',
    setJob(next) {
      job = next;
      push();
      // The sentences of a finished chunk travel once; a push for another reason must not repeat them.
      if (job?.chunks?.fresh) job = { ...job, chunks: { ...job.chunks, fresh: undefined } };
    },
    whisperCommand: (language, signal) => ({
      binPath: resolveWhisperBinary(options),
      modelPath: model.path,
      language,
      threads: pickThreads(cpuCount),
      signal,
    }),
    inWorkFolder: createWorkFolders(tempDirFactory),
  };

  const runLocalJob = createLocalJob(context, {});
  const { start } = createStart(context, runLocalJob, {
    server: cloud && { client: cloud, run: createServerJob(context, cloud, news, runLocalJob) },
  });

  return {
    start,

    async getState(): Promise<TranscribeState> {
      await model.refresh();
      const state = snapshot();
      if (state.job?.chunks) {
        state.job = { ...state.job, chunks: { ...state.job.chunks, texts: news.texts() } };
      }
      return { ...state, cloud: (await cloud?.capabilities()) ?? null };
    },

    downloadModel: model.download,
    cancelDownload: model.cancelDownload,
    deleteModel: model.remove,

    /** Stops whoever holds the lock, or only work of one kind or on one source. Answers whether it did. */
    cancel({ only, videoPath }: CancelOptions = {}): boolean {
      const holder = lock.holder();
      if (!holder) return false;
      const kinds: readonly unknown[] = ['retime', 'transcribe'] satisfies LockKind[];
      if (kinds.includes(only) && only !== holder.kind) return false;
      if (typeof videoPath === 'string' && videoPath !== holder.path) return false;
      holder.stop();
      return true;
    },

    /** For the end of the application: stops everything and waits for nothing. */
    shutdown(): boolean {
      const holder = lock.holder();
      holder?.stop();
      return model.cancelDownload() || holder !== null;
    },
  };
}
