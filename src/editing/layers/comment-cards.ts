import type { Clip, Layer, MotionLayer } from '#shared/project/project-types.ts';

export const isCommentCard = (layer: Layer): layer is MotionLayer & { template: 'comment' } =>
  layer.kind === 'motion' && layer.template === 'comment';

export const commentCardsOf = (clip: Clip) => (clip.design.layers ?? []).filter(isCommentCard);

/** The lines of the parts that a card can hide. */
export const PART_LINES = { date: 3, likes: 2 } as const;

/**
 * Returns the parts to hide when a card gets these lines. An empty one would be drawn with a sample that nobody has
 * written. A part that was hidden with its text stays hidden.
 */
export function hiddenParts(
  lines: readonly string[],
  before: Pick<MotionLayer, 'lines' | 'hide'> = { lines: [] },
): NonNullable<MotionLayer['hide']> {
  const isWritten = (from: readonly string[], part: keyof typeof PART_LINES) =>
    Boolean(from[PART_LINES[part]]?.trim());
  return (['date', 'likes'] as const).filter(
    (part) => !isWritten(lines, part) || (before.hide?.includes(part) && isWritten(before.lines, part)),
  );
}

export const withoutCards = (clip: Clip): Clip => ({
  ...clip,
  design: { ...clip.design, layers: clip.design.layers?.filter((layer) => !isCommentCard(layer)) },
});
