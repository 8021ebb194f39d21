import { TimeLimitError, withTimeLimit } from '#kit/time-limit.ts';
import { asRecord } from '#shared/record.ts';

const MAX_RESPONSE_BYTES = 1_048_576;

/** With these the request has not left the machine, so the other side has done nothing. */
const NEVER_SENT_CODES = [
  'ECONNREFUSED',
  'ENOTFOUND',
  'EAI_AGAIN',
  'ENETUNREACH',
  'EHOSTUNREACH',
  'ENETDOWN',
  'UND_ERR_CONNECT_TIMEOUT',
];

export interface CallLimits {
  /** From the start of the request to the last byte of the answer. */
  timeoutMs: number;
  /** Of the answer's body; 1 MiB unless given. */
  maxBytes?: number;
  signal?: AbortSignal;
  /** The answer is a file: its `bytes` are not read as JSON. */
  raw?: boolean;
  /** Where the answer is one JSON value a line, this hears each as it arrives, and the answer has no body. */
  onLine?(value: unknown): void;
}

interface Answered {
  headers: Headers;
  status: number;
  /** The parsed JSON. Undefined for a raw answer, and for a refusal whose body could not be read. */
  body: unknown;
  bytes: Uint8Array;
}

export type HttpAnswer =
  /** A 2xx status, and all of its body. */
  | ({ kind: 'ok' } & Answered)
  /** Any other status, whatever became of its body. */
  | ({ kind: 'refused' } & Answered)
  /** A 2xx status whose body is over the cap, or no JSON. */
  | { kind: 'too-big' | 'malformed' }
  /** The other side may have done what was asked. */
  | { kind: 'unanswered'; timedOut: boolean }
  | { kind: 'never-sent' | 'stopped' };

/** Counts the bytes as they arrive. Null as soon as they are too many. */
export async function readCapped(response: Response, maxBytes: number): Promise<Uint8Array | null> {
  const reader = response.body?.getReader();
  if (!reader) return new Uint8Array();
  const pieces: Uint8Array[] = [];
  let room = Number(response.headers.get('content-length')) > maxBytes ? -1 : maxBytes;
  while (room >= 0) {
    const { done, value } = await reader.read();
    if (done) return Buffer.concat(pieces);
    pieces.push(value);
    room -= value.length;
  }
  // Not waited for: the copy of a body is only cancelled together with its original.
  reader.cancel().catch(() => {});
  return null;
}

/** Undefined for what is no JSON. */
export function jsonOf(content: Uint8Array | string | null): unknown {
  try {
    return JSON.parse(typeof content === 'string' ? content : new TextDecoder().decode(content ?? undefined));
  } catch {
    return undefined;
  }
}

/** A break, or a piece that passes the cap, ends the reading quietly: what has arrived counts. */
async function readLines(response: Response, maxBytes: number, onLine: (value: unknown) => void) {
  const reader = response.body?.getReader();
  const decoder = new TextDecoder();
  let room = maxBytes;
  let waiting = '';
  while (reader) {
    const piece = (await reader.read().catch(() => null))?.value;
    room -= piece?.length ?? 0;
    if (!piece || room < 0) break;
    const lines = (waiting + decoder.decode(piece, { stream: true })).split('\n');
    waiting = lines.pop()!;
    for (const line of lines) onLine(jsonOf(line));
  }
  reader?.cancel().catch(() => {});
  onLine(jsonOf(waiting));
}

async function answerOf(response: Response, limits: CallLimits): Promise<HttpAnswer> {
  const { status, headers } = response;
  const { onLine, maxBytes = MAX_RESPONSE_BYTES } = limits;
  if (onLine && response.ok && headers.get('content-type')?.includes('application/x-ndjson')) {
    await readLines(response, maxBytes, onLine);
    return { kind: 'ok', status, headers, body: undefined, bytes: new Uint8Array() };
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
    ? { kind: 'malformed' }
    : { kind: 'ok', status, headers, body, bytes };
}

function isNeverSent(error: unknown): boolean {
  const { code, syscall, errors } = asRecord(error) ?? {};
  // Several addresses were tried.
  if (Array.isArray(errors)) return errors.length > 0 && errors.every(isNeverSent);
  // A connection that stood can break with the same codes.
  return NEVER_SENT_CODES.includes(String(code)) && !/^(read|write)/.test(String(syscall));
}

/** One request and all of its answer, within limits. Never fails. */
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
