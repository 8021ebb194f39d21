import type { Box } from '#geometry/crop-framing.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { joinedLength } from '#shared/project/cuts/cut-times.ts';
import { type Clip, type Layer, MAX_LAYERS } from '#shared/project/project-types.ts';
import { aspectOf, layersOf, spanAt } from '#ui/editor/layers/layer-actions.ts';
import { nudgeNewLayer } from '#ui/editor/layers/layer-boxes.ts';
import { intoView } from '#ui/editor/layers/stage-view.ts';
import { besideOthers } from '#ui/features/elements/beside-others.ts';
import { stageDocument } from '#ui/features/elements/stage-facts.ts';

export interface LayerClipboard {
  layer: Layer;
  projectId: string;
  /** The layer lasted as long as its original clip. */
  spannedClip: boolean;
}

export type PasteRefusal = 'empty' | 'creditElsewhere' | 'hasCredit' | 'full';

interface PasteTarget {
  projectId: string;
  clip: Clip;
  at: JoinedSeconds;
  id: string;
  /** The part of the frame that a zoomed stage shows, in shares of the frame. */
  view: Box;
}

const isCredit = (layer: Layer) => layer.kind === 'motion' && layer.template === 'source';

/** Pastes a layer at the playhead. A layer that covered its whole clip covers the new clip as well. */
export function pasteLayer(
  copied: LayerClipboard,
  { projectId, clip, at, id, view }: PasteTarget,
): { layer: Layer } | { why: PasteRefusal } {
  const { brandRow: _row, ...layer } = copied.layer;
  const layers = layersOf(clip);
  const length = joinedLength(clip);
  if (length <= 0) return { why: 'empty' };
  if (isCredit(layer) && projectId !== copied.projectId) return { why: 'creditElsewhere' };
  if (isCredit(layer) && layers.some(isCredit)) return { why: 'hasCredit' };
  if (layers.length >= MAX_LAYERS) return { why: 'full' };
  const copy = { ...layer, id, ...spanAt(clip, at, copied.spannedClip ? length : layer.to - layer.from) };
  const staysPut = isCredit(layer) || (layer.kind === 'blur' && copied.spannedClip);
  if (staysPut) return { layer: copy };
  // A mosaic hides what lies under it at its new place.
  if (copy.kind === 'blur') copy.hides = copy.inPicture = undefined;
  const inView = intoView(copy, aspectOf(clip), view);
  // A copied picture is placed slightly beside its original.
  if (copy.kind === 'image' || copy.kind === 'video')
    return { layer: nudgeNewLayer(inView, layers, aspectOf(clip)) };
  const measured = stageDocument()?.captions?.layerRects[copied.layer.id];
  return { layer: besideOthers(inView, clip, { text: measured }) };
}
