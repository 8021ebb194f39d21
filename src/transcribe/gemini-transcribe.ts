import { readFile } from 'node:fs/promises';
import { TimeLimitError, withTimeLimit } from '#kit/time-limit.ts';
import { subjectOf } from '#server/account/server-token.ts';
import type { OwnServer } from '#server/own-server.ts';
import type { Transcript } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { reasonError } from './cancelled-error.ts';
import { createWorkFolders } from './controller/context.ts';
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
import {
  createHeardSpeech,
  createKnownFilms,
  type FilmSpeech,
  isSpokenThroughout,
  speechOfFilm,
} from './server/film-speech.ts';
import { createChunkHearing, type HeardChunk, RETRY_WAITS_MS, UPLOAD_LIMIT } from './server/hear-chunk.ts';
import { openHeardPlaces } from './server/heard-places.ts';
import { createKnownCurves, levelsText } from './server/known-curves.ts';
import { levelsTimeoutMs, readLevels } from './server/level-curve.ts';
import { SILENT_CHUNK_SEC } from './server/opus-chunk.ts';
import type { LevelCurve } from './server/quiet-cut.ts';
import { transcriptFromChunks } from './server/server-transcript.ts';
import { createSoundNames, partOf, type SoundName, type SoundNames } from './server/sound-id.ts';
import { openSoundNote } from './server/sound-note.ts';
import { promptWithTitle } from './server/title-keyterms.ts';
import { shiftTranscript } from './transcribe-section.ts';
import type { ChunkEvent, ServerRequest, ServerTranscriber } from './types.ts';
import { runProcess } from './whisper/whisper-runner.ts';
import { createWordJobs } from './words/word-jobs.ts';

const MAX_AUDIO_SEC = 3 * 60 * 60;
/** Largest Base64 length of a chunk that the server accepts for "scribe". */
const AUDIO_BASE64_MAX = 400_000;
/** A shorter sound can't be recognised by its loudness. */
const LEAST_KNOWN_SEC = 10;

export interface GeminiTranscriberOptions {
  ownServer: OwnServer;
  ffmpegPath: string;
  probe: (path: string) => Promise<{ durationSeconds: number | null }>;
  /** Returns how many seconds the sound starts after the source. */
  soundStart: (path: string) => Promise<number>;
  /** Folder with the answers to chunks of earlier runs. */
  cacheDir: string;
  tempDirFactory: () => Promise<string>;
  wordWorkerPath?: string;
  /** Adds terms that the server should listen for. */
  extendPrompt?: (prompt: string) => string;
  audioBase64Max?: number;
  retryWaitsMs?: readonly number[];
}

export interface KnownSong {
  /** All copies of a song have the same, also those that another program has made. */
  soundId: string;
  /** A longer copy, and the millisecond at which this one begins there. */
  around?: { wholeId: string; startMs: number };
}

export interface OwnTranscriber
  extends ServerTranscriber,
    Pick<AnswerCache, 'hasUnwritten'>,
    Pick<SoundNames, 'noteCopy'> {
  /** Returns where a source begins in its sound, which all copies share. */
  placeInSound(videoPath: string): Promise<SoundName | null>;
  /** Recognises a song by its sound. Returns null when that can't be read. */
  songOf(videoPath: string): Promise<KnownSong | null>;
  /** Notes what is said in a film that was made here, so that it isn't heard when it is brought in as a video. */
  noteFilm(videoPath: string, speech: FilmSpeech): Promise<void>;
}

/** Transcribes Korean speech on our server, in chunks of about a minute and several at once. */
export function createGeminiTranscriber({
  ownServer,
  ffmpegPath,
  probe,
  soundStart,
  cacheDir,
  tempDirFactory,
  wordWorkerPath,
  extendPrompt = (prompt) => prompt,
  audioBase64Max = AUDIO_BASE64_MAX,
  retryWaitsMs = RETRY_WAITS_MS,
}: GeminiTranscriberOptions): OwnTranscriber {
  const { capabilities, isCutOff } = createCapabilities(ownServer);
  const cache = createAnswerCache(cacheDir);
  const names = createSoundNames({ ffmpegPath, soundStart, cache });
  const films = createKnownFilms(cache);
  const curves = createKnownCurves(cache, 'curves');
  const songs = createKnownCurves(cache, 'song-curves');
  const inWorkFolder = createWorkFolders(tempDirFactory);
  const wordJob = createWordJobs(wordWorkerPath);

  async function curveOfFile(videoPath: string): Promise<LevelCurve | null> {
    const seconds = (await probe(videoPath)).durationSeconds ?? 0;
    const { signal } = new AbortController();
    const measured = await inWorkFolder((tempDir) =>
      curveOf(ffmpegPath, seconds, { videoPath, tempDir, signal }),
    );
    return measured.curve;
  }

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

    async noteFilm(videoPath, speech) {
      const name = await names.nameOf({ videoPath });
      const startsAt = (speech.startsAt ?? 0) - (await soundStart(videoPath));
      if (name) await films.note(name, speechOfFilm({ ...speech, startsAt }), await curveOfFile(videoPath));
    },

    async songOf(videoPath) {
      const name = await names.nameOf({ videoPath });
      const curve = name && (await curveOfFile(videoPath));
      if (!curve) return name && { soundId: name.soundId };
      const [soundId = name.soundId] = await songs.findSame(curve);
      if (soundId === name.soundId) await songs.note(soundId, curve);
      else await names.noteSame(name, soundId);
      const around = await songs.findAround(curve, soundId);
      return { soundId, ...(around && { around }) };
    },

    async transcribe(request) {
      const { videoPath, prompt, title, language, spoken, tempDir, signal, onChunk, onProgress } = request;
      const { server, account, audioSeconds } = await admit(request);
      await cache.prune();
      const identifying = names.nameOf(request);
      const measuring = curveOf(ffmpegPath, audioSeconds, request).finally(() => identifying);
      const { curve: measured, ...curveFacts } = await measuring;
      let name = await identifying;
      const { engine, model, version } = server;
      const asked = [account, model, version, language, spoken ?? ''];
      const heardBefore = createHeardSpeech(cache, asked);
      const openNotes = async () => {
        const film =
          name &&
          ((await films.speechOf(name, audioSeconds, language)) ??
            (await heardBefore.partOf(name, audioSeconds)));
        const places = await openHeardPlaces(cache, name, asked);
        const note = await openSoundNote(cache, name?.soundId ?? null, places.soundIds, asked, prompt);
        return { film, places, note, isNew: !film && places.cuts.length + note.cuts.length === 0 };
      };
      let { film, places, note, isNew } = await openNotes();
      // A shorter sound is a single chunk.
      const curve = audioSeconds < CHUNK_SEC + MIN_TAIL_SEC ? null : measured;
      if (name && measured && isNew && !request.cutFrom) {
        const sameId = (await films.findCopied(measured)) ?? (await curves.findSame(measured))[0];
        if (sameId) {
          name = await names.noteSame(name, sameId);
          ({ film, places, note, isNew } = await openNotes());
        }
      }
      // The same sound may only be known to another user, or in another language.
      if (name && curve && isNew) {
        const endMs = Math.round(audioSeconds * 1000);
        const search = { cacheDir, levels: levelsText(curve), step: curve.step, endMs, asked };
        const sound = { seconds: audioSeconds, signal };
        // Without an answer, the sound is heard like any new one.
        const found = await wordJob('findHeardParts', search, sound).catch(() => null);
        signal.throwIfAborted();
        const part = found?.around && partOf(found.around, found.around.startMs);
        const said = part && (await heardBefore.partOf(part, audioSeconds));
        if (said && isSpokenThroughout(said, audioSeconds)) name = await names.notePart(name, part);
        else await places.noteFound(found?.chunks ?? []);
        ({ film, places, note } = await openNotes());
      }
      // Chunk times count from the start of the sound, which may be later than the start of the source.
      const inSource = async (transcript: Transcript) =>
        shiftTranscript(transcript, await soundStart(videoPath));
      if (film) {
        onProgress(100);
        return {
          ...{ transcript: await inSource(film), audioSeconds, chunks: 0, cachedChunks: 0 },
          ...{ recoveredChunks: 0, ...curveFacts },
        };
      }
      const soundId = name?.soundId ?? null;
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
      if (measured) await places.note(plan);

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
        // Earlier versions stored answers under the whole prompt.
        terms: [...note.terms, fullPrompt],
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

      const transcript = transcriptFromChunks(
        heard.map(({ record }) => record),
        language,
        model,
      );
      if (name) {
        // A copy of a long recording may have only the same part heard, so that is known by itself as well.
        const own = { soundId: name.soundId, wholeId: name.soundId, startMs: 0 };
        if (measured && name.soundId !== name.wholeId)
          await openHeardPlaces(cache, own, asked).then((ownPlaces) => ownPlaces.note(plan));
        // Without it, the edges of a part are heard again.
        await heardBefore.note(own, transcript).catch(() => {});
        // Without words it may be music, over which somebody speaks softly in another sound.
        if (measured && transcript.words.length > 0) await curves.note(name.soundId, measured);
      }
      const countOf = (how: HeardChunk['how']) => heard.filter((chunk) => chunk.how === how).length;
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
  { videoPath, tempDir, signal }: Pick<ServerRequest, 'videoPath' | 'tempDir' | 'signal'>,
): Promise<{ curve: LevelCurve | null; levelsTimeout?: true }> {
  if (audioSeconds < LEAST_KNOWN_SEC) return { curve: null };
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
