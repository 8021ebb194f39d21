import { asRecord } from '#shared/record.ts';
import { aspectOf, layersOf } from '#ui/editor/layers/layer-actions.ts';
import { defaultLayerRect } from '#ui/editor/layers/layer-boxes.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { ELEMENT_TEXTS } from '../ko-elements.ts';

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
  // The copy isn't animated.
  const patch = { ...place, path: String(answer.path), animated: null };
  const undo = editor.dispatch({ type: 'update-layer', clipId: clip.id, layerId, patch });
  editor.say(undo ? ELEMENT_TEXTS.cropped : ELEMENT_TEXTS.gone, { undo });
}
