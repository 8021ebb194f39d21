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
  /** The lines for which texts on the picture are written, and when they start. */
  lines?: readonly string[];
  times?: readonly number[];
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
    times: lines?.map(({ at }) => at),
    lines: lines?.map((line) => line.text),
    words: wordsIn(`${text} ${title}`),
  };
}

const wishIn = (place: unknown) => ({
  ...asRecord(place),
  words: undefined,
  lines: undefined,
  times: undefined,
});
const isSameWish = (one: unknown, other: unknown) => same(wishIn(one), wishIn(other));

const isNumber = (word: string) => /\d/.test(word) || NUMERAL.test(word);

/** Two lines keep their distance when one of them is corrected, up to this many seconds. */
const SAME_DISTANCE = 0.02;

/**
 * Returns the present place of each earlier line, or null if it is gone. The cuts may have been moved, and the lines
 * corrected.
 */
function presentPlaces({ lines: was = [], times: then = [] }: CopyPlace, now: CopyPlace): (number | null)[] {
  const [lines, times] = [now.lines!, now.times!];
  const free = new Set(lines.keys());
  const places = was.map((text) => {
    const place = [...free].find((at) => lines[at] === text) ?? null;
    if (place !== null) free.delete(place);
    return place;
  });
  const follow = (at: number, neighbour: number) => {
    // The clip's start stands before its first line.
    const beside = neighbour < 0 ? -1 : places[neighbour];
    if (places[at] !== null || beside === null || beside === undefined) return;
    const place = beside + at - neighbour;
    const distance = (all: readonly number[], one: number, other: number) => all[one]! - (all[other] ?? 0);
    const isSame = Math.abs(distance(times, place, beside) - distance(then, at, neighbour)) < SAME_DISTANCE;
    if (isSame && free.delete(place)) places[at] = place;
  };
  for (const at of was.keys()) follow(at, at - 1);
  for (const at of [...was.keys()].reverse()) follow(at, at + 1);
  return places;
}

/**
 * Lays texts on the picture where their lines are now, and corrects them as the user has corrected these lines. Both would
 * also have happened if they had arrived before. Those that still say what is gone are left out.
 */
function textsFor(now: CopyPlace, was: CopyPlace, texts: unknown, gone: readonly string[]) {
  const { lines = [], times = [] } = was;
  const places = presentPlaces(was, now);
  const corrections = lines.flatMap((before, at) =>
    places[at] === null ? [] : { before, text: now.lines![places[at]!]! },
  );
  const isNumberGone = gone.some(isNumber);
  const isSaid = (text: string) =>
    !gone.some((word) => !isNumber(word) && text.includes(word)) &&
    !(isNumberGone && wordsIn(text).some((word) => isNumber(word) && !now.words!.includes(word)));
  return listOf(texts).flatMap((row) => {
    const { text, at, ...rest } = asRecord(row) ?? {};
    const line = Math.max(
      0,
      times.findLastIndex((time) => time <= Number(at)),
    );
    const place = places[line] ?? null;
    const corrected = typeof text === 'string' ? titleFor(text, corrections) : '';
    if (place === null || !corrected || !isSaid(corrected)) return [];
    return { ...rest, text: corrected, at: Math.max(0, now.times![place]! + Number(at) - times[line]!) };
  });
}

/**
 * Returns what a lost answer is worth for the clip as it is now, or null if another one must be written. It mustn't say what
 * the clip no longer says. A number can be written in many ways.
 */
function latestOf(answer: Record<string, unknown>, was: CopyPlace, now: CopyPlace): object | null {
  const gone = was.words?.filter((word) => !now.words!.includes(word));
  if (gone && now.kind === 'texts') {
    const texts = textsFor(now, was, answer.texts, gone);
    return texts.length > 0 ? { ...answer, texts } : null;
  }
  const told = JSON.stringify(answer);
  if (gone && !gone.some((word) => isNumber(word) || told.includes(word))) return answer;
  // The choice of music says nothing in the film. Only its reason may name what was corrected.
  return now.kind === 'bgm' ? { ...answer, reason: undefined } : null;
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
