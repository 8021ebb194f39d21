import { DONE_TEXTS, WHY_TEXTS } from '#editing/say/ko-say.ts';
import { fillerDeletions } from '#editing/script/filler-deletions.ts';
import { newId } from '#shared/project/project-types.ts';
import { MAKE_TEXTS, OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { pauses } from '#ui/editor/controls/workspace-actions.ts';
import type { IntentRunner } from '#ui/places/steps.ts';

export const cutPauses: IntentRunner<'pause-cut'> = (_, { clip, cutsLocked }) => {
  if (cutsLocked) return { why: OFF_TEXTS.cutsLocked };
  const { commands, count } = pauses.pauseCommandsFor(clip);
  return count > 0
    ? { commands, line: MAKE_TEXTS.pausesCut(count) }
    : { why: pauses.why() ?? OFF_TEXTS.noPauses };
};

export const cutFillers: IntentRunner<'filler-cut'> = (_, { project: { transcript }, clip, cutsLocked }) => {
  if (cutsLocked) return { why: WHY_TEXTS.locked };
  if (!transcript) return { why: WHY_TEXTS.noScript };
  const commands = fillerDeletions(clip, transcript, pauses.levels(), newId);
  return commands.length > 0
    ? { commands, line: DONE_TEXTS.fillers(commands.length) }
    : { why: WHY_TEXTS.noFillers };
};
