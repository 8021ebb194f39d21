import { setDesign } from '#ui/editor/looks/edit-look.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { NARRATION_TEXTS as TEXTS } from './ko-narration.ts';
import { forgetSpoken } from './speak-line.ts';

/** A changed voice or dubbing had muted the source, so its sound is switched on again. */
export function removeNarration(): void {
  const narration = editor.get().clip?.design.narration;
  setDesign({ narration: null });
  if (narration) forgetSpoken(narration);
  if (editor.get().clip?.design.sourceVolume === 0)
    editor.say(TEXTS.sourceOff, {
      action: { label: TEXTS.sourceOn, onClick: () => setDesign({ sourceVolume: null }) },
    });
}
