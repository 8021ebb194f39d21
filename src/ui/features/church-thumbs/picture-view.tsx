/*
 * Shows a picture by its reference, and nothing while no URL is available.
 */
import { type PictureRef, readPicture, usePictureUrl } from './pictures.ts';

export function PictureView({ id, set }: PictureRef) {
  const url = usePictureUrl(`${set}/${id}`, () => readPicture({ id, set }));
  return url ? <img src={url} alt="" draggable={false} decoding="async" /> : null;
}
