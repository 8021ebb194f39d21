import { reviewApproveCommands, reviewSkipCommand } from '#editing/longform/review.ts';
import { isReviewEdit, type ReviewItem } from '#editing/longform/review-items.ts';
import { newId } from '#shared/project/project-types.ts';
import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { pauses } from '#ui/editor/controls/workspace-actions.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { REVIEW } from './ko-long-cut.ts';
import { reviewLooks } from './review-styles.tsx';

export function approveReviewItems(items: readonly ReviewItem[]) {
  const { project, clip, cutsLocked } = editor.get();
  if (!clip || !items[0]) return;
  if (cutsLocked) return editor.say(OFF_TEXTS.cutsLocked);
  const { commands, done, failed } = reviewApproveCommands(items, project, clip.id, newId, {
    looks: reviewLooks(),
    levels: pauses.levels(),
  });
  if (commands.length === 0)
    return editor.say(items.some(isReviewEdit) ? REVIEW.cannotCut : REVIEW.layersFull);
  editor.dispatchAll(commands, `review-ok:${clip.id}:${Date.now()}`);
  editor.say(failed.length > 0 ? REVIEW.partly(done.length, failed.length) : REVIEW.approved(done.length), {
    undo: true,
  });
}

export function rejectReviewItem({ key }: ReviewItem): void {
  const { clip } = editor.get();
  if (clip) editor.dispatch(reviewSkipCommand(clip, [key]));
}
