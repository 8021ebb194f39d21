import { subscribe } from 'node:diagnostics_channel';
import type { Socket } from 'node:net';
import { TimeLimitError, withTimeLimit } from '#kit/time-limit.ts';
import { asRecord } from '#shared/record.ts';

const MAX_RESPONSE_BYTES = 1_048_576;

/** Errors that occur before a request has left the computer, so the server can't have done anything. */
const NEVER_SENT_CODES = [
  'ECONNREFUSED',
  'ENOTFOUND',
  'EAI_AGAIN',
  'ENETUNREACH',
  'EHOSTUNREACH',
  'ENETDOWN',
  'UND_ERR_CONNECT_TIMEOUT',
];

const SILENCE_MS = 10_000;
/**
 * After this silence the other end is asked for a sign of life. Without one, for example because the computer has
 * changed its network, a request ends within seconds, and doesn't use up its time limit.
 */
subscribe('undici:client:connected', (message) =>
  (message as { socket: Socket }).socket.setKeepAlive(true, SILENCE_MS),
);

export interface CallLimits {
  /** The time limit in milliseconds, from the start of the request to the end of the answer. */
  timeoutMs: number;
  /** The largest answer in bytes; 1 MiB by default. */
  maxBytes?: number;
  signal?: AbortSignal;
  /** The answer is a file. It is returned as `bytes` and isn't read as JSON. */
  raw?: boolean;
  /** Called for each line of an answer that has one JSON value per line. The complete answer is then not returned. */
  onLine?(value: unknown): void;
}

interface Answered {
  headers: Headers;
  status: number;
  /** The answer as parsed JSON. Undefined for a raw answer, and for a refusal that couldn't be read. */
  body: unknown;
  bytes: Uint8Array;
}

export type HttpAnswer =
  /** The request succeeded, and its whole answer was received. */
  | ({ kind: 'ok' } & Answered)
  /** The server answered with an error status, whether or not its text could be read. */
  | ({ kind: 'refused' } & Answered)
  /** The request succeeded, but its answer is too large. */
  | { kind: 'too-big' }
  /** The request succeeded, but its answer isn't JSON. */
  | { kind: 'malformed'; headers: Headers }
  /** No answer came, but the server may have carried out the request. */
  | { kind: 'unanswered'; timedOut: boolean }
  | { kind: 'never-sent' | 'stopped' };

/** Reads a response and counts its bytes. Null as soon as it is too large. */
export async function readCapped(
  response: Response,
  maxBytes: number,
  onPiece?: () => void,
): Promise<Uint8Array | null> {
  const reader = response.body?.getReader();
  if (!reader) return new Uint8Array();
  const pieces: Uint8Array[] = [];
  let room = Number(response.headers.get('content-length')) > maxBytes ? -1 : maxBytes;
  while (room >= 0) {
    const { done, value } = await reader.read();
    if (done) return Buffer.concat(pieces);
    onPiece?.();
    pieces.push(value);
    room -= value.length;
  }
  // This must not be awaited, because a copied response is only cancelled together with its original.
  reader.cancel().catch(() => {});
  return null;
}

/** Reads JSON; undefined for anything else. */
export function jsonOf(content: Uint8Array | string | null): unknown {
  try {
    return JSON.parse(typeof content === 'string' ? content : new TextDecoder().decode(content ?? undefined));
  } catch {
    return undefined;
  }
}

/**
 * Reads an answer line by line. When the connection breaks or the answer becomes too large, reading ends without an
 * error, and the lines read so far count. Returns whether the connection held.
 */
async function readLines(
  response: Response,
  maxBytes: number,
  onLine: (value: unknown) => void,
): Promise<boolean> {
  const reader = response.body?.getReader();
  const decoder = new TextDecoder();
  let room = maxBytes;
  let waiting = '';
  let hasHeld = true;
  while (reader) {
    const read = await reader.read().catch(() => null);
    hasHeld = read !== null;
    const piece = read?.value;
    room -= piece?.length ?? 0;
    if (!piece || room < 0) break;
    const lines = (waiting + decoder.decode(piece, { stream: true })).split('\n');
    waiting = lines.pop()!;
    for (const line of lines) onLine(jsonOf(line));
  }
  reader?.cancel().catch(() => {});
  onLine(jsonOf(waiting));
  return hasHeld;
}

async function answerOf(response: Response, limits: CallLimits): Promise<HttpAnswer> {
  const { status, headers } = response;
  const { onLine, maxBytes = MAX_RESPONSE_BYTES } = limits;
  if (onLine && response.ok && headers.get('content-type')?.includes('application/x-ndjson')) {
    const isWhole = await readLines(response, maxBytes, onLine);
    return isWhole
      ? { kind: 'ok', status, headers, body: undefined, bytes: new Uint8Array() }
      : { kind: 'unanswered', timedOut: false };
  }
  const reading = readCapped(response, maxBytes);
  if (!response.ok) {
    const bytes = (await reading.catch(() => null)) ?? new Uint8Array();
    return { kind: 'refused', status, headers, body: jsonOf(bytes), bytes };
  }
  const bytes = await reading;
  if (!bytes) return { kind: 'too-big' };
  const isPlain = limits.raw || status === 204;
  const body = isPlain ? undefined : jsonOf(bytes);
  return body === undefined && !isPlain
    ? { kind: 'malformed', headers }
    : { kind: 'ok', status, headers, body, bytes };
}

function isNeverSent(error: unknown): boolean {
  const { code, syscall, errors } = asRecord(error) ?? {};
  // Several addresses were tried, and each has its own error.
  if (Array.isArray(errors)) return errors.length > 0 && errors.every(isNeverSent);
  // The same codes can occur on an established connection. Reading or writing had begun then.
  return NEVER_SENT_CODES.includes(String(code)) && !/^(read|write)/.test(String(syscall));
}

/** Sends a request and reads its whole answer, within limits. Never rejects. */
export async function httpCall(
  fetchImpl: typeof fetch,
  url: string,
  init: RequestInit,
  limits: CallLimits,
): Promise<HttpAnswer> {
  const { timeoutMs, signal = new AbortController().signal } = limits;
  if (signal.aborted) return { kind: 'stopped' };
  if (!URL.canParse(url)) return { kind: 'never-sent' };
  try {
    return await withTimeLimit(timeoutMs, signal, async (limited) =>
      answerOf(await fetchImpl(url, { ...init, signal: limited }), limits),
    );
  } catch (error) {
    if (signal.aborted) return { kind: 'stopped' };
    if (isNeverSent(asRecord(error)?.cause ?? error)) return { kind: 'never-sent' };
    return { kind: 'unanswered', timedOut: error instanceof TimeLimitError };
  }
}
