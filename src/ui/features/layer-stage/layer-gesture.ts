import type { Patch } from '#shared/project/edit-commands.ts';
import { type Layer, newId } from '#shared/project/project-types.ts';
import { beginDragStep } from '#ui/editor/project/drag-step.ts';
import { editor } from '#ui/editor/project/editor-store.ts';

/** Selects a layer without changing the panel, because the press may become a drag. */
export const pickLayer = (layerId: string): void => editor.pick({ kind: 'layer', id: layerId });

export function layerGesture(clipId: string, layerId: string) {
  const { send, end } = beginDragStep(`layer-drag:${newId()}`);
  const update = (patch: Patch<Layer>) => send({ type: 'update-layer', clipId, layerId, patch });
  return { update, end };
}
