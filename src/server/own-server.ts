/**
 * The one way to call the own server. A client takes `core.server` and maps the answer's `kind` to its own reasons:
 *
 *     const answer = await server.call({ path: '/api/copy', json: request, bearer: 'required', timeoutMs: 60_000 });
 *     if (answer.kind !== 'ok') return failed(answer.kind === 'no-token' ? 'auth' : 'network');
 */
import { createCoalescer } from '#kit/coalescer.ts';
import { asRecord } from '#shared/record.ts';
import { isSecureUrl } from './account/server-token.ts';
import { withAppHeaders } from './app-headers.ts';
import { type CallLimits, type HttpAnswer, httpCall } from './http-call.ts';

const HEALTH_TIMEOUT_MS = 5000;

export interface ServerCall extends CallLimits {
  /** From its first slash on, with its query. */
  path: string;
  /** POST where something is sent, else GET. */
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  /** A client that must know whose token goes out asks for it first, and gives it here. */
  bearer: 'required' | 'optional' | 'none' | { token: string | null };
  json?: unknown;
  /** What is sent in place of JSON; its type goes into `headers`. */
  body?: BodyInit;
  headers?: Record<string, string>;
  /** A redirect is answered as a refusal. Only then does "never-sent" prove that nothing arrived. */
  redirect?: 'manual';
}

export type ServerAnswer = HttpAnswer | { kind: 'no-server' | 'no-token' };

/** How old an outcome may be for the client that asks. With 0 for both, the server is asked. */
export interface HealthKeep {
  keepMs: number;
  failKeepMs: number;
}

/** What the server tells of itself. */
export interface Health extends Record<string, unknown> {
  features: unknown[];
}

export interface OwnServerOptions {
  /** Empty where there is no server. Plain http to another machine counts as none: it would show the token. */
  baseUrl: string;
  /** Null while nobody is signed in. */
  getAccessToken(): Promise<string | null>;
  fetchImpl?: typeof fetch;
  now?: () => number;
}

export type OwnServer = ReturnType<typeof createOwnServer>;

export function createOwnServer({ fetchImpl = fetch, now = Date.now, ...options }: OwnServerOptions) {
  const baseUrl = isSecureUrl(options.baseUrl) ? options.baseUrl.replace(/\/$/, '') : '';
  const accessToken = async () => (baseUrl && (await options.getAccessToken().catch(() => null))) || null;

  /** A renewal can take half a minute, and whoever stops shall not wait for it. */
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
    if (bearer !== 'none') {
      const token = typeof bearer === 'object' ? bearer.token : await tokenUnlessStopped(signal);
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
    return httpCall(fetchImpl, baseUrl + path, withAppHeaders({ method, headers, body, redirect }), asked);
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
    /** Null without a server, too. */
    accessToken,
    /** Never fails. */
    call,

    /** Null without an answer. All clients share one request and its outcome. */
    async health({ keepMs, failKeepMs }: HealthKeep): Promise<Health | null> {
      if (answered && now() - answered.at < keepMs) return answered.health;
      return failedAt !== null && now() - failedAt < failKeepMs ? null : askHealth();
    },
    /** For a client that finds a feature gone which the server had told of. */
    forgetHealth(): void {
      answered = null;
      failedAt = null;
    },
  };
}
