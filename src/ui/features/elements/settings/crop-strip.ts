import { same } from '#shared/project/checks/fields.ts';
import type { ImageLayer } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { aspectOf, layersOf } from '#ui/editor/layers/layer-actions.ts';
import { defaultLayerRect } from '#ui/editor/layers/layer-boxes.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { ELEMENT_TEXTS } from '../ko-elements.ts';

const placeOf = ({ x, y, w }: ImageLayer) => [x, y, w];

export async function cropImageToStrip(layerId: string): Promise<void> {
  const { clip } = editor.get();
  const layer = clip && layersOf(clip).find(({ id }) => id === layerId);
  if (!clip || layer?.kind !== 'image') return editor.say(ELEMENT_TEXTS.gone);
  const aspect = aspectOf(clip);
  const answer = asRecord(
    await qxDesktop!.shorts.assets.cropStrip({ path: layer.path, aspect }).catch(() => null),
  );
  if (!answer?.ok) return editor.say(ELEMENT_TEXTS.cropFailed, { tone: 'fail' });
  const place = defaultLayerRect('image', aspect, Number(answer.height) / Number(answer.width));
  const now = editor.get().project.clips.find(({ id }) => id === clip.id);
  const latest = now && layersOf(now).find(({ id }) => id === layerId);
  // Where the user has moved it meanwhile, it stays.
  const isMoved = latest?.kind === 'image' && !same(placeOf(layer), placeOf(latest));
  // The copy isn't animated.
  const patch = { ...(!isMoved && place), path: String(answer.path), animated: null };
  const undo = editor.dispatch({ type: 'update-layer', clipId: clip.id, layerId, patch });
  editor.say(undo ? ELEMENT_TEXTS.cropped : ELEMENT_TEXTS.gone, { undo });
}
