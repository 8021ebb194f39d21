import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Layer, MotionLayer } from '#shared/project/project-types.ts';

export const isCommentCard = (layer: Layer): layer is MotionLayer & { template: 'comment' } =>
  layer.kind === 'motion' && layer.template === 'comment';

export const commentCardsOf = (clip: Clip) => (clip.design.layers ?? []).filter(isCommentCard);

/** A card's lines are its nickname, its comment and its likes. */
export function commentCardTextUpdates(
  clip: Clip,
  cards: readonly { cardId: string; comment: string }[],
): EditCommand[] {
  return cards.flatMap(({ cardId, comment }) => {
    const card = commentCardsOf(clip).find(({ id }) => id === cardId);
    if (!card || !comment.trim() || comment === card.lines[1]) return [];
    // An empty line isn't stored, and the comment would take the nickname's place.
    const [nick = '@', , ...rest] = card.lines;
    return {
      type: 'update-layer',
      clipId: clip.id,
      layerId: cardId,
      patch: { lines: [nick, comment, ...rest] },
    };
  });
}
