import { failed } from '#shared/answer.ts';
import { PRODUCT_REFS_MAX } from '#shared/scratch/run.ts';
import { isUuid } from '#shared/uuid.ts';
import type { MaterialFailure } from '../../channels/requests.ts';
import {
  derivedId,
  isUnsure,
  type JobCall,
  receiveInto,
  requireRequestId,
  runJob,
  uploadRefs,
} from './ai-job.ts';
import { checkPicture, startCheckFor } from './picture-check.ts';

const REDRAWS = { ordinary: 1, start: 2 };

/** Where the reference picture, or the product photos, were uploaded to. The caller keeps them with the request id. */
export interface RefAddresses {
  refUrl?: string;
  refUrls?: string[];
}

interface ImageWish extends RefAddresses {
  prompt: string;
  /** The path of the picture to resemble. */
  refImage?: string;
  /** The paths of product photos. They take the reference picture's place: the server doesn't take both. */
  refImages?: readonly string[];
  /** A scene of a script, not a plain picture. */
  bundle?: boolean;
  cheap?: boolean;
  planId?: string;
  /** What the picture is checked against. */
  check?: string;
  /** A video will start from it. */
  start?: boolean;
  note?: string;
}

type Picture = { ok: true; path: string; jobId: string; bytes: number; redrawn?: true; unfit?: string };
type ImageAnswer = ((Picture & { ref: boolean }) | MaterialFailure) & RefAddresses;

const isAddress = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= 2000 && /^https:\/\/\S+$/.test(value);

async function addressesFor(call: JobCall, wish: ImageWish, products: string[]): Promise<RefAddresses> {
  const { refImage, refUrl, refUrls: kept } = wish;
  const isKept =
    Array.isArray(kept) && kept.length > 0 && kept.length <= PRODUCT_REFS_MAX && kept.every(isAddress);
  const refUrls = isKept && products.length > 0 ? kept : await uploadRefs(call, products);
  if (refUrls) return { refUrls };
  if (!refImage) return {};
  return { refUrl: isAddress(refUrl) ? refUrl : (await uploadRefs(call, [refImage]))?.[0] };
}

function requestOf({ prompt, bundle, cheap, refImage, planId, note }: ImageWish) {
  if (!bundle) return { kind: 'image' as const, option: 'basic', prompt, aspect: '9:16' };
  const option = cheap && !refImage ? 'image-cheap' : 'image';
  const scratchPlanId = isUuid(planId) ? planId : undefined;
  return { kind: 'scratch' as const, option, prompt, scratchPlanId, note: note || undefined };
}

async function draw(call: JobCall, wish: ImageWish, { refUrl, refUrls }: RefAddresses, mending?: object) {
  const job = await runJob(call, { ...requestOf(wish), refImage: refUrl, refImages: refUrls, ...mending });
  return job.ok ? receiveInto(call, job, 'image') : job;
}

/** Checks the picture, and has it drawn again while it fails. Every picture that arrived stays in the folder. */
async function checked(
  call: JobCall,
  wish: ImageWish & { check: string },
  { first, refUrl, products }: { first: Picture; refUrl?: string; products: string[] },
): Promise<Picture | MaterialFailure> {
  const under = (tag: string) => ({ ...call, requestId: derivedId(call.requestId, tag) });
  const judge = wish.start ? startCheckFor : checkPicture;
  let picture = first;
  for (let fix = 1; ; fix += 1) {
    const verdict = await judge(under(`check-${fix}`), {
      file: picture.path,
      material: wish.check,
      products,
    });
    // A stop cuts the check short. That is no verdict: going on finds the picture again and asks under the same id.
    if (call.signal?.aborted) return { ...failed('canceled'), jobId: first.jobId };
    if (verdict.ok) return picture;
    const { why } = verdict;
    if (why !== 'unchecked' && fix <= (wish.start ? REDRAWS.start : REDRAWS.ordinary)) {
      // The server deletes product photos after each use.
      const addresses = { refUrl, refUrls: refUrl ? undefined : await uploadRefs(call, products) };
      const next: Picture | MaterialFailure = await draw(under(`redo-${fix}`), wish, addresses, {
        set: call.requestId,
        fix,
      });
      if (next.ok) {
        picture = { ...first, path: next.path, redrawn: true };
        continue;
      }
      // A redraw that may be paid for isn't given up.
      if (next.paidFetchFailed || isUnsure(next)) return next;
    }
    return wish.start ? { ...picture, unfit: why } : { ...failed('check'), why };
  }
}

export async function aiImageFor(call: JobCall, wish: ImageWish): Promise<ImageAnswer> {
  const { requestId } = call;
  requireRequestId(requestId);
  const isFull = wish.bundle && !wish.cheap;
  const products = (isFull && wish.refImages?.slice(0, PRODUCT_REFS_MAX)) || [];
  const addresses = await addressesFor(call, wish, products);
  const { refUrl, refUrls } = addresses;
  const first = await draw(call, wish, addresses);
  const { check } = wish;
  const answer =
    first.ok && isFull && check
      ? await checked(call, { ...wish, check }, { first, refUrl, products })
      : first;
  return answer.ok
    ? { ...answer, ...addresses, ref: Boolean(refUrl ?? refUrls) }
    : { ...answer, ...addresses, requestId };
}
