import { createSerialQueue } from '#kit/serial-queue.ts';
import { noSpaceError, type OwnServer, type ServerAnswer } from '#server/own-server.ts';
import { asRecord } from '#shared/record.ts';
import { reasonError } from '../cancelled-error.ts';
import { pause } from '../pause.ts';
import type { ChunkSentence, ServerRequest, TranscribeCapabilities } from '../types.ts';
import { type AnswerCache, answerKey } from './answer-cache.ts';
import { TRANSCRIBE_PATH } from './capabilities.ts';
import type { ChunkRange } from './chunk-audio.ts';
import { createGate } from './gate.ts';
import { type ChunkRecord, transcriptFromChunks } from './server-transcript.ts';

/** Number of simultaneous requests. */
export const UPLOAD_LIMIT = 6;
/** Limit for the rest of a run after the server was too busy. */
const UPLOAD_BUSY_LIMIT = 3;
const REQUEST_TIMEOUT_MS = 115_000;
/** Waiting times before each further attempt. */
export const RETRY_WAITS_MS: readonly number[] = [1500, 3000];
const PROMPT_SENT_CHARS = 2000;
/** Length given to locally transcribed sentences that have none. */
const LEAST_SENTENCE_SEC = 0.01;

export interface HeardChunk {
  record: ChunkRecord;
  sentences: ChunkSentence[];
  how: 'cached' | 'sent' | 'recovered' | 'silent';
}

/** An answer to a chunk, from wherever it comes. */
type Answer = { body: unknown } & Pick<ServerAnswer, 'settle'>;

interface HearingRun extends Pick<ServerRequest, 'prompt' | 'language' | 'spoken' | 'fallback' | 'signal'> {
  ownServer: OwnServer;
  server: TranscribeCapabilities;
  /** The account to which the answers belong. */
  account: string;
  cache: AnswerCache;
  retryWaitsMs: readonly number[];
  /** Fires when the run is stopped or has failed. Nothing is sent after that. */
  stop: AbortSignal;
  /** Ends the run with its first failure. */
  fail: (error: unknown) => never;
}

/**
 * Returns what is said in a chunk: from an earlier run, from the server or, when the server has no answer, from this
 * machine.
 */
export function createChunkHearing({
  ownServer,
  server,
  account,
  language,
  spoken,
  prompt,
  fallback,
  cache,
  retryWaitsMs,
  signal,
  stop,
  fail,
}: HearingRun) {
  const { model, version } = server;
  const uploads = createGate(UPLOAD_LIMIT, stop);
  const oneByOne = createSerialQueue();
  /** The last request got no answer from the server, not even a refusal. */
  let isCutOff = false;

  const keyOf = ({ start, duration }: ChunkRange, sound: Buffer) => {
    const asked = [account, model, version, language, prompt, start, duration];
    return answerKey(spoken ? [...asked, spoken] : asked, sound);
  };

  /** Returns null for an answer from another model, or one that can't belong to this chunk. */
  const read = (range: ChunkRange, answer: unknown): Omit<HeardChunk, 'how'> | null => {
    const { segments, provider, words, ...from } = asRecord(answer) ?? {};
    if (from.model !== model || from.version !== version) return null;
    const record = { ...range, segments, provider, words };
    try {
      const { sentences } = transcriptFromChunks([record], language, model);
      return { record, sentences: sentences.map(({ start, text }) => ({ start, text })) };
    } catch {
      return null;
    }
  };

  /** Returns undefined when there was no answer but another attempt may succeed. */
  const post = async (json: object, token: string | null): Promise<Answer | undefined> => {
    stop.throwIfAborted();
    const answer = await ownServer.call({
      path: TRANSCRIBE_PATH,
      json,
      bearer: { token },
      timeoutMs: REQUEST_TIMEOUT_MS,
      signal,
    });
    signal.throwIfAborted();
    isCutOff = answer.kind === 'unanswered' || answer.kind === 'never-sent';
    if (answer.kind === 'ok') return answer;
    if (answer.kind === 'no-token') throw reasonError('signed-out');
    if (answer.kind === 'no-space') throw noSpaceError();
    if (answer.kind === 'malformed' || answer.kind === 'too-big') throw reasonError('parse-failed');
    if (answer.kind !== 'refused') return undefined;
    const { status } = answer;
    if (status === 429) uploads.lower(UPLOAD_BUSY_LIMIT);
    if (status === 401) throw reasonError('signed-out');
    if (status < 429) throw reasonError('transcribe-failed');
    return undefined;
  };

  const askServer = async (range: ChunkRange, sound: Buffer) => {
    const json = {
      audio: sound.toString('base64'),
      language,
      prompt: prompt.slice(0, PROMPT_SENT_CHARS),
      ...(spoken && { spoken }),
    };
    for (const waitMs of [0, ...retryWaitsMs]) {
      await pause(waitMs, stop);
      stop.throwIfAborted();
      const token = await ownServer.accessToken();
      const answer = await uploads.pass(async () => {
        try {
          const given = await post(json, token);
          if (!given || read(range, given.body)) return given;
          await given.settle?.();
          throw reasonError('parse-failed');
        } catch (error) {
          // The run is ended before this request frees its place, so that the next in line sends nothing.
          return fail(error);
        }
      });
      if (answer) return answer;
    }
    return undefined;
  };

  const hearHere = (range: ChunkRange): Promise<Answer> => {
    if (!fallback) throw Object.assign(reasonError('transcribe-failed'), isCutOff && { code: 'network' });
    return oneByOne(async () => {
      stop.throwIfAborted();
      const sentences = await fallback(range.path);
      const segments = fitSentences(sentences, range.duration);
      return { body: { segments, model, version, recovered: true } };
    });
  };

  return async (range: ChunkRange, sound: Buffer): Promise<HeardChunk> => {
    const key = keyOf(range, sound);
    const attempts = [
      ['cached', async (): Promise<Answer> => ({ body: await cache.read(key) })],
      ['sent', () => askServer(range, sound)],
      ['recovered', () => hearHere(range)],
    ] as const;
    for (const [how, ask] of attempts) {
      const answer = await ask();
      const heard = read(range, answer?.body);
      if (!heard) continue;
      signal.throwIfAborted();
      await cache.write(key, answer!.body);
      await answer!.settle?.();
      return { ...heard, how };
    }
    throw reasonError('parse-failed');
  };
}

/** Corrects whisper's times, which may overlap slightly, have no length or exceed the sound. */
function fitSentences(
  sentences: readonly { start: number; end: number; text: string }[],
  duration: number,
): { start: number; end: number; text: string }[] {
  let last = 0;
  return sentences.flatMap(({ text, ...times }) => {
    const start = Math.max(last, times.start);
    const end = Math.min(duration, Math.max(times.end, start + LEAST_SENTENCE_SEC));
    if (end <= start) return [];
    last = end;
    return { start, end, text };
  });
}
