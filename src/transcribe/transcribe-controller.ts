import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import type { Variables } from '#shared/variables.ts';
import { createChunkNews } from './controller/chunk-news.ts';
import { type ControllerContext, createWorkFolders, pickThreads } from './controller/context.ts';
import { createDictPass, DICT_HOLD, type DictHold } from './controller/dict-pass.ts';
import { createEarlyRuns, EARLY_TTL_MS } from './controller/early-runs.ts';
import type { ChunkReport } from './controller/hear-in-chunks.ts';
import { createLocalJob } from './controller/local-job.ts';
import { createTranscribeLock, type LockKind } from './controller/lock.ts';
import { RESTART_HOLD, type RestartHold } from './controller/long-hearing.ts';
import { createModelControl } from './controller/model-control.ts';
import { createRetime } from './controller/retime.ts';
import { createRetimeAhead } from './controller/retime-ahead.ts';
import { createRoute } from './controller/route.ts';
import { createServerJob } from './controller/server-job.ts';
import { createStart } from './controller/start.ts';
import { normalizeLanguage } from './controller/start-rules.ts';
import type { ServerTranscriber, TranscribeJob, TranscribeState } from './types.ts';
import { pickModelForDevice, type WhisperModel } from './whisper/whisper-models.ts';
import { resolveWhisperBinary, type WhisperPlaces } from './whisper/whisper-runner.ts';
import { RETIME_CHUNK_SECONDS, RETIME_CHUNKS_ON } from './words/retime-chunks.ts';
import { createWordJobs } from './words/word-jobs.ts';

export { fastTranscribeOn } from './controller/start-rules.ts';

const STATE_CHANNEL = 'qx:shorts:transcribe:state';

export interface TranscribeControllerOptions extends WhisperPlaces {
  userDataDir: string;
  totalMemoryBytes: number;
  arch: string;
  ffmpegPath: string;
  /** Creates an empty folder for one run. The run removes it. */
  tempDirFactory: () => Promise<string>;
  /** Receives the whole state after every change. */
  emit: (channel: typeof STATE_CHANNEL, state: TranscribeState) => void;
  /** Used for downloading the model. */
  fetchImpl?: typeof fetch;
  /** Default for requests without a known language. */
  language?: string;
  cpuCount?: number;
  env?: Variables;
  models?: { pickModelForDevice: (device: Parameters<typeof pickModelForDevice>[0]) => WhisperModel };
  /** Client of our server. Without it, all speech is transcribed on this machine. */
  cloud?: ServerTranscriber;
  /** Worker module that processes the words of long sources. Without it, this process does the work. */
  wordWorkerPath?: string;
  /** Whether a film is being rendered or is queued. Background work then waits. */
  renderActive?: () => boolean;
  restartHold?: RestartHold;
  dictHold?: DictHold;
  earlyTtlMs?: number;
  /** Folder that keeps the chunks of a long second transcription, by the source's fingerprint. */
  retimeCacheDir?: string;
  retimeCacheKey?: (videoPath: string) => Promise<string>;
  retimeChunkSeconds?: number;
  onRetimeChunk?: (report: ChunkReport) => void;
}

interface CancelOptions {
  only?: unknown;
  videoPath?: unknown;
}

export type TranscribeController = ReturnType<typeof createTranscribeController>;

/** The only way to transcribe speech in the core. It holds the lock, the model on the disk and the running job. */
export function createTranscribeController(options: TranscribeControllerOptions) {
  const {
    userDataDir,
    totalMemoryBytes,
    ffmpegPath,
    tempDirFactory,
    emit,
    fetchImpl,
    cpuCount = availableParallelism(),
    env = {},
    models = { pickModelForDevice },
    cloud,
    renderActive,
    restartHold = RESTART_HOLD,
    dictHold = DICT_HOLD,
    earlyTtlMs = EARLY_TTL_MS,
    retimeCacheDir,
    retimeCacheKey,
    retimeChunkSeconds = RETIME_CHUNKS_ON ? RETIME_CHUNK_SECONDS : Number.POSITIVE_INFINITY,
    onRetimeChunk,
  } = options;
  const lock = createTranscribeLock();
  const news = createChunkNews();
  let job: TranscribeJob | null = null;

  const snapshot = (): TranscribeState => ({
    model: model.snapshot(),
    job: job && { ...job, videoPath: early.shownPathOf(job.videoPath) },
  });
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
      // The sentences of a finished chunk are sent once, so they are removed from later updates.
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
    wordJob: createWordJobs(options.wordWorkerPath),
  };

  const runLocalJob = createLocalJob(context);
  const route = createRoute(
    context,
    runLocalJob,
    cloud && { client: cloud, run: createServerJob(context, cloud, news, runLocalJob) },
  );
  const early = createEarlyRuns(context, route, (request) => startDecided(request), earlyTtlMs);
  const { start, startDecided } = createStart(context, route, early.way);
  const { retime, runningPass } = createRetime(context, {
    renderActive,
    restartHold,
    chunkSeconds: retimeChunkSeconds,
    onChunk: onRetimeChunk,
    records:
      retimeCacheDir && retimeCacheKey ? { dir: retimeCacheDir, fingerprintOf: retimeCacheKey } : undefined,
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

    /** Stops the current work, or only work of one kind or on one source. Returns whether anything was stopped. */
    cancel({ only, videoPath }: CancelOptions = {}): boolean {
      const holder = lock.holder();
      if (!holder) return false;
      const kinds: readonly unknown[] = ['retime', 'transcribe'] satisfies LockKind[];
      if (kinds.includes(only) && only !== holder.kind) return false;
      if (typeof videoPath === 'string' && videoPath !== holder.path) return false;
      holder.stop();
      return true;
    },

    retime,
    retimeAhead: createRetimeAhead(context, runningPass),
    dictPass: createDictPass(context, { renderActive, dictHold }),
    startEarly: early.startEarly,
    adoptEarly: early.adoptEarly,
    dropEarly: early.dropEarly,
    hasEarly: early.hasEarly,

    /** Stops everything without waiting, when the application quits. */
    shutdown(): boolean {
      const holder = lock.holder();
      holder?.stop();
      early.dropEarly();
      return model.cancelDownload() || holder !== null;
    },
  };
}
