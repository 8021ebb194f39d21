import type { Clip, Layer, MotionLayer } from '#shared/project/project-types.ts';

export const isCommentCard = (layer: Layer): layer is MotionLayer & { template: 'comment' } =>
  layer.kind === 'motion' && layer.template === 'comment';

export const commentCardsOf = (clip: Clip) => (clip.design.layers ?? []).filter(isCommentCard);

export const withoutCards = (clip: Clip): Clip => ({
  ...clip,
  design: { ...clip.design, layers: clip.design.layers?.filter((layer) => !isCommentCard(layer)) },
});
