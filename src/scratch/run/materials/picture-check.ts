/** Asks the server whether a picture suits its scene. */
import type { PictureCheck } from '#ai/create/pick-job.ts';
import { derivedId, type JobCall, runJob, uploadRef, uploadRefs } from './ai-job.ts';

/** Least similarity to the product photos. The server uses the same value. */
const PRODUCT_SAME_MIN = 0.6;
const CHECK_MATERIAL_MAX = 500;

interface PictureToCheck {
  /** Path of the picture. */
  file: string;
  /** Description of what the picture should show. */
  material: string;
  products?: readonly string[];
}

export type Verdict = { ok: true } | { ok: false; why: string };

const isOtherProduct = ({ productSame = 1 }: PictureCheck) => productSame < PRODUCT_SAME_MIN;
const verdictOf = (why: string | false): Verdict => (why ? { ok: false, why } : { ok: true });

async function ask(call: JobCall, { file, material, products }: PictureToCheck) {
  const prompt = material.replace(/\s+/g, ' ').trim().slice(0, CHECK_MATERIAL_MAX);
  const picture = prompt ? await uploadRef(call, file) : null;
  if (!picture?.ok) return undefined;
  const refImages = await uploadRefs(call, products);
  const job = await runJob(call, {
    kind: 'scratch',
    option: 'check',
    prompt,
    refImage: picture.url,
    refImages,
  });
  return job.ok ? job.check : undefined;
}

/** When the check can't be run, the picture is accepted. */
export async function checkPicture(call: JobCall, picture: PictureToCheck): Promise<Verdict> {
  const check = await ask(call, picture);
  if (!check) return { ok: true };
  return verdictOf(
    (check.text && 'text') || (isOtherProduct(check) && 'product') || (check.extra.length > 0 && 'extra'),
  );
}

/**
 * Checks the picture from which a video starts. Without a result of the check, no video is made. Real photos may
 * contain text.
 */
export async function startCheckFor(call: JobCall, picture: PictureToCheck): Promise<Verdict> {
  const again = { ...call, requestId: derivedId(call.requestId, 'again') };
  const check = (await ask(call, picture)) ?? (await ask(again, picture));
  return verdictOf(
    check ? (isOtherProduct(check) && 'product') || (check.fits === false && 'scene') : 'unchecked',
  );
}
