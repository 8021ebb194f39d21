import { join } from 'node:path';
import { isWholeWithin } from '#ai/create/field-rules.ts';
import { failed } from '#shared/answer.ts';
import { usablePhoto } from '../../intake/photos/usable-photo.ts';
import { writeFailure, writeWhole } from './place.ts';

/**
 * Copies a photo that the user picked into the flow's folder, so that resuming and new bakes still work after the
 * original was moved.
 */
export async function photoFor(from: string | null | undefined, index: unknown, dir: string) {
  const photo = from && isWholeWithin(index, 0, 99) ? await usablePhoto(from) : null;
  if (!photo) return failed('invalid');
  const path = join(dir, `photo-${index}${photo.extension}`);
  return writeWhole(path, photo.bytes).then(() => ({ ok: true as const, path }), writeFailure);
}
