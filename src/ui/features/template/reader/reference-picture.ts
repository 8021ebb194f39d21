import { isReferenceImage, type ReferenceImage } from '#templates/reference/reference-images.ts';

/** Enough to read letters, and well below the core's limit. */
const LONG_SIDE = 1280;
const QUALITY = 0.8;

/** Returns null for a file that isn't a picture. */
export async function referencePicture(file: File): Promise<ReferenceImage | null> {
  const bitmap = await createImageBitmap(file).catch(() => null);
  if (!bitmap) return null;
  const scale = Math.min(1, LONG_SIDE / Math.max(bitmap.width, bitmap.height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(bitmap.width * scale));
  canvas.height = Math.max(1, Math.round(bitmap.height * scale));
  canvas.getContext('2d')?.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  bitmap.close();
  const picture = { mimeType: 'image/jpeg', data: canvas.toDataURL('image/jpeg', QUALITY).split(',')[1] };
  return isReferenceImage(picture) ? picture : null;
}
