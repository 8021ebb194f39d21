import { isLayerOn } from '#layers/model/layers-at-moment.ts';
import { joinedFromPlayed } from '#shared/clocks.ts';
import { clipSpeed } from '#shared/project/project-types.ts';
import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { pickedOnStage } from '#ui/editor/layers/shown-layers.ts';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { editor, pickedIn } from '#ui/editor/project/editor-store.ts';
import { createStore } from '#ui/kit/state/store.ts';
import type { Control } from '#ui/places/feature.ts';
import type { LayerClipboard } from './hand/paste-layer.ts';

/** Kept until the page closes, so that a layer can be pasted into another clip or project. */
export const layerClipboard = createStore<{ copied: LayerClipboard | null }>({ copied: null });

const ARROWS = [
  ['←', -1, 0],
  ['→', 1, 0],
  ['↑', 0, -1],
  ['↓', 0, 1],
] as const;
/** How far the arrow keys move a layer, in shares of the frame. */
const STEPS = [
  ['', 0.004],
  ['⇧', 0.04],
] as const;

export const NUDGES = ARROWS.flatMap(([arrow, x, y]) =>
  STEPS.map(([shift, step]) => ({
    id: `nudgeLayer${shift}${arrow}`,
    key: `${shift}${arrow}`,
    by: { x: x * step, y: y * step },
  })),
);

/** Whether the selected layer is visible at the playhead. The stage may still show the moment before a jump. */
function isPickedInSight(): boolean {
  const { clip } = editor.get();
  const layerId = pickedIn(editor.get(), 'layer');
  const layer = clip?.design.layers?.find(({ id }) => id === layerId);
  if (!clip || !layer || !pickedOnStage.get().box) return false;
  return isLayerOn(layer, joinedFromPlayed(playhead.get().seconds, clipSpeed(clip)));
}

const whyLocked = () => (editor.get().layersLocked ? OFF_TEXTS.layersLocked : null);

export const LAYER_CONTROLS: readonly Control[] = [
  ...NUDGES.map(
    ({ id, key }): Control => ({
      id,
      // Comes before the playhead's controls, which use the same keys.
      order: 90,
      name: '요소 옮기기',
      keys: [key],
      repeats: true,
      claimsKey: isPickedInSight,
    }),
  ),
  {
    id: 'copyLayer',
    order: 340,
    name: '요소 복사',
    group: 'edit',
    aliases: ['copy'],
    keys: ['⌘C'],
    tellsWhy: true,
    claimsKey() {
      return editor.get().picked !== null && !getSelection()?.toString();
    },
    why() {
      const { picked } = editor.get();
      if (picked?.kind === 'layer') return null;
      return picked?.kind === 'cut'
        ? '컷은 복사할 수 없어요. 복사할 요소를 골라 주세요'
        : '복사할 요소를 먼저 골라 주세요';
    },
  },
  {
    id: 'pasteLayer',
    order: 341,
    name: '요소 붙이기',
    group: 'edit',
    aliases: ['붙여넣기', 'paste'],
    keys: ['⌘V'],
    tellsWhy: true,
    claimsKey: () => layerClipboard.get().copied !== null,
    why: () => (layerClipboard.get().copied ? whyLocked() : '복사한 요소가 없어요'),
    reads: [layerClipboard],
  },
];
