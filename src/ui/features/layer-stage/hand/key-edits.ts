import { newId } from '#shared/project/project-types.ts';
import type { Point } from '#shared/render/caption-types.ts';
import { spansWholeClip } from '#ui/editor/layers/layer-actions.ts';
import { pickedOnStage } from '#ui/editor/layers/shown-layers.ts';
import { stageView } from '#ui/editor/layers/stage-view.ts';
import { editor, pickedIn } from '#ui/editor/project/editor-store.ts';
import { newLayerStart, showEntered } from '#ui/features/elements/insert-layers.ts';
import { HAND_TEXTS, PASTE_TEXTS } from '../ko-layer-stage.ts';
import { layerClipboard, NUDGES } from '../layer-controls.ts';
import { pickLayer } from '../layer-gesture.ts';
import { anchorRangeOf } from './motion-range.ts';
import { pasteLayer } from './paste-layer.ts';
import { movedLayer } from './place-drag.ts';

function pickedLayer() {
  const state = editor.get();
  return state.clip?.design.layers?.find(({ id }) => id === pickedIn(state, 'layer'));
}

function nudge(by: Point): void {
  const { clip } = editor.get();
  const layer = pickedLayer();
  const { box } = pickedOnStage.get();
  if (!clip || !layer || !box) return;
  const { patch } = movedLayer(layer, box, by, undefined, anchorRangeOf(layer, clip));
  const command = { type: 'update-layer', clipId: clip.id, layerId: layer.id, patch } as const;
  editor.dispatchCoalesced(command, `layer-keys:${clip.id}:${layer.id}`);
}

function copy(): void {
  const { project, clip } = editor.get();
  const layer = pickedLayer();
  if (!clip || !layer) return;
  layerClipboard.set({ copied: { layer, projectId: project.id, spannedClip: spansWholeClip(layer, clip) } });
  editor.say(HAND_TEXTS.copied);
}

function paste(): void {
  const { project, clip } = editor.get();
  const { copied } = layerClipboard.get();
  if (!clip || !copied) return;
  const pasted = pasteLayer(copied, {
    projectId: project.id,
    clip,
    at: newLayerStart(clip),
    id: newId(),
    view: stageView(),
  });
  if ('why' in pasted) editor.say(PASTE_TEXTS[pasted.why]);
  else if (editor.dispatch({ type: 'add-layer', clipId: clip.id, layer: pasted.layer })) {
    pickLayer(pasted.layer.id);
    showEntered(pasted.layer);
  }
}

/** Keyed by the id of their control. */
export const keyEdits = {
  ...Object.fromEntries(NUDGES.map(({ id, by }) => [id, () => nudge(by)])),
  copyLayer: copy,
  pasteLayer: paste,
};
