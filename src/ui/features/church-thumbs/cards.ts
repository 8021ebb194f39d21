import type { ThumbSize } from '#church/thumbs/thumb-limits.ts';
import { answered, church } from './core-calls.ts';
import { createComposer, paintedCanvas } from './paint/painter.ts';
import { encoded } from './paint/sprites.ts';
import { docOf, type ThumbDoc } from './thumb-doc.ts';

const PREVIEW_SIDE = 480;

/** Returns null when no preview can be made. The card is saved all the same. */
export const previewOf = (doc: ThumbDoc, size: ThumbSize, compose = createComposer()) =>
  compose(doc, size)
    .then((scene) => encoded(paintedCanvas(scene, doc, size, PREVIEW_SIDE), 'image/webp', 0.85))
    .catch(() => null);

export async function newDoc(): Promise<ThumbDoc> {
  const kept = await answered(church().thumbStore({ action: 'get' }));
  return docOf(kept.ok && kept.looks.find(({ id }) => id === kept.defaultLookId)?.doc);
}
