import type { ServerAddress } from '#server/orders/server-paths.ts';
import type { OwnServer, ServerCall } from '#server/own-server.ts';
import { asRecord } from '#shared/record.ts';

const TIMEOUT_MS = 30_000;

export interface Reply {
  status: number;
  /** Null when the answer was too long or no JSON. */
  body: unknown;
  fields: Record<string, unknown>;
}

interface CallOptions extends Pick<ServerCall, 'maxBytes' | 'wish' | 'onlyOpen'> {
  timeoutMs?: number;
  token?: string;
}

/** Returns null when the server certainly hasn't got the request. */
export type ChurchCall = (
  path: ServerAddress,
  json?: unknown,
  options?: CallOptions,
) => Promise<Reply | null>;

/** Sends every request once, with the user's token, and follows no redirects. */
export function createChurchCall(server: Pick<OwnServer, 'call'>): ChurchCall {
  return async (path, json, { timeoutMs = TIMEOUT_MS, token, ...options } = {}) => {
    const answer = await server.call({
      path,
      json,
      headers: { 'content-type': 'application/json' },
      bearer: token ? { token } : 'required',
      redirect: 'manual',
      timeoutMs,
      ...options,
    });
    // Nothing was sent, but not for want of a connection.
    if (answer.kind === 'no-space') return { status: 507, body: null, fields: { error: 'space' } };
    if (answer.kind === 'not-open') return { status: 410, body: null, fields: { error: 'gone' } };
    // As if a gateway had given up on the server.
    if (answer.kind === 'unanswered' || answer.isComing) return { status: 504, body: null, fields: {} };
    if (answer.kind === 'too-big' || answer.kind === 'malformed')
      return { status: 200, body: null, fields: {} };
    if (!('status' in answer) || (answer.status >= 300 && answer.status < 400)) return null;
    const { status, body = null } = answer;
    return { status, body, fields: asRecord(body) ?? {} };
  };
}

export const isRefusal = (reply: Reply | null, status: number, error: string) =>
  reply?.status === status && reply.fields.error === error;

export const isSignInGone = (reply: Reply | null) =>
  reply?.status === 401 || isRefusal(reply, 403, 'church_account');
