/**
 * Opens connections only to addresses that were checked. A name is never looked up a second time, since the second
 * answer could differ.
 */
import { request as httpRequest, type IncomingMessage } from 'node:http';
import { request as httpsRequest } from 'node:https';
import { connect, type LookupFunction, type Socket } from 'node:net';
import { pipeline, Readable, type Transform } from 'node:stream';
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';
import type { ResolvedAddress } from './outside-address.ts';

interface PinnedRequest {
  addresses: readonly ResolvedAddress[];
  headers: Record<string, string>;
  signal: AbortSignal;
}

export interface PinnedResponse {
  status: number;
  headers: IncomingMessage['headers'];
  /** The unpacked body. Destroying it ends the connection. */
  body: Readable;
}

const UNPACKERS = new Map<string, () => Transform>([
  ['gzip', createGunzip],
  ['x-gzip', createGunzip],
  ['deflate', createInflate],
  ['br', createBrotliDecompress],
]);

const lookupAmong =
  (addresses: readonly ResolvedAddress[]): LookupFunction =>
  (_host, { all }, answer) =>
    // The answer is delayed, because a socket would miss an error that comes before it has listeners.
    setImmediate(() =>
      all ? answer(null, [...addresses]) : answer(null, addresses[0]!.address, addresses[0]!.family),
    );

export const pinnedConnect = (addresses: readonly ResolvedAddress[], port: number): Socket =>
  connect({ host: 'tested.invalid', port, lookup: lookupAmong(addresses) });

function responseOf(message: IncomingMessage): PinnedResponse {
  const { statusCode: status = 0, headers } = message;
  if (status === 204 || status === 304 || status < 200 || status > 599) {
    message.destroy();
    return { status: 200, headers, body: Readable.from([]) };
  }
  const unpack = UNPACKERS.get(headers['content-encoding']?.trim().toLowerCase() ?? '');
  if (!unpack) return { status, headers, body: message };
  // These headers describe the packed data. Size limits count unpacked data.
  const { 'content-encoding': _encoding, 'content-length': _length, ...others } = headers;
  return { status, headers: others, body: pipeline(message, unpack(), () => {}) };
}

/** Sends one GET request on a new connection. The host's name is still used for TLS. Redirects aren't followed. */
export function pinnedFetch(
  url: URL,
  { addresses, headers, signal }: PinnedRequest,
): Promise<PinnedResponse> {
  return new Promise((resolve, reject) => {
    if (addresses.length === 0) throw new Error('no-address');
    const request = url.protocol === 'https:' ? httpsRequest : httpRequest;
    request(url, { headers, signal, agent: false, lookup: lookupAmong(addresses) })
      .on('response', (message) => resolve(responseOf(message)))
      .on('error', reject)
      // When the server switches protocols, the request ends without a response or an error.
      .on('close', () => reject(new Error('no answer')))
      .end();
  });
}

export async function readLimited(
  { headers, body }: PinnedResponse,
  maxBytes: number,
  signal: AbortSignal,
): Promise<Buffer | 'size' | 'failed'> {
  const chunks: Buffer[] = [];
  let total = 0;
  try {
    if (Number(headers['content-length']) > maxBytes) return 'size';
    for await (const chunk of body) {
      if (signal.aborted) return 'failed';
      total += chunk.length;
      if (total > maxBytes) return 'size';
      chunks.push(chunk);
    }
    // A body without a stated length ends without an error when the connection is interrupted.
    return signal.aborted ? 'failed' : Buffer.concat(chunks);
  } catch {
    return 'failed';
  } finally {
    body.destroy();
  }
}
