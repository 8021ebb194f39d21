import { readFile } from 'node:fs/promises';
import { TimeLimitError, withTimeLimit } from '#kit/time-limit.ts';
import { subjectOf } from '#server/account/server-token.ts';
import type { OwnServer } from '#server/own-server.ts';
import type { Transcript } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { reasonError } from './cancelled-error.ts';
import { type AnswerCache, createAnswerCache } from './server/answer-cache.ts';
import { createCapabilities } from './server/capabilities.ts';
import { chunkRanges, scribeRedoArgs, writeChunks } from './server/chunk-audio.ts';
import {
  CHUNK_SEC,
  chunkPeaks,
  chunkPlan,
  cutsOf,
  earlierCutsOf,
  MIN_TAIL_SEC,
} from './server/chunk-plan.ts';
import { createChunkHearing, type HeardChunk, RETRY_WAITS_MS, UPLOAD_LIMIT } from './server/hear-chunk.ts';
import { openHeardPlaces } from './server/heard-places.ts';
import { createHeardSpeech } from './server/heard-speech.ts';
import { levelsTimeoutMs, readLevels } from './server/level-curve.ts';
import { SILENT_CHUNK_SEC } from './server/opus-chunk.ts';
import type { LevelCurve } from './server/quiet-cut.ts';
import { transcriptFromChunks } from './server/server-transcript.ts';
import { createSoundNames, type SoundName, type SoundNames } from './server/sound-id.ts';
import { openSoundNote } from './server/sound-note.ts';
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

export interface OwnTranscriber
  extends ServerTranscriber,
    Pick<AnswerCache, 'hasUnwritten'>,
    Pick<SoundNames, 'noteCopy'> {
  /** Returns where a source begins in its sound, which all copies share. */
  placeInSound(videoPath: string): Promise<SoundName | null>;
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
}: GeminiTranscriberOptions): OwnTranscriber {
  const { capabilities, isCutOff } = createCapabilities(ownServer);
  const cache = createAnswerCache(cacheDir);
  const names = createSoundNames({ ffmpegPath, soundStart, cache });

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
    noteCopy: names.noteCopy,
    placeInSound: (videoPath) => names.nameOf({ videoPath, cutFrom: { videoPath, second: 0 } }),

    async transcribe(request) {
      const { videoPath, prompt, title, language, spoken, tempDir, signal, onChunk, onProgress } = request;
      const { server, account, audioSeconds } = await admit(request);
      await cache.prune();
      const identifying = names.nameOf(request);
      const measuring = curveOf(ffmpegPath, audioSeconds, request).finally(() => identifying);
      const { curve, ...curveFacts } = await measuring;
      const name = await identifying;
      const soundId = name?.soundId ?? null;
      const { engine, model, version } = server;
      const asked = [account, model, version, language, spoken ?? ''];
      // Chunk times count from the start of the sound, which may be later than the start of the source.
      const inSource = async (transcript: Transcript) =>
        shiftTranscript(transcript, await soundStart(videoPath));
      const heardSpeech = createHeardSpeech(cache, asked);
      const known = name && (await heardSpeech.partOf(name, audioSeconds));
      if (known) {
        onProgress(100);
        const counts = { chunks: 0, cachedChunks: 0, recoveredChunks: 0 };
        return { transcript: await inSource(known), audioSeconds, ...counts, ...curveFacts };
      }
      const places = await openHeardPlaces(cache, name, asked);
      const note = await openSoundNote(cache, soundId, places.soundIds, asked, prompt);
      const soundSeconds = places.secondsOf(audioSeconds);
      const plan = chunkPlan(soundSeconds, curve, earlierCutsOf(soundSeconds, note.cuts, places.cuts));
      const ranges = chunkRanges(plan, tempDir);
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
      await note.write(cutsOf(plan));
      // Without the curve, the chunks end anywhere, maybe inside a word. Nobody else should take them over.
      if (curve) await places.note(plan);

      const failure = new AbortController();
      const stop = AbortSignal.any([signal, failure.signal]);
      const fail = (error: unknown): never => {
        // Only the first failure is reported.
        failure.abort(error);
        throw error;
      };
      const written = writeChunks({ ffmpegPath, videoPath, engine, ranges, signal: stop });
      const fullPrompt = extendPrompt(engine === 'scribe' ? promptWithTitle(prompt, title) : prompt);
      const hearChunk = createChunkHearing({
        ...request,
        soundId,
        placesOf: places.placesOf,
        last: ranges.at(-1)!,
        ownServer,
        server,
        account,
        cache,
        retryWaitsMs,
        stop,
        fail,
        prompt: fullPrompt,
        terms: note.terms,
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
      // Without it, the edges of a part are heard again.
      if (name) await heardSpeech.note(name, transcript).catch(() => {});
      return {
        transcript: await inSource(transcript),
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
