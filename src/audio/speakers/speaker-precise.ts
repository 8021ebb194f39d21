// Lets our server tell who speaks when in the ranges that a clip uses, without transcribing them again.
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { eachLimit } from '#kit/each-limit.ts';
import { noSpaceError, type OwnServer, type ServerAnswer } from '#server/own-server.ts';
import { decimalText, roundTo } from '#shared/numbers.ts';
import type { SpeakerRow } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { inMilliseconds, isTooLongToLabel, lengthOf, type Range, SLACK } from './ranges.ts';
import type { SpeakerLabelResult } from './requests.ts';

const PATH = '/api/transcribe';
const CONCURRENCY = 3;
const CHUNK_SECONDS = 60;
/** The server labels nothing shorter. */
const MIN_SECONDS = 1;
/** Windows has no room for more chunks in one command line. */
const CHUNKS_A_RUN = 80;
const ATTEMPTS = 3;
const NAME_LENGTH = 16;
const CALL_TIMEOUT_MS = 125_000;
const AVAILABLE_TIMEOUT_MS = 5000;
const AVAILABLE_MEMO_MS = 300_000;
const AVAILABLE_FAIL_MEMO_MS = 30_000;

interface Chunk {
  start: number;
  duration: number;
}

interface Heard extends Pick<ServerAnswer, 'settle'> {
  turns: unknown[];
}

interface Capability {
  model: string;
  version: string;
}

export class LabelFailure extends Error {
  readonly reason: string;
  constructor(reason: 'unavailable' | 'signed-out' | 'too-short' | 'too-long' | 'speakers-failed') {
    super(reason);
    this.reason = reason;
  }
}

/** Returns parts of equal length, so that no short rest is left at the end. */
function speakerChunks(range: Range): Chunk[] {
  const length = lengthOf(range);
  if (length < MIN_SECONDS) return [];
  const count = Math.ceil(length / CHUNK_SECONDS - SLACK);
  const size = length / count;
  return Array.from({ length: count }, (_, index) => ({
    start: roundTo(range.from + index * size, 3),
    duration: roundTo(size, 3),
  }));
}

/** The server's names are valid for one chunk only, so each name gets its chunk as a prefix. */
function rowsFromTurns(chunk: Chunk, turns: readonly unknown[]): SpeakerRow[] {
  return turns.flatMap((turn): SpeakerRow[] => {
    const { start, end, speaker } = asRecord(turn) ?? {};
    if (typeof start !== 'number' || typeof end !== 'number' || typeof speaker !== 'string') return [];
    if (!(start >= 0 && start < chunk.duration && end > start && speaker.trim())) return [];
    const name = `p${decimalText(chunk.start)}:${speaker.trim().slice(0, NAME_LENGTH)}`;
    return [[roundTo(chunk.start + start, 3), roundTo(chunk.start + Math.min(chunk.duration, end), 3), name]];
  });
}

const chunkPath = (dir: string, index: number) => join(dir, `speakers-${index}.ogg`);

/** Decodes from the start and writes reproducible files, because a chunk's bytes are its key in the cache. */
function speakerChunkArgs(videoPath: string, chunks: readonly Chunk[], pathOf: (index: number) => string) {
  const graph = [
    `[0:a]aresample=16000:async=1:first_pts=0,asplit=${chunks.length}${chunks.map((_, index) => `[a${index}]`).join('')}`,
    ...chunks.map(
      ({ start, duration }, index) =>
        `[a${index}]atrim=start=${decimalText(start)}:duration=${decimalText(duration)},asetpts=PTS-STARTPTS[c${index}]`,
    ),
  ];
  return [
    ...['-y', '-i', videoPath, '-filter_complex', graph.join(';')],
    ...chunks.flatMap((_, index) => [
      ...['-map', `[c${index}]`, '-vn', '-ac', '1', '-c:a', 'libopus', '-b:a', '10k', '-application', 'voip'],
      ...['-map_metadata', '-1', '-fflags', '+bitexact', '-flags:a', '+bitexact', pathOf(index)],
    ]),
  ];
}

interface LabelerServices {
  server: Pick<OwnServer, 'accessToken' | 'call'>;
  /** Returns whose cached answers may be read with a token. */
  scopeOf(token: string): string;
  cache: { read(key: string): Promise<unknown>; write(key: string, answer: unknown): Promise<void> };
  ffmpeg(args: string[], signal: AbortSignal): Promise<unknown>;
  retryDelayMs?: number;
}

interface LabelRun {
  videoPath: string;
  /** The ranges must be checked before. */
  ranges: readonly Range[];
  signal: AbortSignal;
  tempDir: string;
  onProgress(progress: { done: number; count: number }): void;
}

export type SpeakerLabeler = ReturnType<typeof createSpeakerLabeler>;

export function createSpeakerLabeler({
  server,
  scopeOf,
  cache,
  ffmpeg,
  retryDelayMs = 1500,
}: LabelerServices) {
  let memo: { token: string; until: number; answer: Promise<Capability | null> } | null = null;

  async function available(): Promise<Capability | null> {
    const token = await server.accessToken();
    if (!token) return null;
    if (memo?.token === token && Date.now() < memo.until) return memo.answer;
    const call = server.call({ path: PATH, bearer: { token }, timeoutMs: AVAILABLE_TIMEOUT_MS });
    const asked = {
      token,
      until: Number.POSITIVE_INFINITY,
      answer: call.then((answer) => {
        const isSettled = 'status' in answer && answer.status < 500;
        asked.until = Date.now() + (isSettled ? AVAILABLE_MEMO_MS : AVAILABLE_FAIL_MEMO_MS);
        const { model, version } = (answer.kind === 'ok' && asRecord(asRecord(answer.body)?.speakers)) || {};
        return typeof model === 'string' && typeof version === 'string' ? { model, version } : null;
      }),
    };
    memo = asked;
    return asked.answer;
  }

  function turnsIn(answer: unknown, capability: Capability): unknown[] | null {
    const { model, version, turns } = asRecord(answer) ?? {};
    return model === capability.model && version === capability.version && Array.isArray(turns)
      ? turns
      : null;
  }

  async function askTurns(audio: Buffer, capability: Capability, signal: AbortSignal): Promise<Heard> {
    const json = { audio: audio.toString('base64'), language: 'ko', mode: 'speakers' };
    for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
      await wait(retryDelayMs * attempt, null, { signal });
      const answer = await server.call({
        path: PATH,
        bearer: 'required',
        json,
        signal,
        timeoutMs: CALL_TIMEOUT_MS,
      });
      if (answer.kind === 'no-space') throw noSpaceError();
      const status = answer.kind === 'refused' ? answer.status : 0;
      if (answer.kind === 'no-token' || status === 401) throw new LabelFailure('signed-out');
      const turns = answer.kind === 'ok' && turnsIn(answer.body, capability);
      if (turns) return { turns, settle: answer.settle };
      await answer.settle?.();
      if (answer.kind !== 'unanswered' && answer.kind !== 'never-sent' && status < 429) break;
    }
    throw new LabelFailure('speakers-failed');
  }

  /** When one chunk fails, the others are stopped. Answers received until then stay in the cache. */
  async function label({
    videoPath,
    ranges,
    signal,
    tempDir,
    onProgress,
  }: LabelRun): Promise<SpeakerLabelResult> {
    const capability = await available();
    if (!capability) throw new LabelFailure('unavailable');
    const token = await server.accessToken();
    if (!token) throw new LabelFailure('signed-out');
    if (isTooLongToLabel(ranges)) throw new LabelFailure('too-long');
    const { model, version } = capability;
    const keyOf = ({ duration }: Chunk, audio: Buffer) =>
      createHash('sha256')
        .update(JSON.stringify([scopeOf(token), model, version, 'speakers', duration]))
        .update(audio)
        .digest('hex');
    const chunks = ranges.flatMap(speakerChunks);
    if (chunks.length === 0) throw new LabelFailure('too-short');
    for (let first = 0; first < chunks.length; first += CHUNKS_A_RUN) {
      const taken = chunks.slice(first, first + CHUNKS_A_RUN);
      await ffmpeg(
        speakerChunkArgs(videoPath, taken, (index) => chunkPath(tempDir, first + index)),
        signal,
      );
      signal.throwIfAborted();
    }

    const count = chunks.length;
    const hand = new AbortController();
    const stop = () => hand.abort();
    let done = 0;
    let cachedChunks = 0;
    const labelChunk = async (chunk: Chunk, index: number) => {
      hand.signal.throwIfAborted();
      const audio = await readFile(chunkPath(tempDir, index));
      const key = keyOf(chunk, audio);
      const known = turnsIn(await cache.read(key), capability);
      const heard: Heard = known ? { turns: known } : await askTurns(audio, capability, hand.signal);
      const { turns } = heard;
      if (known) cachedChunks += 1;
      await cache.write(key, { model, version, turns });
      await heard.settle?.();
      done += 1;
      onProgress({ done, count });
      return rowsFromTurns(chunk, turns);
    };
    onProgress({ done, count });
    signal.addEventListener('abort', stop);
    const rows = await eachLimit(chunks, CONCURRENCY, labelChunk).finally(stop);
    return {
      speakers: rows.flat(),
      model,
      version,
      chunks: count,
      cachedChunks,
      ranges: ranges.map(inMilliseconds),
    };
  }

  return { available, label };
}
