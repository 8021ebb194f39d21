/** Handles a press from the order to the file in the library. It also waits for slow jobs, and downloads the result. */
import { createJoinedWork } from '#kit/joined-work.ts';
import { notSaved } from '#kit/not-saved.ts';
import type { AddLibraryFiles } from '#media/library/types.ts';
import type { StickerFiles } from '#media/sticker-key/sticker-file.ts';
import type { Ledger } from '#server/orders/ledger.ts';
import { isOptionOf, MEDIA_OF, madeProvider, THUMB_OPTIONS } from '#shared/ai-kinds.ts';
import { failed } from '#shared/answer.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import type { AiMadeStore } from '../made/made-store.ts';
import type { AiPendingJob, AiPendingStore } from '../made/pending-store.ts';
import type { AiCreateClient } from './ai-create-client.ts';
import { isOneOf } from './field-rules.ts';
import { type AiCreateRequest, pickCreate } from './pick-create.ts';
import type { DoneJob, OpenJob } from './pick-job.ts';
import type { AiAsset, AiCreateResult } from './requests.ts';
import { type Medium, NEVER_RECEIVED } from './result-files.ts';

const LIBRARY_KIND = { image: 'layers', video: 'videos', audio: 'music' } as const;
/** Other kinds become narrations, or parts of something larger. */
const LIBRARY_KINDS = ['image', 'video', 'music', 'sfx'] as const;
const FACE_CHECK_MS = 15_000;

/** Returns false only when there is certainly no face; null when that is unknown. */
export type FaceCheck = (filePath: string, medium: Medium, asset: AiAsset) => Promise<boolean | null>;

export interface RunServices {
  client: AiCreateClient;
  /** The orders whose answers were lost. */
  ledger: Pick<Ledger, 'open' | 'end'>;
  made: Pick<AiMadeStore, 'put' | 'shareOn'>;
  pending: Pick<AiPendingStore, 'list' | 'add' | 'remove'>;
  addLibraryFiles: AddLibraryFiles;
  sticker(files: StickerFiles): Promise<{ ok: boolean }>;
  faces: FaceCheck;
  /** The id of the user who is signed in. */
  account(): string | null;
}

type Meta = Omit<AiPendingJob, 'jobId' | 'at'> & { prompt?: string };
/** The facts about a job without a stored row. It was started elsewhere, so nothing permits sharing its result. */
const UNKNOWN_JOB: Meta = { kind: 'video', option: '', ref: true };

export function createAiRuns({
  client,
  ledger,
  made,
  pending,
  addLibraryFiles,
  sticker,
  faces,
  account,
}: RunServices) {
  const joinPress = createJoinedWork<AiCreateResult>();
  const joinPoll = createJoinedWork<AiCreateResult>();
  /** The results of this run by job. Who asks for one later gets it too, though the server has deleted it. */
  const received = new Map<string, AiCreateResult>();
  /** The requests that somebody waits for. */
  const underWay = new Set<string>();
  /** What this run knows of its jobs. A full disk takes no rows for them, and a received one has none any more. */
  const known = new Map<string, Meta>();

  async function metaOf(jobId: string): Promise<Meta> {
    const row = known.get(jobId) ?? (await pending.list()).find((job) => job.jobId === jobId);
    if (!row || known.has(jobId)) return row ?? UNKNOWN_JOB;
    // Only the order has kept the words of an earlier run. The result is listed under them.
    const order = (await ledger.open()).find((each) => each.jobId === jobId);
    const meta = { ...row, prompt: pickCreate(order?.json, client.isResultUrl)?.prompt };
    known.set(jobId, meta);
    return meta;
  }

  /**
   * Whether the result may be shared. That is asked only for results that certainly show no person and weren't made
   * from the user's own picture.
   */
  async function shareConsentOf(meta: Meta, filePath: string, medium: Medium, asset: AiAsset) {
    if (medium === 'audio' || meta.ref) return undefined;
    let timer: NodeJS.Timeout | undefined;
    const tooLate = new Promise<null>((done) => {
      timer = setTimeout(done, FACE_CHECK_MS, null);
    });
    const hasFace = await Promise.race([faces(filePath, medium, asset).catch(() => null), tooLate]);
    clearTimeout(timer);
    return hasFace === false ? (meta.share ?? (await made.shareOn())) : undefined;
  }

  /** `user` has asked for it. Somebody else may have signed in since. */
  async function receive(job: DoneJob, meta: Meta, user: string): Promise<AiCreateResult> {
    const { jobId, url, keyMissed } = job;
    const { kind, option, prompt = '' } = meta;
    const order = { account: user, prompt };
    const medium = MEDIA_OF[kind];
    if (!medium || !url) return failed('failed');
    const fetched = await client.fetchResult(url, medium, { jobId, label: `ai-${kind}` });
    if (!fetched.ok) return { ...fetched, noRoom: fetched.reason === 'space' || undefined };
    const inPath = fetched.path;
    const outPath = inPath.replace(/\.\w+$/, '-sticker.png');
    try {
      const isSticker = kind === 'image' && option === 'sticker';
      const isKeyed = isSticker && (await sticker({ inPath, outPath })).ok;
      const entered = await addLibraryFiles([isKeyed ? outPath : inPath]).catch(() => null);
      const asset = entered?.added[0];
      if (asset?.kind !== LIBRARY_KIND[medium])
        return { ...failed('add-failed'), noRoom: entered?.failed[0]?.reason === 'unwritable' || undefined };
      const row = {
        kind,
        provider: madeProvider(kind, job.provider),
        at: new Date().toISOString(),
        sticker: isKeyed || undefined,
        // Checks the downloaded file. In a sticker without its background, transparent parts would look black.
        shareConsent: await shareConsentOf(meta, inPath, medium, asset),
        order,
      };
      const error = await made.put(asset.path, row).then(
        () => null,
        (reason) => reason,
      );
      if (error) notSaved("AI-made file's label")(error);
      // It comes again once the disk has room for its label. The library recognises the file.
      if (error && errorFailCode(error) === 'space') return { ...failed('add-failed'), noRoom: true };
      return {
        ok: true,
        status: 'done',
        asset,
        keyFailed: (isSticker && !isKeyed) || undefined,
        keyMissed,
        jobId,
      };
    } finally {
      await Promise.all([inPath, outPath].map(client.discard));
    }
  }

  async function finish(job: DoneJob, meta: Meta, user: string): Promise<AiCreateResult> {
    const { jobId, lines = [] } = job;
    if (meta.kind === 'dub') return { ok: true, status: 'done', lines, jobId };
    const result = await receive(job, meta, user);
    return result.ok ? result : { ...result, jobId };
  }

  /**
   * Lets the user order another one once the result is stored or can never be received. Only what is stored may be
   * deleted on the server.
   */
  async function acknowledged(result: AiCreateResult): Promise<AiCreateResult> {
    if (!('jobId' in result) || !result.jobId) return result;
    if (!result.ok) {
      if (NEVER_RECEIVED.includes(result.reason)) await ledger.end(result.jobId);
    } else if ('asset' in result) {
      received.set(result.jobId, result);
      await client.ack(result.jobId);
    }
    return result;
  }

  async function createOnce(request: AiCreateRequest, onlyOpen: boolean): Promise<AiCreateResult> {
    const user = account() ?? '';
    const answer = await client.create(request as unknown, { onlyOpen });
    if (!answer.ok || 'comments' in answer) return answer;
    const { kind, option, prompt, refImage } = request;
    const share = await made.shareOn();
    const meta = { kind, option, prompt, ref: refImage !== undefined, share, account: user || undefined };
    known.set(answer.jobId, meta);
    // The same result may just be fetched for a full disk that has room again.
    if (answer.status === 'done')
      return joinPoll(answer.jobId, async () => acknowledged(await finish(answer, meta, user)));
    await pending.add({ jobId: answer.jobId, ...meta }).catch(notSaved('running AI job'));
    return { ok: true, status: 'running', jobId: answer.jobId };
  }

  type OnStatus = (status: OpenJob['status']) => void;

  async function pollOnce(jobId: string, onStatus: OnStatus): Promise<AiCreateResult> {
    const stored = received.get(jobId);
    if (stored) {
      // Its order is open again if its user had signed out before the server was told.
      await pending.remove(jobId).catch(() => {});
      return acknowledged(stored);
    }
    if (!(await client.signedIn())) return failed('auth');
    const user = account() ?? '';
    const meta = await metaOf(jobId);
    // The server would tell somebody else that there is no such job, and it would be forgotten.
    if (meta.account && meta.account !== user) return failed('canceled');
    const answer = await client.poll(jobId, { onStatus });
    const result = answer.ok ? await finish(answer, meta, user) : answer;
    const isOver = answer.ok
      ? result.ok || NEVER_RECEIVED.includes(result.reason)
      : answer.reason === 'notfound' || (answer.jobId !== undefined && answer.reason !== 'canceled');
    // Removed first. Otherwise, after a crash at this point, the next run would ask for a job that the server has
    // already deleted.
    if (isOver) await pending.remove(jobId).catch(() => {});
    return acknowledged(result);
  }

  /** Requests for the same thing have the same wish. */
  const wishOf = (body: unknown) => JSON.stringify(pickCreate(body, client.isResultUrl));

  /** Returns the requests whose answers were lost. The ledger knows under which ids they can be asked for. */
  async function lostRequests(): Promise<AiCreateRequest[]> {
    const jobs = (await pending.list()).map(({ jobId }) => jobId);
    const lost = (await ledger.open()).filter(({ jobId }) => !(jobId && jobs.includes(jobId)));
    return lost.flatMap(({ json }) => {
      const request = pickCreate(json, client.isResultUrl);
      return request &&
        !underWay.has(wishOf(request)) &&
        isOneOf(LIBRARY_KINDS, request.kind) &&
        isOptionOf(request.kind, request.option)
        ? request
        : [];
    });
  }

  /**
   * Returns the open order for the same wish, or null. Which model makes a video of the chosen look is the server's choice,
   * and can be another one by now.
   */
  async function orderedBefore(body: unknown): Promise<AiCreateRequest | null> {
    const request = pickCreate(body, client.isResultUrl);
    if (!request?.model) return null;
    const models = (await client.features()).video?.models ?? [];
    const lookOf = (id?: string) => models.find((model) => model.id === id)?.look;
    const open = (await ledger.open()).flatMap(({ json }) => pickCreate(json, client.isResultUrl) ?? []);
    const same = open.filter((each) => wishOf({ ...each, model: request.model }) === wishOf(request));
    return (
      same.find(({ model }) => model === request.model) ??
      same.find(({ model }) => [undefined, lookOf(request.model)].includes(lookOf(model))) ??
      null
    );
  }

  return {
    lostRequests,
    orderedBefore,
    isLost: async (body: unknown) => (await lostRequests()).some((lost) => wishOf(lost) === wishOf(body)),

    /**
     * Orders a result, or with `onlyOpen` fetches one that was ordered before. If the same press is already being handled,
     * both calls get one result and one file.
     */
    async runCreate(body: unknown, onlyOpen = false): Promise<AiCreateResult> {
      const request = pickCreate(body, client.isResultUrl);
      // Sets of thumbnails consist of several files, so they are handled elsewhere.
      if (!request || isOneOf(THUMB_OPTIONS, request.option)) return failed('invalid');
      const key = wishOf(request);
      // Another user who asks for the same orders it for himself.
      const result = await joinPress(`${account()} ${key}`, () => {
        underWay.add(key);
        return createOnce(request, onlyOpen).finally(() => underWay.delete(key));
      });
      return !result.ok && result.reason === 'gone' && !onlyOpen ? createOnce(request, false) : result;
    },
    /** What was asked for. */
    async askedFor(jobId: string) {
      const { kind, option, prompt = '' } = await metaOf(jobId);
      return { kind, option, prompt };
    },
    runPoll: (jobId: string, onStatus: OnStatus) => joinPoll(jobId, () => pollOnce(jobId, onStatus)),
  };
}
