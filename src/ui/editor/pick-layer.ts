import { isLayerOn } from '#layers/model/layers-at-moment.ts';
import { playedFromJoined } from '#shared/clocks.ts';
import { clipSpeed, type Layer } from '#shared/project/project-types.ts';
import { type EditorState, editor } from './editor-store.ts';
import { playhead } from './playhead.ts';

/** Most layers have come in by then. */
const ENTERED_SECONDS = 0.6;

export const pickedLayer = ({ clip, layerId }: EditorState): Layer | null =>
  clip?.design.layers?.find(({ id }) => id === layerId) ?? null;

/** Chooses a layer, and nothing beside it. */
export const pickLayer = (layerId: string): void =>
  editor.pick({ layerId, cutId: null, captionId: null, stagePick: null });

/** Takes the playhead to the chosen layer when that isn't on the stage. */
export function showPickedLayer(): void {
  const { clip } = editor.get();
  const layer = pickedLayer(editor.get());
  if (!clip || !layer) return;
  const speed = clipSpeed(clip);
  if (isLayerOn(layer, playhead.get().seconds * speed)) return;
  playhead.seek(playedFromJoined(Math.min(layer.from + ENTERED_SECONDS, (layer.from + layer.to) / 2), speed));
}
