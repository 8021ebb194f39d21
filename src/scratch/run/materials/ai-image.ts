import { isUnsure } from '#ai/create/until-settled.ts';
import { promptWithNote } from '#editing/scratch/run/prompts.ts';
import { failed } from '#shared/answer.ts';
import { PRODUCT_REFS_MAX } from '#shared/scratch/run.ts';
import { isUuid } from '#shared/uuid.ts';
import type { MaterialFailure } from '../../channels/requests.ts';
import { derivedId, type JobCall, receiveInto, requireRequestId, runJob, uploadRefs } from './ai-job.ts';
import { checkPicture, startCheckFor } from './picture-check.ts';

const REDRAWS = { ordinary: 1, start: 2 };

/** Addresses of the uploaded reference picture or product photos. The caller stores them with the request id. */
export interface RefAddresses {
  refUrl?: string;
  refUrls?: string[];
}

interface ImageWish extends RefAddresses {
  prompt: string;
  /** Path of a picture whose look should be followed. */
  refImage?: string;
  /** Paths of product photos. They replace the reference picture, because the server doesn't accept both. */
  refImages?: readonly string[];
  /** True for a scene of a script, false for a single picture. */
  bundle?: boolean;
  cheap?: boolean;
  planId?: string;
  /** Text that the picture is checked against. */
  check?: string;
  /** True when a video will start from this picture. */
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
  // This request has no field for a wish.
  if (!bundle)
    return {
      kind: 'image' as const,
      option: 'basic',
      prompt: promptWithNote(prompt, note ?? '', false),
      aspect: '9:16',
    };
  const option = cheap && !refImage ? 'image-cheap' : 'image';
  const scratchPlanId = isUuid(planId) ? planId : undefined;
  return { kind: 'scratch' as const, option, prompt, scratchPlanId, note: note || undefined };
}

async function draw(call: JobCall, wish: ImageWish, { refUrl, refUrls }: RefAddresses, mending?: object) {
  const job = await runJob(call, { ...requestOf(wish), refImage: refUrl, refImages: refUrls, ...mending });
  return job.ok ? receiveInto(call, job, 'image') : job;
}

/** Checks the picture and has it drawn again while the check fails. Every picture that arrived stays in the folder. */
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
    // A stop interrupts the check without a result. Resuming finds the picture again and repeats the check with the
    // same id.
    if (call.signal?.aborted) return { ...failed('canceled'), jobId: first.jobId };
    if (verdict.ok) return picture;
    const { why } = verdict;
    if (why !== 'unchecked' && fix <= (wish.start ? REDRAWS.start : REDRAWS.ordinary)) {
      // The server deletes product photos after each use, so they are uploaded again.
      const addresses = { refUrl, refUrls: refUrl ? undefined : await uploadRefs(call, products) };
      const next: Picture | MaterialFailure = await draw(under(`redo-${fix}`), wish, addresses, {
        set: call.requestId,
        fix,
      });
      if (next.ok) {
        picture = { ...first, path: next.path, redrawn: true };
        continue;
      }
      // A redraw that may already be paid for isn't given up.
      if (next.paidFetchFailed || isUnsure(next)) return { ...next, unsent: undefined };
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
