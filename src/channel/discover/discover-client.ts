/*
 * Turns the page's search requests into calls to the server, and the replies into results or
 * reasons for failure. Each payload is checked first, then the server's features are read, and
 * only then is the call sent. The features decide which filters are sent and which flags the
 * answer carries. Popular videos are asked for without a token, while the searches for videos and
 * channels require one.
 */
import type { OwnServer, ServerCall } from '#server/own-server.ts';
import { failed } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import { HEALTH_KEEP } from '../health-keep.ts';
import { pickChannels, pickPopular, pickSearch } from './discover-request.ts';
import type { DiscoverAnswer, DiscoverFilters } from './requests.ts';

const PATH = '/api/discover';
/**
 * A refusal with another status, such as 502, becomes 'unavailable'.
 */
const STATUS_REASONS: Record<number, string> = { 400: 'invalid', 401: 'auth', 404: 'off', 429: 'limit' };

type Call = Pick<ServerCall, 'path' | 'bearer' | 'json'>;

export type DiscoverClient = ReturnType<typeof createDiscoverClient>;

export function createDiscoverClient(server: OwnServer) {
  /** The features that the server offers; null when it doesn't answer. */
  const offered = async () => (await server.health(HEALTH_KEEP))?.features ?? null;

  async function send(call: Call): Promise<DiscoverAnswer> {
    const answer = await server.call({ ...call, timeoutMs: 20_000, maxBytes: 256 * 1024 });
    if (answer.kind === 'no-token') return failed('auth');
    if (answer.kind === 'too-big' || answer.kind === 'malformed') return failed('failed');
    if (answer.kind === 'refused') {
      // Status 429 has two meanings. With the error 'daily' in the body the day's allowance is
      // used up, and without it the reason is 'limit'.
      const isDaily = answer.status === 429 && asRecord(answer.body)?.error === 'daily';
      return failed(isDaily ? 'daily' : (STATUS_REASONS[answer.status] ?? 'unavailable'));
    }
    if (answer.kind !== 'ok') return failed('unavailable');
    const result = asRecord(answer.body);
    // A successful status isn't enough: a body without a list of items counts as failed.
    return result && Array.isArray(result.items) ? { ok: true, result } : failed('failed');
  }

  /** Searches for videos. Filters that the server doesn't support are left out, and the result says so. */
  async function askVideos(
    request: DiscoverFilters | null,
    callOf: (adapted: DiscoverFilters, features: unknown[]) => Call,
  ): Promise<DiscoverAnswer> {
    if (!request) return failed('invalid');
    const features = await offered();
    // No answer about features means 'unavailable', while an answer without 'discover' means
    // 'off'.
    if (!features?.includes('discover')) return failed(features ? 'off' : 'unavailable');
    const reuse = features.includes('discover-license');
    const long = features.includes('discover-long');
    // The undefined values replace those of the request. If the server offers 'discover-license'
    // but not 'discover-long', the licence stays and length and language are dropped.
    const adapted = {
      ...request,
      ...(!reuse && { license: undefined }),
      ...(!long && { length: undefined, lang: undefined }),
    };
    const answer = await send(callOf(adapted, features));
    if (!answer.ok) return answer;
    // The flags look at the original request, not the adapted one. So `reuse: false` tells the
    // page that a licence filter was wanted but not applied.
    return {
      ...answer,
      ...(request.license && { reuse }),
      ...((long || request.length || request.lang) && { long }),
      ...(features.includes('discover-channels') && { channels: true }),
    };
  }

  return {
    popular: (payload: unknown) =>
      askVideos(pickPopular(payload), (request, features) => {
        // The request here is already adapted, so without support for licences the period is
        // dropped too.
        const period = request.license && features.includes('discover-popular-cc') && request.period;
        const fields = Object.entries({ kind: 'popular', ...request, period });
        // Removes undefined and false values, which would otherwise be sent as words. Category '0'
        // is a non-empty string and stays.
        const query = new URLSearchParams(fields.filter(([, value]) => value) as [string, string][]);
        // These results are the same for everyone. Without a token, a shared cache can answer the request.
        return { path: `${PATH}?${query}`, bearer: 'none' };
      }),

    search: (payload: unknown) =>
      askVideos(pickSearch(payload), (json) => ({ path: PATH, bearer: 'required', json })),

    async channels(payload: unknown): Promise<DiscoverAnswer> {
      const json = pickChannels(payload);
      if (!json) return failed('invalid');
      const features = await offered();
      // Unlike for videos, a missing feature gives 'unavailable' here, never 'off'.
      if (!features?.includes('discover') || !features.includes('discover-channels'))
        return failed('unavailable');
      const answer = await send({ path: PATH, bearer: 'required', json });
      return answer.ok ? { ...answer, channels: true } : answer;
    },
  };
}
