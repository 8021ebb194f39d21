import type { Patch } from '#shared/project/edit-commands.ts';
import { type Layer, newId } from '#shared/project/project-types.ts';
import { editor } from '#ui/editor/project/editor-store.ts';

/** Selects a layer without changing the panel, because the press may become a drag. */
export const pickLayer = (layerId: string): void => editor.pick({ kind: 'layer', id: layerId });

/** Merges all changes of one drag into one undo step, however long it takes. */
export function layerGesture(clipId: string, layerId: string) {
  const key = `layer-drag:${newId()}`;
  let changed = false;
  return {
    update(patch: Patch<Layer>): void {
      const command = { type: 'update-layer', clipId, layerId, patch } as const;
      changed = editor.dispatchCoalesced(command, key, { goesOn: changed }) || changed;
    },
    cancel(): void {
      if (changed) editor.undo();
    },
  };
}
