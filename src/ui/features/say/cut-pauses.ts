import { MAKE_TEXTS, OFF_TEXTS } from '#ui/editor/ko-editor.ts';
import { pauses } from '#ui/editor/workspace-actions.ts';
import type { IntentRunner } from '#ui/places/steps.ts';

export const cutPauses: IntentRunner<'pause-cut'> = (_, { clip, cutsLocked }) => {
  if (cutsLocked) return { why: OFF_TEXTS.cutsLocked };
  const { commands, count } = pauses.pauseCommandsFor(clip);
  return count > 0
    ? { commands, line: MAKE_TEXTS.pausesCut(count) }
    : { why: pauses.why() ?? OFF_TEXTS.noPauses };
};
