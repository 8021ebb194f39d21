import type { SourceSeconds } from '#shared/clocks.ts';
import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { createStore } from '#ui/kit/state/store.ts';

/** The moment of the source at which the dialog opens; null while it is closed. */
export const addCut = createStore<{ at: SourceSeconds | null }>({ at: null });

export function openAddCut(at: SourceSeconds): void {
  playhead.pause();
  if (editor.get().cutsLocked) editor.say(OFF_TEXTS.cutsLocked);
  else addCut.set({ at });
}

export const closeAddCut = () => addCut.set({ at: null });
