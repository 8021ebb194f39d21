import type { Health, ServerAnswer } from '#server/own-server.ts';
import { failed } from '#shared/answer.ts';
import { type CopyRequest, pickCopyRequest } from '#shared/copy-types.ts';
import { asRecord } from '#shared/record.ts';
import { type AiServer, offers } from '../ai-server.ts';
import { type CopyPlace, isSameWish, latestOf, wordsIn } from './latest-copy.ts';
import type { CopyAnswer } from './requests.ts';

const TIMEOUT_MS = 30_000;
/** An answer that was lost is there at once or comes with the next press. */
const EARLIER_TIMEOUT_MS = 3000;
const MAX_RESPONSE_BYTES = 65_536;
const SUPPORT_KEEP = { keepMs: 300_000, failKeepMs: 300_000 };

function reasonOf(answer: ServerAnswer, isPrefill: boolean): string {
  if (answer.kind === 'no-token') return 'auth';
  if (answer.kind === 'no-space') return 'space';
  if (answer.kind === 'ok' || answer.kind === 'too-big') return 'failed';
  if (answer.kind !== 'refused' || answer.status === 404) return 'unavailable';
  if (answer.status === 401) return 'auth';
  const error = isPrefill && answer.status === 503 && asRecord(answer.body)?.error;
  return error === 'off' ? 'unsupported' : error === 'unavailable' ? error : 'failed';
}

function placeOf({ madeFor }: CopyRequest, request: CopyRequest): CopyPlace | undefined {
  if (!madeFor || request.requestId) return undefined;
  const { text, title = '', lines: all, tracks: _, ...wish } = request;
  const lines = request.kind === 'texts' ? all : undefined;
  return {
    madeFor,
    ...wish,
    times: lines?.map(({ at }) => at),
    lines: lines?.map((line) => line.text),
    words: wordsIn(`${text} ${title}`),
  };
}

export type CopyClient = ReturnType<typeof createCopyClient>;

/** `noteUnstored` lets a fetched answer that couldn't be used come again. */
export function createCopyClient(server: AiServer, noteUnstored: () => void) {
  /**
   * The last status report that wrongly offered text written ahead. Requests for such text stop until the next report.
   */
  let withdrawn: Health | null = null;
  const readHealth = () => server.health(SUPPORT_KEEP);

  async function prefillSupported(): Promise<boolean> {
    const health = await readHealth();
    return health !== withdrawn && offers(health, 'copy') && offers(health, 'copy-prefill');
  }

  return {
    supported: async () => offers(await readHealth(), 'copy'),
    prefillSupported,

    async generate(payload: unknown): Promise<CopyAnswer> {
      const request = pickCopyRequest(payload);
      if (!request) return failed('invalid');
      if (!server.isConfigured) return failed('unavailable');
      if (request.prefill && !(await prefillSupported())) return failed('unsupported');
      const place = placeOf(payload as CopyRequest, request);
      const call = {
        path: '/api/copy',
        json: request,
        bearer: 'required',
        timeoutMs: TIMEOUT_MS,
        maxBytes: MAX_RESPONSE_BYTES,
      } as const;
      const isSamePlace = (other: unknown) => isSameWish(other, place);
      const lostCall = { ...call, place, isSamePlace, onlyEarlier: true, timeoutMs: EARLIER_TIMEOUT_MS };
      const earlier: object[] = [];
      const withEarlier = (result: object) =>
        ({ ok: true, result, ...(earlier.length > 0 && { earlier }) }) as const;
      for (let lost = place && (await server.call(lostCall)); lost?.kind === 'ok'; ) {
        const told = asRecord(lost.body);
        const latest = told && latestOf(told, lost.earlierPlace as CopyPlace, place!);
        if (latest) return withEarlier(latest);
        if (told) earlier.push(told);
        lost = await server.call(lostCall);
      }
      const answer = await server.call({ ...call, place });
      if (answer.kind === 'ok' && answer.body && typeof answer.body === 'object')
        return withEarlier(answer.body);
      // They say what the clip no longer says, such as an old price, so they only come beside a new one.
      if (earlier.length > 0) noteUnstored();
      const reason = reasonOf(answer, request.prefill === true);
      if (reason === 'unsupported') withdrawn = await readHealth();
      return failed(reason);
    },
  };
}
