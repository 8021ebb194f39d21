import type { OwnServer } from '#server/own-server.ts';
import { failed } from '#shared/answer.ts';
import { HEALTH_KEEP } from '../health-keep.ts';
import { isJobId, JOBS_MAX, myStatsResultOf } from './stat-records.ts';

/** Longer than the server's own limit of 25 s, so that its answer isn't lost. */
const MY_STATS_CLIENT_TIMEOUT_MS = 30_000;
const STATUS_REASONS: Record<number, string> = {
  400: 'invalid',
  401: 'auth',
  404: 'unavailable',
  413: 'invalid',
  429: 'limit',
  503: 'unavailable',
};

export type MyStatsClient = ReturnType<typeof createMyStatsClient>;

export const createMyStatsClient = (server: OwnServer) => ({
  supported: async () => (await server.health(HEALTH_KEEP))?.features.includes('my-stats') === true,

  async fetch(ids: readonly string[]) {
    const jobIds = [...new Set(ids.filter(isJobId))].slice(0, JOBS_MAX);
    if (jobIds.length === 0) return failed('invalid');
    const answer = await server.call({
      path: '/api/my-stats',
      bearer: 'required',
      json: { jobIds },
      timeoutMs: MY_STATS_CLIENT_TIMEOUT_MS,
      maxBytes: 256 * 1024,
    });
    if (answer.kind === 'no-token') return failed('auth');
    if (answer.kind === 'too-big') return failed('failed');
    if (answer.kind === 'refused') return failed(STATUS_REASONS[answer.status] ?? 'failed');
    if (answer.kind !== 'ok') return failed('unavailable');
    const result = answer.status === 200 && myStatsResultOf(answer.body);
    return result ? { ok: true as const, result } : failed('failed');
  },
});
