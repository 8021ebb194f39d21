import { setDesign } from '#ui/editor/looks/edit-look.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { NARRATION_TEXTS as TEXTS } from './ko-narration.ts';

/** A changed voice or dubbing had muted the source, so its sound is switched on again. */
export function removeNarration(): void {
  setDesign({ narration: null });
  if (editor.get().clip?.design.sourceVolume === 0)
    editor.say(TEXTS.sourceOff, {
      action: { label: TEXTS.sourceOn, onClick: () => setDesign({ sourceVolume: null }) },
    });
}
