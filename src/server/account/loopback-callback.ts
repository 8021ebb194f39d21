import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type ResultKind, resultPageHeaders, resultPageHtml } from './result-page.ts';

const LOGIN_TIMEOUT_MS = 300_000;
/** How long the browser waits for the result of the sign-in, in milliseconds. */
const RESULT_HOLD_MS = 20_000;
const ORIGIN = 'http://127.0.0.1';

export interface LoopbackOptions {
  productName: string;
  /** Called with a short code for the log, which never contains anything from the browser. */
  log(code: string): void;
  timeoutMs?: number;
  holdMs?: number;
}

/** Why the browser's request is invalid; null when it is valid. */
function faultOf(query: URLSearchParams, state: string): string | null {
  if (query.get('state') !== state) return 'state';
  if (query.has('error') || query.has('error_code')) {
    const code = query.get('error_code') || query.get('error') || '';
    return `provider ${/^\w{1,40}$/.test(code) ? code : 'other'}`;
  }
  return query.get('code') ? null : 'no-code';
}

export type Loopback = Awaited<ReturnType<typeof startLoopbackCallback>>;

/** Waits on this computer for the code of a single sign-in. Rejects when no port can be opened. */
export async function startLoopbackCallback(options: LoopbackOptions) {
  const { productName, log, timeoutMs = LOGIN_TIMEOUT_MS, holdMs = RESULT_HOLD_MS } = options;
  const state = randomBytes(24).toString('hex');
  const server = createServer();
  await once(server.listen(0, '127.0.0.1'), 'listening');

  let settle: ((code: string | null) => void) | null = null;
  const waitForCode = new Promise<string | null>((done) => {
    settle = done;
  });
  let held: { response: ServerResponse; timer: NodeJS.Timeout } | null = null;
  const timer = setTimeout(close, timeoutMs);

  function show(response: ServerResponse, status: number, kind: ResultKind): void {
    response.writeHead(status, resultPageHeaders()).end(resultPageHtml(kind, productName));
  }

  function stopListening(code: string | null): void {
    if (!settle) return;
    settle(code);
    settle = null;
    clearTimeout(timer);
    server.close();
  }

  /** Answers the browser. Further calls have no effect. */
  function respond(kind: ResultKind): void {
    if (!held) return;
    clearTimeout(held.timer);
    show(held.response, 200, kind);
    held = null;
  }

  function close(): void {
    stopListening(null);
    respond('pending');
  }

  function giveUpHolding(): void {
    log('hold');
    respond('pending');
  }

  server.on('request', ({ url: target = '' }, response) => {
    const url = URL.canParse(target, ORIGIN) ? new URL(target, ORIGIN) : null;
    if (url?.pathname !== '/callback') return void response.writeHead(404).end();
    if (!settle) return void response.writeHead(410).end();
    const fault = faultOf(url.searchParams, state);
    if (fault) {
      log(fault);
      show(response, 400, 'fail');
      // Any program or web page can call this address. Only the answer to this very sign-in may end it.
      if (fault === 'state') return;
    } else held = { response, timer: setTimeout(giveUpHolding, holdMs) };
    stopListening(fault ? null : url.searchParams.get('code'));
  });

  const redirectTo = `${ORIGIN}:${(server.address() as AddressInfo).port}/callback`;
  return { redirectTo, state, waitForCode, respond, close };
}
