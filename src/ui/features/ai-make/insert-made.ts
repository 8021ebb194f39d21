import type { AiComment } from '#ai/create/pick-job.ts';
import { commentCardsOf, hiddenParts, withoutCards } from '#editing/layers/comment-cards.ts';
import { commentCardLines, commentLayerCommands, commentPlace } from '#editing/layers/comment-layers.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import type { AssetItem } from '#media/library/types.ts';
import { motionSize } from '#motion/motion-size.ts';
import { layersOf } from '#ui/editor/layers/layer-actions.ts';
import { type EditorState, editor, pickedIn } from '#ui/editor/project/editor-store.ts';
import { surroundingsOf } from '#ui/features/elements/comments/surroundings.ts';
import { insertLayer, showEntered, updateLayer, whyNoLayer } from '#ui/features/elements/insert-layers.ts';
import { applyAsset } from '#ui/features/library/asset-actions.ts';
import { usesOf } from '#ui/features/library/asset-uses.ts';
import { aiMake, changeComments } from './ai-store.ts';
import { AI_TEXTS } from './ko-ai-make.ts';

const THEME = 'white';

export async function insertAiResult(item: AssetItem): Promise<void> {
  const layerCount = () => layersOf(editor.get().clip!).length;
  const before = layerCount();
  await applyAsset(item, usesOf(item)[0]!);
  if (layerCount() > before) editor.say(AI_TEXTS.inserted);
}

export const pickedCard = (state: EditorState) =>
  state.clip ? commentCardsOf(state.clip).find(({ id }) => id === pickedIn(state, 'layer')) : undefined;

/** An empty nickname isn't stored, and the comment text would then be read as the nickname. */
const named = (comment: AiComment) => ({ ...comment, nick: comment.nick || AI_TEXTS.nameless });

function markUsed(): void {
  const { comments } = aiMake.get();
  const { id } = editor.get().clip!;
  if (comments[id]) changeComments(id, { ...comments[id], isUsed: true });
}

function insertCard(lines: string[]) {
  const { renderSize } = geometryFor(editor.get().clip?.design.aspect);
  const { width: w, height: h } = motionSize({ template: 'comment', lines }, renderSize);
  return insertLayer(
    (base, clip) => {
      const { avoid, canvas } = surroundingsOf(withoutCards(clip));
      const place = commentPlace([lines], avoid, canvas);
      const card = { template: 'comment', theme: THEME, lines, hide: hiddenParts(lines) };
      return { ...base, ...place, ...card, kind: 'motion', masked: true };
    },
    { text: { offsetX: 0, offsetY: 0, w, h } },
  );
}

export function insertAiComment(comment: AiComment): void {
  const lines = commentCardLines(named(comment));
  const card = pickedCard(editor.get());
  const isIn = card ? updateLayer(card, { lines, hide: hiddenParts(lines, card) }) : insertCard(lines);
  if (!isIn) return;
  markUsed();
  editor.say(AI_TEXTS.inserted);
}

export function insertAllAiComments(comments: readonly AiComment[]): void {
  const why = whyNoLayer(editor.get());
  if (why) {
    editor.say(why);
    return;
  }
  const clip = editor.get().clip!;
  const options = { ...surroundingsOf(clip), theme: THEME };
  const { commands, timed, dropped } = commentLayerCommands(clip, comments.map(named), options);
  const undo = editor.dispatchAll(commands, `ai-comments:${clip.id}:${Date.now()}`);
  markUsed();
  editor.say(AI_TEXTS.insertedAll(commands.length, timed, dropped), { undo });
  if (commands[0]) showEntered(commands[0].layer);
}
