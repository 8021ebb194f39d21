/**
 * Sends all requests to the server's publishing functions, and knows the names of the features that the server may
 * have.
 */
import type { ServerAddress } from '#server/orders/server-paths.ts';
import type { OwnServer } from '#server/own-server.ts';
import { asRecord } from '#shared/record.ts';

const TIMEOUT_MS = 65_000;
const HEALTH_TIMEOUT_MS = 6000;
const SUPPORT_CACHE_MS = 5 * 60_000;
/** The largest response. A list of jobs contains the texts of all posts. */
const MAX_ANSWER_BYTES = 16 * 1024 * 1024;

export interface Outcome {
  /** The HTTP status; 0 when no answer came. */
  status: number;
  /** The response. Empty unless the request succeeded. */
  body: Record<string, unknown>;
  /** "lost" means that the request may have arrived. */
  failure?: 'unreached' | 'lost';
  /** The server's code for refusing the request. */
  error?: string;
}

export interface GatewayOptions {
  server: Pick<OwnServer, 'call'>;
  timeoutMs?: number;
  now?: () => number;
}

export const textsIn = (list: unknown): string[] | undefined =>
  Array.isArray(list) ? list.filter((member) => typeof member === 'string') : undefined;

export type Gateway = ReturnType<typeof createGateway>;

export function createGateway({ server, timeoutMs = TIMEOUT_MS, now = Date.now }: GatewayOptions) {
  let known: { features: string[]; at: number } | null = null;

  return {
    /**
     * Sends a request; without `json` it is a GET. Never rejects and sends only once. Redirects aren't followed, since
     * they would hide that the request had arrived.
     */
    async request(path: ServerAddress, json?: object): Promise<Outcome> {
      const answer = await server.call({
        path,
        json,
        headers: { 'content-type': 'application/json' },
        bearer: 'required',
        redirect: 'manual',
        timeoutMs,
        maxBytes: MAX_ANSWER_BYTES,
      });
      if (answer.kind === 'ok') return { status: answer.status, body: asRecord(answer.body) ?? {} };
      if (answer.kind !== 'refused') {
        const isUnreached = ['no-server', 'no-token', 'never-sent'].includes(answer.kind);
        return { status: 0, body: {}, failure: isUnreached ? 'unreached' : 'lost' };
      }
      // After a 404 the features are read again, because a new version of the server may be running.
      if (answer.status === 404) known = null;
      const error = asRecord(answer.body)?.error;
      return { status: answer.status, body: {}, error: typeof error === 'string' ? error : undefined };
    },

    /**
     * The server's features. The shared status report isn't used here, because it can't distinguish an older server
     * from one that is down.
     */
    async features({ fresh = false } = {}): Promise<{ ok: true; features: string[]; unknown?: true }> {
      if (known && !fresh && now() - known.at < SUPPORT_CACHE_MS)
        return { ok: true, features: known.features };
      const answer = await server.call({ path: '/api/health', bearer: 'none', timeoutMs: HEALTH_TIMEOUT_MS });
      if (answer.kind === 'ok') {
        known = { features: textsIn(asRecord(answer.body)?.features) ?? [], at: now() };
        return { ok: true, features: known.features };
      }
      const hasNone = answer.kind === 'no-server' || (answer.kind === 'refused' && answer.status < 500);
      return hasNone ? { ok: true, features: [] } : { ok: true, features: [], unknown: true };
    },
  };
}
