import { setDesign } from '#ui/editor/looks/edit-look.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { NARRATION_TEXTS as TEXTS } from './ko-narration.ts';
import { keepVoice } from './narration-store.ts';

/** Offers to switch on the source's sound, which a changed voice or dubbing had replaced. */
export function offerSource(text: string): void {
  if (editor.get().clip?.design.sourceVolume !== 0) return;
  const switchOn = () => {
    setDesign({ sourceVolume: null });
    editor.hush();
  };
  editor.say(text, { action: { label: TEXTS.sourceOn, onClick: switchOn } });
}

export function removeNarration(): void {
  const { clip } = editor.get();
  if (clip) keepVoice(clip);
  setDesign({ narration: null });
  offerSource(TEXTS.sourceOff);
}
