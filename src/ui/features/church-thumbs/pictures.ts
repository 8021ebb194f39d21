// Transfers pictures between the core and the page. They are sent as bytes, because media addresses don't support WebP.
import { useEffect, useState } from 'react';
import type { ChurchPictures } from '#church/hub/requests.ts';
import type { ShareBox } from '#church/thumbs/requests.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { answered, church } from './core-calls.ts';
import { drawn, encoded } from './paint/sprites.ts';

/** Longest side in pixels. A thumbnail has at most 1920; the rest allows enlarging a cutout. */
const PHOTO_SIDE = 2560;
/** More pictures than a thumbnail with all its stickers uses. */
const KEPT_PICTURES = 40;

export interface PictureRef {
  id: string;
  set?: 'art' | 'stickers';
}

type PictureAnswer = OkAnswer<{ bytes: Uint8Array; mime: string }>;

let shipped: Promise<ChurchPictures> | undefined;
export function shippedPictures(): Promise<ChurchPictures> {
  shipped ??= church().assets();
  return shipped;
}

export async function readPicture({ id, set }: PictureRef): Promise<PictureAnswer> {
  if (!set) return church().thumbRead({ id });
  const path = (await shippedPictures())[set].find((picture) => picture.id === id)?.path;
  return path ? church().thumbRead({ path }) : failed('missing');
}

const blobOf = (bytes: Uint8Array, type: string) => new Blob([bytes as Uint8Array<ArrayBuffer>], { type });

const decoded = new Map<string, Promise<ImageBitmap | undefined>>();

/** Returns undefined for an unreadable picture, and tries it again the next time. */
export function loadPicture(ref: PictureRef): Promise<ImageBitmap | undefined> {
  const key = `${ref.set}/${ref.id}`;
  const picture =
    decoded.get(key) ??
    readPicture(ref)
      .then((answer) => (answer.ok ? createImageBitmap(blobOf(answer.bytes, answer.mime)) : Promise.reject()))
      .catch(() => void decoded.delete(key));
  decoded.delete(key);
  decoded.set(key, picture);
  if (decoded.size > KEPT_PICTURES) decoded.delete(decoded.keys().next().value!);
  return picture;
}

export const forgetDecoded = () => decoded.clear();

/** Returns an image URL that is valid while the component is mounted. The picture is read again when `key` changes. */
export function usePictureUrl(key: string, read: () => Promise<PictureAnswer>): string | undefined {
  const [url, setUrl] = useState<string>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for what is read
  useEffect(() => {
    const made = answered(read()).then((answer) =>
      answer.ok ? URL.createObjectURL(blobOf(answer.bytes, answer.mime)) : undefined,
    );
    let isShown = true;
    void made.then((address) => isShown && setUrl(address));
    return () => {
      isShown = false;
      void made.then((address) => address && URL.revokeObjectURL(address));
    };
  }, [key]);
  return url;
}

/** Converts to PNG of a limited size, because the core accepts nothing else. */
export async function keepPicture(file: Blob, kind: 'photo' | 'bg'): Promise<OkAnswer<{ id: string }>> {
  const picture = await createImageBitmap(file).catch(() => null);
  if (!picture) return failed('not-picture');
  const scale = Math.min(1, PHOTO_SIDE / Math.max(picture.width, picture.height));
  const canvas = drawn({ width: picture.width * scale, height: picture.height * scale }, (pen) =>
    pen.drawImage(picture, 0, 0, pen.canvas.width, pen.canvas.height),
  );
  picture.close();
  const bytes = await encoded(canvas, 'image/png');
  return answered(church().thumbPhoto({ bytes, kind }));
}

export interface CutoutStep {
  phase: 'model' | 'cutout';
  percent: number | null;
}

/** When the model can't be downloaded, the reason is "model-" followed by the cause. */
export async function cutOut(
  photoId: string,
  onStep: (step: CutoutStep) => void,
): Promise<OkAnswer<{ id: string; box: ShareBox }>> {
  onStep({ phase: 'cutout', percent: null });
  const unlisten = church().onThumbProgress((progress) => {
    if (!('phase' in progress)) return;
    onStep({
      phase: progress.phase,
      percent: progress.phase === 'model' ? Math.floor(progress.ratio * 100) : null,
    });
  });
  const answer = await answered(church().thumbCutout({ id: photoId })).finally(unlisten);
  if (!answer.ok) return 'modelReason' in answer ? failed(`model-${answer.modelReason}`) : answer;
  const picture = await loadPicture({ id: answer.id });
  if (!picture) return failed('missing');
  const { x, y, width, height } = answer.box;
  const box = {
    x: x / picture.width,
    y: y / picture.height,
    w: width / picture.width,
    h: height / picture.height,
  };
  return { ok: true, id: answer.id, box };
}

/** Bytes that the first cutout has to download; 0 when the model is installed. */
export async function modelBytesDue(): Promise<number> {
  const answer = await church().thumbModel({ action: 'status' });
  return answer.ok && answer.state !== 'ready' ? answer.sizeBytes : 0;
}
