import { readFile } from 'node:fs/promises';
import { TimeLimitError, withTimeLimit } from '#kit/time-limit.ts';
import { subjectOf } from '#server/account/server-token.ts';
import type { OwnServer } from '#server/own-server.ts';
import { asRecord } from '#shared/record.ts';
import { reasonError } from './cancelled-error.ts';
import { type AnswerCache, createAnswerCache } from './server/answer-cache.ts';
import { createCapabilities } from './server/capabilities.ts';
import { chunkRanges, scribeRedoArgs, writeChunks } from './server/chunk-audio.ts';
import { CHUNK_SEC, chunkPeaks, chunkPlan, MIN_TAIL_SEC } from './server/chunk-plan.ts';
import { createChunkHearing, type HeardChunk, RETRY_WAITS_MS, UPLOAD_LIMIT } from './server/hear-chunk.ts';
import { levelsTimeoutMs, readLevels } from './server/level-curve.ts';
import { SILENT_CHUNK_SEC } from './server/opus-chunk.ts';
import type { LevelCurve } from './server/quiet-cut.ts';
import { transcriptFromChunks } from './server/server-transcript.ts';
import { promptWithTitle } from './server/title-keyterms.ts';
import { shiftTranscript } from './transcribe-section.ts';
import type { ChunkEvent, ServerRequest, ServerTranscriber } from './types.ts';
import { runProcess } from './whisper/whisper-runner.ts';

const MAX_AUDIO_SEC = 3 * 60 * 60;
/** Largest Base64 length of a chunk that the server accepts for "scribe". */
const AUDIO_BASE64_MAX = 400_000;

export interface GeminiTranscriberOptions {
  ownServer: OwnServer;
  ffmpegPath: string;
  probe: (path: string) => Promise<{ durationSeconds: number | null }>;
  /** Returns how many seconds the sound starts after the source. */
  soundStart: (path: string) => Promise<number>;
  /** Folder with the answers to chunks of earlier runs. */
  cacheDir: string;
  /** Adds terms that the server should listen for. */
  extendPrompt?: (prompt: string) => string;
  audioBase64Max?: number;
  retryWaitsMs?: readonly number[];
}

/** Transcribes Korean speech on our server, in chunks of about a minute and several at once. */
export function createGeminiTranscriber({
  ownServer,
  ffmpegPath,
  probe,
  soundStart,
  cacheDir,
  extendPrompt = (prompt) => prompt,
  audioBase64Max = AUDIO_BASE64_MAX,
  retryWaitsMs = RETRY_WAITS_MS,
}: GeminiTranscriberOptions): ServerTranscriber & Pick<AnswerCache, 'hasUnwritten'> {
  const { capabilities, isCutOff } = createCapabilities(ownServer);
  const cache = createAnswerCache(cacheDir);

  /** Throws when the server doesn't accept the request. */
  const admit = async ({ videoPath, language }: ServerRequest) => {
    const server = language === 'ko' ? await capabilities() : null;
    if (!server) throw reasonError('unavailable');
    const token = await ownServer.accessToken();
    if (!token) throw reasonError('signed-out');
    const audioSeconds = (await probe(videoPath)).durationSeconds ?? 0;
    if (!(audioSeconds > 0 && audioSeconds <= MAX_AUDIO_SEC)) throw reasonError('invalid-duration');
    // Stored answers are tied to the account, so that nobody receives another user's.
    return { server, account: subjectOf(token) ?? token, audioSeconds };
  };

  return {
    capabilities,
    isCutOff,
    hasUnwritten: cache.hasUnwritten,

    async transcribe(request) {
      const { videoPath, prompt, title, language, tempDir, signal, onChunk, onProgress } = request;
      const { server, account, audioSeconds } = await admit(request);
      await cache.prune();
      const { curve, ...curveFacts } = await curveOf(ffmpegPath, audioSeconds, request);
      const ranges = chunkRanges(chunkPlan(audioSeconds, curve), tempDir);
      const tell = (event: ChunkEvent) => {
        try {
          onChunk(event);
        } catch {
          // These events are only for display, so an error in the listener is ignored.
        }
      };
      tell({
        kind: 'plan',
        spans: ranges.map(({ start, duration }) => [start, duration]),
        peaks: curve && chunkPeaks(curve, ranges),
      });
      signal.throwIfAborted();

      const failure = new AbortController();
      const stop = AbortSignal.any([signal, failure.signal]);
      const fail = (error: unknown): never => {
        // Only the first failure is reported.
        failure.abort(error);
        throw error;
      };
      const { engine, model } = server;
      const written = writeChunks({ ffmpegPath, videoPath, engine, ranges, signal: stop });
      const hearChunk = createChunkHearing({
        ...request,
        prompt: extendPrompt(engine === 'scribe' ? promptWithTitle(prompt, title) : prompt),
        ownServer,
        server,
        account,
        cache,
        retryWaitsMs,
        stop,
        fail,
      });

      const hear = async (index: number): Promise<HeardChunk> => {
        const range = ranges[index]!;
        const { measure, fillGaps } = await written.ready[index]!;
        stop.throwIfAborted();
        if (measure.audioSeconds < SILENT_CHUNK_SEC) {
          return { record: { ...range, segments: [] }, sentences: [], how: 'silent' };
        }
        const sound = await readFile(range.path);
        if (engine !== 'scribe' || base64Length(sound) <= audioBase64Max) return hearChunk(range, sound);
        const smaller = scribeRedoArgs({ videoPath, fillGaps }, range);
        await runProcess(ffmpegPath, smaller, { signal: stop, waitClose: true });
        return hearChunk(range, await readFile(range.path));
      };

      const heard: HeardChunk[] = [];
      let finished = 0;
      // All workers take chunks from the same iterator, so that these are processed in order.
      const row = ranges.keys();
      const work = async () => {
        for (const index of row) {
          stop.throwIfAborted();
          tell({ kind: 'run', index });
          const chunk = await hear(index);
          heard[index] = chunk;
          finished += 1;
          tell({ kind: 'done', index, sentences: chunk.sentences });
          onProgress((finished / ranges.length) * 100);
        }
      };
      const workers = Array.from({ length: UPLOAD_LIMIT }, () => work().catch(fail));
      // Reports 0 percent now that the first chunks are running, so that the page shows them as running.
      onProgress(0);
      await Promise.allSettled(workers);
      // Waits for ffmpeg to end, because the caller then removes the folder in which it writes.
      await written.stop();
      stop.throwIfAborted();

      const records = heard.map(({ record }) => record);
      const countOf = (how: HeardChunk['how']) => heard.filter((chunk) => chunk.how === how).length;
      const transcript = transcriptFromChunks(records, language, model);
      return {
        // Chunk times count from the start of the sound, which may be later than the start of the source.
        transcript: shiftTranscript(transcript, await soundStart(videoPath)),
        audioSeconds,
        chunks: ranges.length,
        cachedChunks: countOf('cached'),
        recoveredChunks: countOf('recovered'),
        ...curveFacts,
      };
    },
  };
}

/** When the loudness curve fails, the run continues without it and ends each chunk after exactly a minute. */
async function curveOf(
  ffmpegPath: string,
  audioSeconds: number,
  { videoPath, tempDir, signal }: ServerRequest,
): Promise<{ curve: LevelCurve | null; levelsTimeout?: true }> {
  if (audioSeconds < CHUNK_SEC + MIN_TAIL_SEC) return { curve: null };
  try {
    const curve = await withTimeLimit(levelsTimeoutMs(audioSeconds), signal, (limited) =>
      readLevels({ ffmpegPath, videoPath, tempDir, signal: limited }),
    );
    return { curve };
  } catch (error) {
    signal.throwIfAborted();
    const isLate = error instanceof TimeLimitError;
    // The error's message isn't logged, because it contains the source's path.
    console.warn('[transcribe] levels-unavailable', isLate ? 'levels-timeout' : codeOf(error));
    return { curve: null, ...(isLate && { levelsTimeout: true }) };
  }
}

function codeOf(error: unknown): string {
  const code = asRecord(error)?.code;
  return typeof code === 'string' ? code : 'error';
}

const base64Length = ({ length }: Buffer) => 4 * Math.ceil(length / 3);
