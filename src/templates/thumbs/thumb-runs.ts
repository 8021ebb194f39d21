/**
 * Runs one AI request from its reference picture to the stored results. It can be interrupted at any point. So its
 * request id is stored before it is sent, and sent again by later presses until the server has given a final answer.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { AiCreateClient, AiFailure } from '#ai/create/ai-create-client.ts';
import { type DoneJob, reasonForUser } from '#ai/create/pick-job.ts';
import { NEVER_RECEIVED } from '#ai/create/result-files.ts';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { flushFile } from '#kit/atomic-file.ts';
import { unlessAborted, withTimeLimit } from '#kit/time-limit.ts';
import { failed } from '#shared/answer.ts';
import { asRecord, listOf } from '#shared/record.ts';
import type { ThumbMode } from '#shared/thumb-rules.ts';
import type { ThumbAiAnswer, ThumbItem } from './requests.ts';
import type { ThumbPictures } from './thumb-pictures.ts';
import {
  keyOf,
  remove,
  type ThumbBundle,
  type ThumbHold,
  type ThumbRecord,
  type ThumbWish,
} from './thumb-record.ts';

const AI_POLL_MS = 90_000;
const AI_OPTION_OF = { set: 'thumb', one: 'thumb-one', edit: 'thumb-one', fix: 'thumb-fix' } as const;
/** After these failures, the server may have received the request and may still complete it. */
const UNCERTAIN = ['unavailable', 'upstream', 'canceled'];
export const NOT_PENDING = {
  pending: null,
  pendingPrompt: null,
  pendingRef: null,
  pendingId: null,
  pendingAt: null,
};

export type ThumbClient = Pick<
  AiCreateClient,
  'upload' | 'create' | 'poll' | 'cancel' | 'fetchJson' | 'fetchResult' | 'discard' | 'ack'
>;

interface ThumbPress extends ThumbWish {
  words: string;
  lines: string[];
  /** Path of the AI picture to start from. Without one, a frame of the video is used. */
  chosenPath?: string;
}

interface RunServices extends ThumbPictures {
  client: ThumbClient;
  record: ThumbRecord;
  /** Folder for the frame that is sent to the server. */
  dir: string;
  pollMs?: number;
  now(): number;
  log(outcome: string): void;
}

/** Data that all pictures of one request share. */
type Request = ThumbWish & Pick<ThumbHold, 'lines' | 'requestId' | 'refUrl'>;

/** Whether the same request id must be sent again after this failure. */
export function editKeeps(
  { reason, jobId, refunded, unsent }: AiFailure,
  { sends, accepted }: Pick<ThumbHold, 'sends' | 'accepted'>,
): boolean {
  if (refunded || (jobId && reason === 'upstream')) return false;
  // A refusal says nothing about an earlier request whose answer was lost.
  if (reason === 'notfound') return !accepted && sends > 1;
  return (!unsent && UNCERTAIN.includes(reason)) || sends > 1 || accepted || Boolean(jobId);
}

/**
 * Returns whether the result of the correction is still open. `isRepeat`: an earlier request with its id may have been
 * carried out.
 */
function settleFailedFix(
  bundle: ThumbBundle,
  fix: number,
  { reason, jobId, refunded, unsent }: AiFailure,
  isRepeat: boolean,
): boolean {
  if (!refunded && !unsent && UNCERTAIN.includes(reason)) return true;
  if (refunded || jobId) {
    const fails = bundle.failFix === fix ? (bundle.fails ?? 0) + 1 : 1;
    const isSpent = Boolean(jobId) || fails >= 2;
    Object.assign(bundle, NOT_PENDING, { failFix: fix }, isSpent ? { used: fix, fails: 0 } : { fails });
    return false;
  }
  if (!isRepeat) Object.assign(bundle, NOT_PENDING, reason === 'notfound' && { closed: true });
  return isRepeat;
}

export function createThumbRuns(services: RunServices) {
  const { client, record, dir, grabFrame, toPng, now, log, pollMs = AI_POLL_MS } = services;

  async function refBytes({ chosenPath, inputPath, second }: ThumbPress) {
    if (chosenPath) return { mime: 'image/png', bytes: await readFile(chosenPath) };
    const frame = join(dir, `frame-${randomUUID()}.jpg`);
    try {
      await mkdir(dir, { recursive: true });
      await grabFrame(inputPath, second, frame);
      return { mime: 'image/jpeg', bytes: await readFile(frame) };
    } finally {
      await remove(frame);
    }
  }

  /** `known` is the address from an earlier upload. */
  async function uploadRef(press: ThumbPress, known?: string | null): ReturnType<ThumbClient['upload']> {
    if (known) return { ok: true, url: known };
    const picture = await refBytes(press).catch(() => null);
    return picture?.bytes.length ? client.upload({ kind: 'image', ...picture }) : failed('failed');
  }

  async function createAndWait(
    { mode, prompt, refUrl, aspect, requestId }: Request,
    { fields, onQueued }: { fields?: object; onQueued?(): Promise<unknown> },
  ): Promise<({ ok: true } & DoneJob) | AiFailure> {
    const body = { option: AI_OPTION_OF[mode], prompt, refImage: refUrl, aspect, ...fields };
    const answer = await client.create({ kind: 'image', ...body }, { requestId });
    if (!answer.ok || answer.status === 'done') return answer;
    await onQueued?.();
    const end = await withTimeLimit(pollMs, undefined, (signal) =>
      unlessAborted(client.poll(answer.jobId), signal),
    ).catch(() => failed('unavailable'));
    if (!end.ok && end.reason === 'unavailable') client.cancel(answer.jobId);
    return end;
  }

  /** Returns null when the list of pictures in a set couldn't be downloaded. */
  async function urlsOf({ thumbs, url }: DoneJob, mode: ThumbMode): Promise<string[] | null> {
    if (thumbs?.length) return thumbs.map((thumb) => thumb.url);
    if (!url || mode !== 'set') return url ? [url] : [];
    const list = await client.fetchJson(url);
    if (list === null) return null;
    const listed = asRecord(list)?.thumbs;
    const urls = listOf(listed).map((thumb) => asRecord(thumb)?.url);
    return urls.filter((each) => typeof each === 'string').slice(0, 3);
  }

  /** Returns null when the picture may still come, and "never" when it can't. */
  async function fetchPicture(url: string, jobId: string, { aspect }: Request): Promise<string | null> {
    const fetched = await client.fetchResult(url, 'image', { jobId, label: 'thumb-ai' });
    if (!fetched.ok) return NEVER_RECEIVED.includes(fetched.reason) ? 'never' : null;
    const png = join(record.resultsDir, `thumb-${randomUUID()}.png`);
    try {
      await mkdir(record.resultsDir, { recursive: true });
      await toPng(fetched.path, png, aspect);
      await flushFile(png);
      return png;
    } catch {
      await remove(png);
      return null;
    } finally {
      await client.discard(fetched.path);
    }
  }

  async function fetchItems(urls: string[], jobId: string, request: Request, bundle: string | null) {
    const { video, inputPath, acct, mode, lines, second, aspect, requestId } = request;
    const items: ThumbItem[] = [];
    let isWhole = true;
    for (const [place, url] of urls.entries()) {
      const origin = `${requestId}#${place}`;
      const [keptTicket, kept] = [...record.slots].find(([, slot]) => slot.origin === origin) ?? [];
      const framePath = kept?.framePath ?? (await fetchPicture(url, jobId, request));
      if (!framePath) isWhole = false;
      if (!framePath || framePath === 'never') continue;
      const picture = { framePath, video, inputPath, acct, bundle, mode, lines, second, aspect, origin };
      const ticket = keptTicket ?? record.keepAiSlot(picture);
      items.push({ ticket, url: createMediaProtocolUrl(framePath), bundle: bundle ?? undefined });
    }
    return { items, isWhole };
  }

  /** The server may delete its copy only after our record names the downloaded one. */
  async function writeAndAck(jobId: string, isWhole: boolean): Promise<void> {
    if ((await record.write()) && isWhole) void client.ack(jobId);
  }

  async function runThumbRequest(press: ThumbPress): Promise<ThumbAiAnswer> {
    const { mode } = press;
    const key = keyOf(press);
    async function close(reason: string, logged = reason) {
      record.holds.delete(key);
      await record.write();
      log(`${mode} ${logged}`);
      return failed(reason);
    }

    const before = record.holds.get(key);
    if (before && record.isLost(before)) return close('lost');
    const ref = await uploadRef(press, before?.refUrl);
    if (!ref.ok) {
      log(`${mode} ${ref.reason}`);
      return failed(ref.reason);
    }
    const { chosenPath: _, ...asked } = press;
    const first = { ...asked, requestId: randomUUID(), sends: 0, accepted: false, sentAt: now() };
    const hold: ThumbHold = { ...first, ...before, refUrl: ref.url };
    hold.sends += 1;
    record.holds.set(key, hold);
    await record.writeFirst().catch((error) => {
      if (before) record.holds.set(key, before);
      else record.holds.delete(key);
      throw error;
    });

    const accept = () => {
      hold.accepted = true;
      return record.write();
    };
    const keep = (reason: string): ThumbAiAnswer => {
      log(`${mode} ${reason} held`);
      return { ...failed(reason), held: true };
    };

    const job = await createAndWait(hold, { onQueued: accept });
    if (!job.ok) {
      if (!editKeeps(job, hold)) return close(reasonForUser(job));
      if (job.jobId) await accept();
      return keep(reasonForUser(job));
    }
    await accept();
    const urls = await urlsOf(job, mode);
    if (!urls) return keep('failed');
    if (urls.length === 0) return close('failed', 'no-urls');

    const { video, inputPath, acct, requestId } = hold;
    if (mode === 'set' && !record.bundles.has(requestId))
      record.bundles.set(requestId, {
        video,
        inputPath,
        acct,
        at: now(),
        used: 0,
        closed: false,
        pending: null,
      });
    const { items, isWhole } = await fetchItems(urls, job.jobId, hold, mode === 'set' ? requestId : null);
    if (isWhole && items.length === 0) return close('failed', 'unusable');
    if (isWhole) record.holds.delete(key);
    await writeAndAck(job.jobId, isWhole);
    log(`${mode} ${items.length}/${urls.length}${job.missed ? ` missed ${job.missed}` : ''}`);
    if (items.length === 0) return keep('failed');
    const missed = (job.missed ?? 0) + (isWhole ? urls.length - items.length : 0);
    return { ok: true, items, missed: missed || undefined };
  }

  async function runFix(set: string, bundle: ThumbBundle, press: ThumbPress): Promise<ThumbAiAnswer> {
    const ref = await uploadRef(press, bundle.pendingRef);
    if (!ref.ok) {
      log(ref.reason);
      return failed(ref.reason);
    }
    const fix = bundle.pending ?? bundle.used + 1;
    const prompt = bundle.pendingPrompt ?? press.prompt;
    const requestId = bundle.pendingId ?? randomUUID();
    const request: Request = { ...press, prompt, refUrl: ref.url, requestId };
    const { pending, pendingPrompt, pendingRef, pendingId, pendingAt } = bundle;
    Object.assign(bundle, {
      pending: fix,
      pendingPrompt: prompt,
      pendingRef: ref.url,
      pendingId: requestId,
      pendingAt: pendingAt ?? now(),
    });
    await record.writeFirst().catch((error) => {
      Object.assign(bundle, { pending, pendingPrompt, pendingRef, pendingId, pendingAt });
      throw error;
    });

    const job = await createAndWait(request, { fields: { set, fix } });
    if (!job.ok) {
      const isOpen = settleFailedFix(bundle, fix, job, Boolean(pending));
      await record.write();
      log(job.reason);
      return { ...failed(reasonForUser(job)), held: isOpen || undefined };
    }
    const urls = (await urlsOf(job, 'fix')) ?? [];
    // The request stays open until its pictures are stored. If the application quits during the download, they are
    // downloaded again.
    const { items, isWhole } = await fetchItems(urls, job.jobId, request, set);
    if (isWhole) Object.assign(bundle, NOT_PENDING, { used: fix });
    await writeAndAck(job.jobId, isWhole && items.length > 0);
    log(urls.length > 0 ? `fix ${items.length}/${urls.length}` : 'fix no-urls');
    if (items.length === 0) return { ...failed('failed'), held: !isWhole || undefined };
    return { ok: true, items };
  }

  return { runThumbRequest, runFix };
}
