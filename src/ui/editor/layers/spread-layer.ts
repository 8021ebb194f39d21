// Runs a quick action on the selected layer, for the stage's toolbar and the panel.
import { type JoinedSeconds, joinedFromPlayed } from '#shared/clocks.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { type Clip, clipSpeed, newId } from '#shared/project/project-types.ts';
import { playhead } from '../playing/playhead.ts';
import { editor, pickedIn } from '../project/editor-store.ts';
import { LAYER_BLOCK_TEXTS, spreadText } from './ko-layers.ts';
import {
  aspectOf,
  type BoxFacts,
  isReplacedByCopies,
  type LayerActionId,
  type LayerSpan,
  layerActionCommand,
  layersOf,
  planSpread,
  wholeClipSpan,
} from './layer-actions.ts';
import { layerFrameRect } from './layer-boxes.ts';

export const playheadOutput = (clip: Clip): JoinedSeconds =>
  joinedFromPlayed(playhead.get().seconds, clipSpeed(clip));

/** The times that layers had before they were extended over the whole clip. */
const leftSpans = new Map<string, LayerSpan>();

/** Without measured `facts`, the layer's box is estimated. */
export function spreadLayer(mode: LayerActionId, facts?: BoxFacts): void {
  const { project, clip, layersLocked } = editor.get();
  const layerId = pickedIn(editor.get(), 'layer');
  const layer = clip && layersOf(clip).find(({ id }) => id === layerId);
  if (!clip || !layer) return;
  if (layersLocked) {
    editor.say(LAYER_BLOCK_TEXTS.locked);
  } else if (mode === 'whole') {
    const key = `${project.id}:${clip.id}:${layer.id}`;
    const answer = wholeClipSpan(layer, clip, playheadOutput(clip), leftSpans.get(key));
    if (!answer) return;
    if (answer.remember) leftSpans.set(key, answer.remember);
    // A pinned layer would immediately cover the whole clip again, so it is unpinned.
    const patch = { ...answer.patch, pinned: null };
    editor.dispatch({ type: 'update-layer', clipId: clip.id, layerId: layer.id, patch });
  } else if (mode === 'allClips') {
    const { targets, skipped } = planSpread(project.clips, clip, layer);
    let replaced = 0;
    const commands = targets.flatMap(({ clipId, span }): EditCommand[] => {
      const other = project.clips.find(({ id }) => id === clipId)!;
      const { foundIn, ...spot } = other.autoTitle ?? {};
      // Copies share their id. So a corrected price takes the place of the old one instead of standing beside it.
      const id = isReplacedByCopies(layer) ? layer.id : newId();
      const place = layersOf(other).findIndex((own) => own.id === id);
      if (place >= 0) replaced += 1;
      return [
        { type: 'remove-layer', clipId, layerId: id },
        { type: 'add-layer', clipId, layer: { ...layer, ...span, id } },
        { type: 'move-layer', clipId, layerId: id, toIndex: place < 0 ? layersOf(other).length : place },
        // Without `foundIn`, the clip counts as one whose elements need their places.
        { type: 'set-auto-title', clipId, spot },
      ];
    });
    const undo = editor.dispatchAll(commands, `layer-all:${newId()}`);
    editor.say(spreadText(targets.length, replaced, skipped), { undo });
  } else {
    const measured = facts ?? { box: layerFrameRect(layer, aspectOf(clip)), unmeasured: true };
    const command = layerActionCommand(mode, { ...measured, clip, layer });
    if (command) editor.dispatch(command);
  }
}
