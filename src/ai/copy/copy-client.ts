import type { Health, ServerAnswer } from '#server/own-server.ts';
import { failed } from '#shared/answer.ts';
import { type CopyRequest, pickCopyRequest } from '#shared/copy-types.ts';
import { unnumberedName } from '#shared/numbered-name.ts';
import { asRecord } from '#shared/record.ts';
import { type AiServer, offers } from '../ai-server.ts';
import type { CopyAnswer } from './requests.ts';
import { type CopyPlace, isSameWish, latestOf, saidBefore, wordsIn } from './said-before.ts';

const TIMEOUT_MS = 30_000;
/** An answer that was lost is there at once or comes with the next press. */
const EARLIER_TIMEOUT_MS = 3000;
const MAX_RESPONSE_BYTES = 65_536;
/** Of these, the page shows only what has come last. */
const SHOWN_ALONE: readonly unknown[] = ['texts', 'upload'];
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
  const { text, title = '', lines, tracks: _, ...wish } = request;
  return {
    madeFor,
    ...wish,
    times: lines?.map(({ at }) => at),
    lines: lines?.map((line) => line.text),
    words: wordsIn(`${text} ${unnumberedName(title)}`),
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
      // All of them come at once, so that the next press brings something new.
      const received: object[] = [];
      const replaces = (other: unknown) => asRecord(other)?.kind === request.kind;
      const receivedCall = {
        ...call,
        place,
        saidIn: place && saidBefore(place),
        ...(SHOWN_ALONE.includes(request.kind) && { replaces }),
        onlyEarlier: true,
      };
      for (let told = place && (await server.call(receivedCall)); told?.kind === 'ok'; ) {
        received.push(latestOf(asRecord(told.body)!, told.earlierPlace as CopyPlace, place!)!);
        told = await server.call(receivedCall);
      }
      const [latest, ...others] = received;
      earlier.unshift(...others.toReversed());
      if (latest) return withEarlier(latest);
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
