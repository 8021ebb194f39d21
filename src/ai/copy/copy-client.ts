import { NUMERAL } from '#captions/korean-breaks.ts';
import { titleFor } from '#editing/script/follow-words.ts';
import type { Health, ServerAnswer } from '#server/own-server.ts';
import { failed } from '#shared/answer.ts';
import { type CopyRequest, pickCopyRequest } from '#shared/copy-types.ts';
import { bareWord, splitParticle } from '#shared/particles.ts';
import { same } from '#shared/project/checks/fields.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { numbersIn } from '#shared/scratch/prices.ts';
import { type AiServer, offers } from '../ai-server.ts';
import type { CopyAnswer } from './requests.ts';

const TIMEOUT_MS = 30_000;
/** An answer that was lost is there at once or comes with the next press. */
const EARLIER_TIMEOUT_MS = 3000;
const MAX_RESPONSE_BYTES = 65_536;
const SUPPORT_KEEP = { keepMs: 300_000, failKeepMs: 300_000 };

function reasonOf(answer: ServerAnswer, isPrefill: boolean): string {
  if (answer.kind === 'no-token') return 'auth';
  if (answer.kind === 'ok' || answer.kind === 'too-big') return 'failed';
  if (answer.kind !== 'refused' || answer.status === 404) return 'unavailable';
  if (answer.status === 401) return 'auth';
  const error = isPrefill && answer.status === 503 && asRecord(answer.body)?.error;
  return error === 'off' ? 'unsupported' : error === 'unavailable' ? error : 'failed';
}

interface CopyPlace {
  /** The words of the clip without their particles, and its numbers. Orders of earlier versions lack them. */
  words?: readonly string[];
  /** The lines for which texts on the picture are written. */
  lines?: readonly string[];
  /** What stays the same when the user changes his clip and asks again. */
  [wish: string]: unknown;
}

function wordsIn(text: string): string[] {
  const stems = text.split(/\s+/).map((word) => splitParticle(bareWord(word)).stem);
  return [...new Set([...stems, ...numbersIn(text)])].filter(Boolean);
}

function placeOf({ madeFor }: CopyRequest, request: CopyRequest): CopyPlace | undefined {
  if (!madeFor || request.requestId) return undefined;
  const { text, title = '', lines: all, tracks: _, ...wish } = request;
  const lines = request.kind === 'texts' ? all : undefined;
  return {
    madeFor,
    ...wish,
    // Texts on the picture come with times, which are those of these lines.
    times: lines?.map(({ at }) => at),
    lines: lines?.map((line) => line.text),
    words: wordsIn(`${text} ${title}`),
  };
}

const wishIn = (place: unknown) => ({ ...asRecord(place), words: undefined, lines: undefined });
const isSameWish = (one: unknown, other: unknown) => same(wishIn(one), wishIn(other));

const isNumber = (word: string) => /\d/.test(word) || NUMERAL.test(word);

/**
 * Corrects texts on the picture as the user has corrected their lines, which would also have happened if they had arrived
 * before. Those that still say what is gone are left out.
 */
function textsFor(now: CopyPlace, { lines = [] }: CopyPlace, texts: unknown, gone: readonly string[]) {
  const corrections = lines.map((before, at) => ({ before, text: now.lines![at]! }));
  const isNumberGone = gone.some(isNumber);
  const isSaid = (text: string) =>
    !gone.some((word) => !isNumber(word) && text.includes(word)) &&
    !(isNumberGone && wordsIn(text).some((word) => isNumber(word) && !now.words!.includes(word)));
  return listOf(texts).flatMap((row) => {
    const { text, ...rest } = asRecord(row) ?? {};
    const corrected = typeof text === 'string' ? titleFor(text, corrections) : '';
    return corrected && isSaid(corrected) ? { ...rest, text: corrected } : [];
  });
}

/**
 * Returns what a lost answer is worth for the clip as it is now, or null if another one must be written. It mustn't say what
 * the clip no longer says. A number can be written in many ways.
 */
function latestOf(answer: Record<string, unknown>, was: CopyPlace, now: CopyPlace): object | null {
  const gone = was.words?.filter((word) => !now.words!.includes(word));
  const told = JSON.stringify(answer);
  if (gone && !gone.some((word) => isNumber(word) || told.includes(word))) return answer;
  // The choice of music says nothing in the film. Only its reason may name what was corrected.
  if (now.kind === 'bgm') return { ...answer, reason: undefined };
  const texts = gone && now.kind === 'texts' ? textsFor(now, was, answer.texts, gone) : [];
  return texts.length > 0 ? { ...answer, texts } : null;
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
    /** Whether the server limits how many texts it writes. */
    metered: async () => offers(await readHealth(), 'copy-metered'),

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
      const lost = place && (await server.call(lostCall));
      const earlier = lost?.kind === 'ok' ? asRecord(lost.body) : null;
      const latest = earlier && latestOf(earlier, lost!.earlierPlace as CopyPlace, place!);
      if (latest) return { ok: true, result: latest };
      const answer = await server.call({ ...call, place });
      if (answer.kind === 'ok' && answer.body && typeof answer.body === 'object')
        return { ok: true, result: answer.body, ...(earlier && { earlier }) };
      // It says what the clip no longer says, such as an old price, so it only comes beside a new one.
      if (earlier) noteUnstored();
      const reason = reasonOf(answer, request.prefill === true);
      if (reason === 'unsupported') withdrawn = await readHealth();
      return failed(reason);
    },
  };
}
