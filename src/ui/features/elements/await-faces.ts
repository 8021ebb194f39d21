import type { Clip, Layer } from '#shared/project/project-types.ts';
import { layersOf } from '#ui/editor/layers/layer-actions.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { areFacesKnown, faceLooks } from '#ui/features/stage/picture/known-faces.ts';

/** The title is moved away from faces first, and the element then has to avoid the title. */
const TITLE_FIRST_MS = 1500;

/**
 * Moves a new element away from faces once they are known, unless the user has moved it. `place` returns the element at
 * its new position in the clip, which may have more elements by then.
 */
export function awaitFaces(inserted: Layer, clip: Clip, place: (clip: Clip) => Layer): void {
  if (areFacesKnown(editor.get().project, clip)) return;
  const leave = faceLooks.subscribe(() => {
    leave();
    setTimeout(() => {
      const { clip: open, history } = editor.get();
      const { id: layerId } = inserted;
      const isThere = open?.id === clip.id && layersOf(open).some(({ id }) => id === layerId);
      if (!isThere || history.future.length > 0) return;
      const free = place(open);
      const patch = { x: free.x, y: free.y, ...('w' in free && { w: free.w }) };
      editor.amend({ type: 'settle-layer', clipId: clip.id, layerId, inserted, patch });
    }, TITLE_FIRST_MS);
  });
}
