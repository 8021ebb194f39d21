import { isCommentCard } from '#editing/layers/comment-cards.ts';
import { motionRow } from '#motion/rows.ts';
import type { Layer } from '#shared/project/project-types.ts';
import { LAYER_FACES } from '#ui/editor/layers/layer-faces.ts';
import { stickerName } from '#ui/editor/layers/sticker-name.ts';
import { EFFECT_NAMES } from '#ui/editor/looks/effects/ko-effects.ts';

export const layerKindName = (layer: Layer) =>
  (layer.kind === 'motion' && motionRow(layer.template)?.name) || LAYER_FACES[layer.kind].name;

function ownName(layer: Layer): string | undefined {
  switch (layer.kind) {
    case 'text':
      return layer.text;
    case 'image':
      return stickerName(layer.path);
    case 'effect':
      return EFFECT_NAMES[layer.effect];
    case 'rank':
      return layer.items.map(({ label }) => label).join(' · ');
    case 'motion':
      return (isCommentCard(layer) && layer.lines[1]) || layer.lines.find(Boolean);
    default:
      return undefined;
  }
}

/** `said` is the speech at the layer's start. It distinguishes layers that have no text of their own. */
export const layerName = (layer: Layer, said?: string | null): string =>
  ownName(layer) ?? [layerKindName(layer), said].filter(Boolean).join(' · ');
