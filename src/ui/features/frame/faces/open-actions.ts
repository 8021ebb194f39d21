import { editor } from '#ui/editor/project/editor-store.ts';
import type { NewClipStep } from '#ui/places/steps.ts';
import { createPlaceActions } from './place-actions.ts';

export const actions = createPlaceActions(editor, () => qxDesktop!.shorts);

export const talkStep: NewClipStep = {
  start({ clipIds }, { talk, exportNow }) {
    if (talk && !exportNow) actions.queueTalk(clipIds);
  },
};
