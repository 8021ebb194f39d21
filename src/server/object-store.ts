/**
 * The file store of the server's provider. Results are downloaded from it, and large files are uploaded directly to it.
 */
import { randomUUID } from 'node:crypto';
import { asRecord } from '#shared/record.ts';
import { withAppHeaders } from './app-headers.ts';
import { jsonOf, readCapped } from './http-call.ts';

const MAX_URL_LENGTH = 1000;
const MAX_ANSWER_BYTES = 64 * 1024;
const PIECE_BYTES = 64 * 1024;

interface PutOptions {
  /** The permission for uploading, which the server issued. */
  token: string;
  access: 'public' | 'private';
  contentType: string;
  /** The size of a stream in bytes. Without it the stream is sent in chunks. */
  size?: number;
  abortSignal?: AbortSignal;
  /** Called with the number of bytes sent so far. */
  onProgress?(sent: number): void;
}

/** Uploads a file. Rejects after any failure. A stream is read only as fast as it can be sent. */
export type PutImpl = (
  pathname: string,
  content: Uint8Array | AsyncIterable<Uint8Array>,
  options: PutOptions,
) => Promise<{ url: string }>;

function* piecesOf(bytes: Uint8Array) {
  for (let from = 0; from < bytes.length; from += PIECE_BYTES) yield bytes.subarray(from, from + PIECE_BYTES);
}

/** The request for uploading a file, whose progress can be followed. `onSent` gets the number of bytes sent so far. */
export function uploadRequest(
  content: Parameters<PutImpl>[1],
  size = content instanceof Uint8Array ? content.length : undefined,
  onSent?: (sent: number) => void,
) {
  async function* counted() {
    let sent = 0;
    for await (const piece of content instanceof Uint8Array ? piecesOf(content) : content) {
      yield piece;
      sent += piece.length;
      onSent?.(sent);
    }
  }
  const headers: Record<string, string> = size === undefined ? {} : { 'content-length': String(size) };
  return {
    method: 'PUT',
    headers,
    body: counted() as unknown as BodyInit,
    duplex: 'half',
    // With any other setting, Node 20 keeps the whole stream in memory to be able to send it again.
    redirect: 'error',
  } as const;
}

function putRequest(content: Parameters<PutImpl>[1], options: PutOptions) {
  const request = uploadRequest(content, options.size, options.onProgress);
  const headers = { ...request.headers, 'content-type': options.contentType || 'application/octet-stream' };
  return { ...request, headers, signal: options.abortSignal };
}

interface ObjectStoreOptions {
  /** The common end of the store's host names, such as ".files.example.com". Empty when there is no store. */
  hostSuffix: string;
  /** The address to which requests are really sent during development, after the original one was checked. */
  devUrl?: string;
  fetchImpl?: typeof fetch;
}

export function createObjectStore({ hostSuffix, devUrl = '', fetchImpl = fetch }: ObjectStoreOptions) {
  const suffix = hostSuffix
    .trim()
    .toLowerCase()
    .replace(/^\.?(?=.)/, '.');
  const devOrigin = URL.canParse(devUrl) ? new URL(devUrl).origin : null;

  function isResultUrl(value: unknown): value is string {
    if (!suffix || typeof value !== 'string' || value.length > MAX_URL_LENGTH || !URL.canParse(value))
      return false;
    const { protocol, username, password, port, hostname } = new URL(value);
    const isPlain = protocol === 'https:' && !username && !password && !port;
    return isPlain && hostname.endsWith(suffix) && /^[a-z0-9-]+$/.test(hostname.slice(0, -suffix.length));
  }

  function storeFetch(address: string, init: RequestInit): Promise<Response> {
    const { pathname, search } = new URL(address);
    return fetchImpl(devOrigin ? devOrigin + pathname + search : address, init);
  }

  const put: PutImpl = async (pathname, content, options) => {
    const request = putRequest(content, options);
    const path = pathname.split('/').map(encodeURIComponent).join('/');
    const headers = {
      ...request.headers,
      authorization: `Bearer ${options.token}`,
      'x-access': options.access,
    };
    const response = await storeFetch(`https://upload${suffix}/${path}`, { ...request, headers });
    const { url } = asRecord(jsonOf(await readCapped(response, MAX_ANSWER_BYTES))) ?? {};
    if (!response.ok || typeof url !== 'string') throw new Error(`object store put: ${response.status}`);
    return { url };
  };

  return { suffix, isResultUrl, storeFetch, put: suffix ? put : null };
}

/** Uploads files to a development server instead of the store. */
export const createDevPut =
  (serverBaseUrl: string, suffix: string): PutImpl =>
  async (pathname, content, options) => {
    const folders = pathname.split('/').map((part) => part.replace(/[^\w-]/g, '-'));
    const name = `${folders.pop()}-${randomUUID().slice(0, 8)}`;
    const address = `${serverBaseUrl.replace(/\/$/, '')}/fake-blob/${name}`;
    const response = await fetch(address, withAppHeaders(putRequest(content, options)));
    await response.body?.cancel();
    if (!response.ok) throw new Error('fake blob put');
    return { url: `https://dev${suffix}/${[...folders, name].join('/')}` };
  };
