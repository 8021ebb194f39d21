import type { Layer } from '#shared/project/project-types.ts';
import { editor } from '#ui/editor/editor-store.ts';
import { layersOf } from '#ui/editor/layer-actions.ts';
import { faceLooks } from '#ui/features/stage/known-faces.ts';

/**
 * A new element that was placed before anybody had looked for faces takes the place beside them once they are known,
 * unless somebody has moved it. `place`: the element where it would go now.
 */
export function awaitFaces({ id, x, y }: Layer, place: () => Layer): void {
  const leave = faceLooks.subscribe(() => {
    leave();
    const { clip, history } = editor.get();
    const layer = clip && layersOf(clip).find((each) => each.id === id);
    if (layer?.x !== x || layer.y !== y || history.future.length > 0) return;
    const { x: freeX, y: freeY } = place();
    if (freeX === x && freeY === y) return;
    const patch = { x: freeX, y: freeY };
    editor.amend({ type: 'update-layer', clipId: clip!.id, layerId: id, patch });
  });
}
