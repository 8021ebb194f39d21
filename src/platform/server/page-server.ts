import { randomBytes, randomInt } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { resolve } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { type WebSocket, WebSocketServer } from 'ws';
import { replaceFile } from '#kit/atomic-file.ts';
import { parseByteRange } from '#kit/byte-range.ts';
import { isPathInside } from '#kit/path-inside.ts';
import type { MediaHandler } from '../types.ts';
import { contentTypeOf } from './content-types.ts';
import { pagePolicy } from './page-policy.ts';

const HOST = '127.0.0.1';
/** The range of ports to try. It lies below the ports that systems assign automatically. */
const PORTS = [21_000, 31_000] as const;
const COOKIE = 'desktop';
const MEDIA = '/media/';
const SOCKET = '/socket';
/** The largest message. A page may send a whole project with its pictures. */
const MAX_MESSAGE_BYTES = 1024 * 1024 * 1024;

/** A window that the server delivers files to. */
export interface Guest {
  /** The development server that provides the page's files instead of the application's folder. */
  devOrigin?: string;
  /** Serves media for this window. The window then gets nothing else from the server. */
  media?: MediaHandler;
  /**
   * Returns true once for each load that the core started or allowed. The window's secret alone isn't enough to get a
   * document.
   */
  claimLoad(): boolean;
  /** The markup for the beginning of a document's head. `token` lets the document open each of its connections once. */
  head(token: string): Promise<string>;
  connect(socket: WebSocket, lane: string, url: string): void;
}

interface Admitted {
  guest: Guest;
  documents: Map<string, { url: string; lanes: Set<string> }>;
}

interface PageServerOptions {
  appDir: string;
  /** The file with the last port. The browser finds what it has cached of the page only at the same one. */
  portFile: string;
  lanes: readonly string[];
  media: () => MediaHandler | null;
}

export type PageServer = Awaited<ReturnType<typeof startPageServer>>;

/**
 * Serves page files, media and message sockets to the windows of this run. Any program or web page on this computer can
 * reach the port, so each request must contain a window's secret and come from its page.
 */
export async function startPageServer({ appDir, portFile, lanes, media }: PageServerOptions) {
  const admitted = new Map<string, Admitted>();
  const server = createServer((request, response) => {
    answer(request, response).catch(() => response.destroy());
  });
  const sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE_BYTES });
  await listen();
  const { port } = server.address() as AddressInfo;
  const host = `${HOST}:${port}`;
  const origin = `http://${host}`;
  let opening = { host: '', html: '' };

  async function listen(): Promise<void> {
    const last = Number(await readFile(portFile, 'utf8').catch(() => ''));
    const fresh = Array.from({ length: 20 }, () => randomInt(...PORTS));
    for (const port of [...(last ? [last] : []), ...fresh]) {
      try {
        await new Promise<void>((done, failed) => {
          server.once('error', failed).listen(port, HOST, () => {
            server.off('error', failed);
            done();
          });
        });
      } catch {
        // Another program uses this port now, so the next one is tried.
        continue;
      }
      if (port !== last) await replaceFile(portFile, String(port)).catch(() => {});
      return;
    }
    throw new Error('No port is free');
  }

  function admit(request: IncomingMessage): Admitted | null {
    const site = request.headers['sec-fetch-site'];
    if (request.headers.host !== host || (site && site !== 'none' && site !== 'same-origin')) return null;
    const secret = new RegExp(`(?:^|; )${COOKIE}=([\\w-]+)`).exec(request.headers.cookie ?? '')?.[1];
    return (secret && admitted.get(secret)) || null;
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (request.headers.host === opening.host) {
      response.writeHead(200, { 'Content-Type': contentTypeOf('page.html') }).end(opening.html);
      return;
    }
    const entry = admit(request);
    if (!entry) return end(response, 403);
    const url = request.url ?? '/';
    if (url.startsWith(MEDIA)) return answerMedia(entry.guest.media ?? media(), request, response);
    if (entry.guest.media) return end(response, 404);
    if (request.method !== 'GET' && request.method !== 'HEAD') return end(response, 405);
    const { devOrigin } = entry.guest;
    response.setHeader('Content-Security-Policy', pagePolicy(devOrigin));
    const file = await (devOrigin ? fetchFile(devOrigin + url, request) : openFile(pathOf(url), request));
    if (request.headers['sec-fetch-dest'] !== 'document' || !file.type.startsWith('text/html')) {
      response.writeHead(file.status, { 'Content-Type': file.type, ...file.headers });
      return file.body ? pipeline(file.body, response) : void response.end();
    }

    if (!entry.guest.claimLoad()) {
      file.body?.destroy();
      return end(response, 403);
    }
    const token = randomBytes(16).toString('base64url');
    // Only the newest document of a window may connect.
    entry.documents.clear();
    entry.documents.set(token, { url: origin + url, lanes: new Set(lanes) });
    const chunks: Buffer[] = [];
    for await (const chunk of file.body ?? []) chunks.push(Buffer.from(chunk));
    const html = Buffer.concat(chunks).toString('utf8');
    const head = await entry.guest.head(token);
    response.writeHead(file.status, {
      'Content-Type': contentTypeOf('page.html'),
      'Cache-Control': 'no-store',
    });
    // The scripts are added after the page's title and colours, because the window shows only an address on white until
    // these are read. They must come before a content policy of the page, which would apply to them.
    const at = html.search(/<script|<\/head|<meta\s[^>]*http-equiv/i);
    response.end(at < 0 ? head + html : html.slice(0, at) + head + html.slice(at));
  }

  /** The path in the application's folder for an address; empty when it lies outside. */
  function pathOf(url: string): string {
    const path = resolve(appDir, `.${decodeURIComponent(new URL(url, origin).pathname)}`);
    return isPathInside(appDir, path) ? path : '';
  }

  async function openFile(path: string, request: IncomingMessage) {
    const info = await stat(path).catch(() => null);
    if (!info?.isFile()) return { status: 404, type: 'text/plain', headers: {}, body: null };
    const type = contentTypeOf(path);
    // Lets the browser cache unchanged files, together with their compiled code.
    const headers = { 'Cache-Control': 'no-cache', ETag: `"${info.size}-${info.mtimeMs}"` };
    if (request.headers['if-none-match'] === headers.ETag) return { status: 304, type, headers, body: null };
    // Without range requests the browser wouldn't start or loop the page's small videos.
    const ranged = { ...headers, 'Accept-Ranges': 'bytes' };
    const range = parseByteRange(request.headers.range ?? null, info.size);
    if (!range) return { status: 200, type, headers: ranged, body: createReadStream(path) };
    const part = {
      'Content-Range': `bytes ${range.start}-${range.end}/${info.size}`,
      'Content-Length': range.end - range.start + 1,
    };
    return { status: 206, type, headers: { ...ranged, ...part }, body: createReadStream(path, range) };
  }

  async function fetchFile(url: string, request: IncomingMessage) {
    const answer = await fetch(url, { headers: { accept: request.headers.accept ?? '*/*' } });
    return {
      status: answer.status,
      type: answer.headers.get('content-type') ?? 'application/octet-stream',
      headers: { 'Cache-Control': 'no-store' },
      body: answer.body && Readable.fromWeb(answer.body as import('node:stream/web').ReadableStream),
    };
  }

  async function answerMedia(
    handler: MediaHandler | null,
    request: IncomingMessage,
    response: ServerResponse,
  ) {
    if (!handler) return end(response, 404);
    const dropped = new AbortController();
    response.once('close', () => {
      if (!response.writableFinished) dropped.abort();
    });
    const { status, headers, body } = await handler({
      url: `qx-media://${request.url!.slice(MEDIA.length)}`,
      method: request.method ?? 'GET',
      headers: new Headers(Object.entries(request.headers).map(([name, value]) => [name, String(value)])),
      signal: dropped.signal,
    });
    response.writeHead(status, headers);
    if (!(body instanceof Readable)) return void response.end(body ?? undefined);
    if (request.method === 'HEAD') {
      body.destroy();
      return void response.end();
    }
    // When reading fails, the connection is closed, so that the page doesn't take the part for the whole file.
    await pipeline(body, response);
  }

  server.on('upgrade', (request, socket, head) => {
    // After the upgrade the server no longer handles this socket's errors.
    socket.on('error', () => socket.destroy());
    const address = request.url ?? '/';
    const url = new URL(URL.canParse(address, origin) ? address : '/', origin);
    const entry = request.headers.origin === origin && url.pathname === SOCKET ? admit(request) : null;
    const lane = url.searchParams.get('lane') ?? '';
    const document = entry?.documents.get(url.searchParams.get('token') ?? '');
    if (!entry || !document?.lanes.delete(lane)) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n', () => socket.destroy());
      return;
    }
    sockets.handleUpgrade(request, socket, head, (open) => entry.guest.connect(open, lane, document.url));
  });

  return {
    origin,
    /**
     * Returns the address of a first page that the window shows until the real one can load. The address isn't secret
     * and gives access to nothing. The title bar and a Wayland dock show its host name.
     */
    open(hostname: string, html: string): string {
      opening = { host: `${hostname}:${port}`, html };
      return `http://${opening.host}/`;
    },
    /** Registers a window. Its browser then sends the secret as a cookie with every request. */
    admit(guest: Guest) {
      const secret = randomBytes(32).toString('base64url');
      admitted.set(secret, { guest, documents: new Map() });
      return {
        cookie: { name: COOKIE, value: secret, url: origin, httpOnly: true, sameSite: 'Strict' as const },
        leave: () => void admitted.delete(secret),
      };
    },
    close(): void {
      server.close();
      server.closeAllConnections();
      for (const socket of sockets.clients) socket.terminate();
    },
  };
}

function end(response: ServerResponse, status: number): void {
  response.writeHead(status, { 'Content-Type': 'text/plain' }).end();
}
