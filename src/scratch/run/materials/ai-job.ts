/**
 * Runs one job on the server, with an id that the caller has stored. The same id may be sent repeatedly. The server is
 * told to delete a result only after its file is in the flow's folder.
 */
import { createHash } from 'node:crypto';
import { readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { AiCreateClient, AiFailure } from '#ai/create/ai-create-client.ts';
import type { DoneJob } from '#ai/create/pick-job.ts';
import type { Medium } from '#ai/create/result-files.ts';
import { isUnsure, untilSettled, type Waits } from '#ai/create/until-settled.ts';
import { fileSize } from '#kit/file-facts.ts';
import { failed } from '#shared/answer.ts';
import { isUuid } from '#shared/uuid.ts';
import type { MaterialFailure } from '../../channels/requests.ts';
import { usablePhoto } from '../../intake/photos/usable-photo.ts';
import { orStopped } from './or-stopped.ts';
import { extensionOf, nameSafe, placeInto } from './place.ts';

/** The server's size limit for uploaded pictures. */
const REF_MAX_BYTES = 7 * 1024 * 1024;
/** The server deletes uploads after a day, so an address is reused only for a shorter time. */
export const REF_URL_MS = 20 * 60 * 60_000;
const MIMES = { '.jpg': 'image/jpeg', '.png': 'image/png', '.webp': 'image/webp' };

export type SceneClient = Pick<
  AiCreateClient,
  'create' | 'poll' | 'cancel' | 'fetchResult' | 'ack' | 'upload' | 'discard'
>;

export interface JobCall {
  client: SceneClient;
  requestId: string;
  /** Missing for a single press of the user's: it fails at once, and the next press sends the same id. */
  waits?: Waits;
  /** Whether the server may already hold a result for this id. */
  isRepeat?: boolean;
  /** Folder of the flow. */
  dir: string;
  signal?: AbortSignal;
}

type JobRequest = { kind: 'scratch' | 'image' | 'video'; [field: string]: unknown };

/** Throws for an invalid id. Nothing may be sent with an id that the caller couldn't send again. */
export function requireRequestId(requestId: unknown): void {
  if (!isUuid(requestId)) throw new Error('scratch-build: requestId missing');
}

export const sha256Of = (text: string) => createHash('sha256').update(text).digest('hex');

/** Formats a digest as a UUID with the given version and variant digits. */
export const uuidOf = (digest: string, version: string, variant: string) =>
  digest.replace(/^(.{8})(.{4}).(.{3}).(.{3})(.{12}).*/, `$1-$2-${version}$3-${variant}$4-$5`);

/** Derives the id of a check or a redraw, so that a repeated step also repeats these with the same ids. */
export const derivedId = (base: string, tag: string) =>
  uuidOf(sha256Of(`${base.toLowerCase()}:${tag}`), '4', '8');

/** With these, the server refuses a request before it does any work. */
const REFUSALS = ['busy', 'auth', 'account', 'terms', 'age', 'off', 'consent'];

/**
 * Sends the request and follows the job to its end. A stop doesn't cancel the job on the server. A failure is `unsent`
 * when none of the tries can have been carried out.
 */
export async function runJob(call: JobCall, request: JobRequest, onQueued?: (jobId: string) => unknown) {
  let mayBeHeld = false;
  const onSent = () => {
    mayBeHeld = true;
  };
  const answer = await untilSettled(call, () => sendJob(call, request, onSent, onQueued));
  return answer.ok ? answer : { ...answer, unsent: mayBeHeld ? undefined : (true as const) };
}

async function sendJob(
  { client, requestId, signal, waits }: JobCall,
  request: JobRequest,
  onSent: () => void,
  onQueued?: (jobId: string) => unknown,
): Promise<({ ok: true } & DoneJob) | AiFailure> {
  if (signal?.aborted) return failed('canceled');
  const created: Awaited<ReturnType<SceneClient['create']>> = await orStopped(
    signal,
    () => client.create(request, { requestId, signal }),
    failed('canceled'),
  );
  if (!created.ok && (created.unsent || REFUSALS.includes(created.reason)))
    return { ...created, unsent: true };
  onSent();
  if (!created.ok || created.status === 'done') return created;
  const { jobId } = created;
  await onQueued?.(jobId);
  const polled = await orStopped(
    signal,
    () => client.poll(jobId, { onOutage: () => waits?.onWait('unavailable') }),
    failed('canceled'),
    () => client.cancel(jobId),
  );
  if (polled.ok) return polled;
  // A refusal of the question, such as "off", says nothing about the job.
  const { reason, refunded }: AiFailure = polled;
  const isTold = refunded || reason === 'notfound' || isUnsure(polled);
  return { jobId, ...polled, reason: isTold ? reason : 'unavailable' };
}

/** The result is already paid for at this point. After a failure, the caller must ask again with the same id. */
export async function fetchInto(
  { client, requestId, dir, signal, waits }: JobCall,
  { jobId, url }: DoneJob,
  medium: Medium,
  nameFor: (fetchedPath: string) => string,
): Promise<{ ok: true; path: string } | MaterialFailure> {
  const label = medium === 'audio' ? 'scratch-voice' : medium;
  const onOutage = () => waits?.onWait('unavailable');
  const fetch = () => client.fetchResult(url, medium, { jobId, label, onOutage });
  const fetched = url
    ? await orStopped(signal, fetch, failed('canceled'), () => client.cancel(jobId))
    : failed('notfound');
  waits?.onWait(null);
  const placed = fetched.ok ? await placeInto(dir, fetched.path, nameFor(fetched.path)) : fetched;
  if (fetched.ok) await client.discard(fetched.path);
  return placed.ok ? placed : { ...placed, jobId, requestId, paidFetchFailed: true };
}

/** A lost acknowledgement does no harm, because the server deletes results after a day anyway. */
export const acknowledge = ({ client, signal }: JobCall, jobId: string) =>
  orStopped(signal, () => client.ack(jobId), false);

/** Returns the file of a job that arrived earlier, if the core ended before the record was written. */
async function placedResult(dir: string, stem: string) {
  const names = await readdir(dir).catch(() => []);
  const name = names.find((each) => each.replace(/\.[a-z0-9]{2,4}$/, '') === stem);
  return name && (await fileSize(join(dir, name))) > 0 ? { ok: true as const, path: join(dir, name) } : null;
}

/**
 * Copies the result from another flow. A film and that of its corrected script both wait for what was on its way, and the
 * server deletes it once one of them has it.
 */
async function placedElsewhere(dir: string, stem: string) {
  for (const flow of await readdir(dirname(dir)).catch(() => [])) {
    const placed = await placedResult(join(dirname(dir), flow), stem);
    const copy = placed && (await placeInto(dir, placed.path, basename(placed.path)));
    if (copy?.ok) return copy;
  }
  return null;
}

export async function receiveInto(call: JobCall, job: DoneJob, medium: 'image' | 'video') {
  const stem = `${medium}-${nameSafe(job.jobId)}`;
  const nameFor = (fetched: string) => stem + extensionOf(fetched, medium === 'image' ? '.png' : '.mp4');
  const placed =
    (await placedResult(call.dir, stem)) ??
    (job.url ? null : await placedElsewhere(call.dir, stem)) ??
    (await fetchInto(call, job, medium, nameFor));
  if (!placed.ok) return placed;
  await acknowledge(call, job.jobId);
  return { ...placed, jobId: job.jobId, bytes: await fileSize(placed.path) };
}

/** A photo that exceeds the server's limit is sent as a smaller copy. */
export async function uploadRef(call: JobCall, path: string) {
  const { client, signal } = call;
  const photo = await usablePhoto(path, { bytesMax: REF_MAX_BYTES, isSent: true });
  if (!photo) return failed('invalid');
  const { extension, bytes } = photo;
  const input = { kind: 'image' as const, mime: MIMES[extension], bytes, signal };
  return untilSettled({ ...call, isRepeat: false }, () =>
    orStopped(signal, () => client.upload(input), failed('canceled')),
  );
}

/** Returns the addresses of the photos that could be uploaded, or undefined when there are none. */
export async function uploadRefs(call: JobCall, paths: readonly string[] = []) {
  const urls: string[] = [];
  for (const path of paths) {
    const uploaded = await uploadRef(call, path);
    if (uploaded.ok) urls.push(uploaded.url);
  }
  return urls.length > 0 ? urls : undefined;
}
