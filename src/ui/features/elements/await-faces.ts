import type { Clip, Layer } from '#shared/project/project-types.ts';
import { layersOf } from '#ui/editor/layers/layer-actions.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { areFacesKnown, faceLooks } from '#ui/features/stage/picture/known-faces.ts';
import { besideAgain, spotOf } from './beside-others.ts';

/** The title is moved away from faces first, and the element then has to avoid the title. */
const TITLE_FIRST_MS = 1500;

/** Moves a new element away from faces once they are known, unless the user has moved it. */
export function awaitFaces({ id: layerId }: Layer, clip: Clip): void {
  if (areFacesKnown(editor.get().project, clip)) return;
  const leave = faceLooks.subscribe(() => {
    leave();
    setTimeout(() => {
      const { clip: open, history } = editor.get();
      const inserted = open?.id === clip.id && layersOf(open).find(({ id }) => id === layerId);
      if (!inserted || history.future.length > 0) return;
      const patch = spotOf(besideAgain(inserted, open));
      editor.amend({ type: 'settle-layer', clipId: clip.id, layerId, inserted, patch });
    }, TITLE_FIRST_MS);
  });
}
