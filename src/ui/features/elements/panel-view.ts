import { editor } from '#ui/editor/editor-store.ts';
import { createStore } from '#ui/kit/store.ts';

/** What the tab shows beside the picked layer. */
export const panelView = createStore<{
  /** The id of the card whose picker is open. */
  picker: string | null;
  /** A new text layer whose sample waits to be typed over. */
  typeInto: string | null;
  /** The ids of the pictures and videos that the film will lack, while a file can't be read. */
  leftOut: string[] | null;
}>({ picker: null, typeInto: null, leftOut: null });

export function showElementList(): void {
  panelView.set({ picker: null });
  editor.pick({ layerId: null });
}
