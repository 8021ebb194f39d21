import type { OwnServer } from '#server/own-server.ts';
import { asRecord } from '#shared/record.ts';
import { CHANNEL_TITLE_MAX } from '../fetched-fields.ts';
import { cleanText, isChannelId } from './watch-rules.ts';

const RESOLVE_TIMEOUT_MS = 15_000;
const HEALTH_KEEP_MS = 5 * 60_000;
const MAX_REPLY_BYTES = 16 * 1024;

export type Resolved =
  | { ok: true; channel: { id: string; title: string } }
  | { ok: false; reason: 'login' | 'not_found' | 'limit' | 'failed' };

const FAILED: Resolved = { ok: false, reason: 'failed' };

function refusalOf(status: number, error: unknown): Resolved {
  if (status === 401) return { ok: false, reason: 'login' };
  if (status === 429 && error === 'limit') return { ok: false, reason: 'limit' };
  return status === 404 && error === 'not_found' ? { ok: false, reason: 'not_found' } : FAILED;
}

/** Asks the server which channel has a given @handle. */
export function createResolver(server: Pick<OwnServer, 'isConfigured' | 'accessToken' | 'health' | 'call'>) {
  return async (handle: string): Promise<Resolved> => {
    if (!server.isConfigured) return FAILED;
    const token = await server.accessToken();
    if (!token) return { ok: false, reason: 'login' };
    // A server without this feature would answer with a complete analysis of the channel.
    const health = await server.health({ keepMs: HEALTH_KEEP_MS, failKeepMs: 0 });
    if (health?.channelResolve !== true) return FAILED;

    const answer = await server.call({
      path: '/api/channel',
      bearer: { token },
      json: { channel: handle, language: 'ko', resolveOnly: true },
      timeoutMs: RESOLVE_TIMEOUT_MS,
      maxBytes: MAX_REPLY_BYTES,
    });
    if (answer.kind === 'refused') return refusalOf(answer.status, asRecord(answer.body)?.error);
    const { channel, ...others } = (answer.kind === 'ok' && asRecord(answer.body)) || {};
    const { id, title } = asRecord(channel) ?? {};
    if (Object.keys(others).length > 0 || !isChannelId(id) || typeof title !== 'string') return FAILED;
    return { ok: true, channel: { id, title: cleanText(title, CHANNEL_TITLE_MAX) } };
  };
}
