/**
 * Calls the server; no other code does. A client gets `core.server`, and translates the answer's `kind` to its own
 * reasons:
 *
 *     const answer = await server.call({ path: '/api/copy', json: request, bearer: 'required', timeoutMs: 60_000 });
 *     if (answer.kind !== 'ok') return failed(answer.kind === 'no-token' ? 'auth' : 'network');
 */
import { createCoalescer } from '#kit/coalescer.ts';
import { asRecord } from '#shared/record.ts';
import { isSecureUrl, subjectOf } from './account/server-token.ts';
import { withAppHeaders } from './app-headers.ts';
import { type CallLimits, type HttpAnswer, httpCall } from './http-call.ts';
import type { ServerAddress } from './orders/server-paths.ts';

const HEALTH_TIMEOUT_MS = 5000;

export interface ServerCall extends CallLimits {
  path: ServerAddress;
  /** The default is POST for a request with content, and GET otherwise. */
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  /**
   * Whether the user's token is sent. A client that must know which account it belongs to can pass the token itself.
   */
  bearer: 'required' | 'optional' | 'none' | { token: string | null };
  /** The user who has asked for it. No token of anybody else is sent, who would pay for it. */
  payer?: string;
  json?: unknown;
  /** The content when it isn't JSON. Its type must be set in `headers`. */
  body?: BodyInit;
  headers?: Record<string, string>;
  /**
   * Treats a redirect as a refusal. Only with this setting does "never-sent" prove that no server received the request.
   */
  redirect?: 'manual';
  /** Only repeats an order that is still open, and never sends a new one. */
  onlyOpen?: boolean;
  /** What tells this wish from others, when the same one can be sent with other content. */
  wish?: unknown;
  /** Where the result belongs. One that comes without another press is laid there (`ledger.layWith`). */
  place?: unknown;
}

export type ServerAnswer = (
  | HttpAnswer
  /** With "no-space", the order couldn't be written to the disk. With "not-open", it has ended. Nothing was sent. */
  | { kind: 'no-server' | 'no-token' | 'no-space' | 'not-open' }
) & {
  /** The id under which the ledger has sent an order. */
  requestId?: string;
  /** When the order was first sent, in milliseconds. */
  orderedAt?: number;
  /** Only the answer to an order was lost. Its result may still come. */
  isComing?: true;
  /** What an order's answer said line by line. */
  lines?: unknown[];
  /**
   * Ends the order of an answer that its caller stores himself. He calls this once the answer is stored or turns out to
   * be of no use. Until then, also after a power cut, the same wish gets it again.
   */
  settle?(): Promise<void>;
};

/** For callers that report a full disk by the error of a failed write, when the answer's kind is "no-space". */
export const noSpaceError = () => new Error('ENOSPC: no space for an order');

/** How old a status report, or a failure to get one, may be. With 0 for both the server is always asked. */
export interface HealthKeep {
  keepMs: number;
  failKeepMs: number;
}

/** The server's status report. */
export interface Health extends Record<string, unknown> {
  features: unknown[];
}

export interface OwnServerOptions {
  /**
   * The server's address. Empty when there is no server, or when the connection to another computer would be
   * unencrypted and reveal the token.
   */
  baseUrl: string;
  /** Null while nobody is signed in. A token that the server has `refused` is renewed. */
  getAccessToken(refused?: string): Promise<string | null>;
  fetchImpl?: typeof fetch;
  now?: () => number;
}

/**
 * Whether an answer comes from something in between, such as a web filter, the sign-in page of a Wi-Fi or a gateway. Our
 * server never answers with a page.
 */
const isForeign = (answer: HttpAnswer) =>
  (answer.kind === 'malformed' || (answer.kind === 'refused' && answer.body === undefined)) &&
  (answer.headers.get('content-type') ?? '').includes('html');

export type OwnServer = ReturnType<typeof createOwnServer>;

export function createOwnServer({ fetchImpl = fetch, now = Date.now, ...options }: OwnServerOptions) {
  const baseUrl = isSecureUrl(options.baseUrl) ? options.baseUrl.replace(/\/$/, '') : '';
  const accessToken = async () => (baseUrl && (await options.getAccessToken().catch(() => null))) || null;

  /** Renewing the token can take half a minute, so an aborted call stops waiting for it. */
  const tokenUnlessStopped = (signal?: AbortSignal) =>
    new Promise<string | null>((done) => {
      const stop = () => done(null);
      if (signal?.aborted) return stop();
      signal?.addEventListener('abort', stop, { once: true });
      void accessToken().then((token) => {
        signal?.removeEventListener('abort', stop);
        done(token);
      });
    });

  async function call(asked: ServerCall): Promise<ServerAnswer> {
    const { path, bearer, json, signal, redirect } = asked;
    if (!baseUrl) return { kind: 'no-server' };
    const headers = { ...asked.headers };
    let token: string | null = null;
    if (bearer !== 'none') {
      token = typeof bearer === 'object' ? bearer.token : await tokenUnlessStopped(signal);
      // Renewing it may have taken so long that somebody else has signed in.
      if (asked.payer && token && (subjectOf(token) ?? asked.payer) !== asked.payer)
        return { kind: 'no-token' };
      if (token) headers.authorization = `Bearer ${token}`;
      else if (bearer !== 'optional') return { kind: signal?.aborted ? 'stopped' : 'no-token' };
    }
    let { body } = asked;
    if (json !== undefined) {
      headers['content-type'] = 'application/json';
      try {
        body = JSON.stringify(json);
      } catch {
        return { kind: 'never-sent' };
      }
    }
    const method = asked.method ?? (body === undefined ? 'GET' : 'POST');
    const send = async (): Promise<HttpAnswer> => {
      const init = withAppHeaders({ method, headers, body, redirect });
      const answer = await httpCall(fetchImpl, baseUrl + path, init, asked);
      return isForeign(answer) ? { kind: 'unanswered', timedOut: false } : answer;
    };
    const answer = await send();
    if (answer.kind !== 'refused' || answer.status !== 401 || !token) return answer;
    const renewed = await options.getAccessToken(token).catch(() => null);
    if (!renewed || renewed === token || subjectOf(renewed) !== subjectOf(token) || signal?.aborted)
      return answer;
    headers.authorization = `Bearer ${renewed}`;
    return send();
  }

  let answered: { health: Health; at: number } | null = null;
  let failedAt: number | null = null;
  const askHealth = createCoalescer(async (): Promise<Health | null> => {
    const answer = await call({ path: '/api/health', bearer: 'none', timeoutMs: HEALTH_TIMEOUT_MS });
    const told = answer.kind === 'ok' ? asRecord(answer.body) : null;
    failedAt = told ? null : now();
    if (!told) return null;
    answered = {
      health: { ...told, features: Array.isArray(told.features) ? told.features : [] },
      at: now(),
    };
    return answered.health;
  });

  return {
    isConfigured: baseUrl !== '',
    /** The user's token. Null when signed out, and when there is no server. */
    accessToken,
    /** Sends a request. Never rejects. */
    call,

    /** The server's status report; null when no answer came. All clients share the same request. */
    async health({ keepMs, failKeepMs }: HealthKeep): Promise<Health | null> {
      if (answered && now() - answered.at < keepMs) return answered.health;
      return failedAt !== null && now() - failedAt < failKeepMs ? null : askHealth();
    },
    /** Called when a feature is missing that the status report promised, so that the report is read again. */
    forgetHealth(): void {
      answered = null;
      failedAt = null;
    },
  };
}
