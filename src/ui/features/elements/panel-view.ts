import { editor } from '#ui/editor/project/editor-store.ts';
import { createStore } from '#ui/kit/state/store.ts';

export const panelView = createStore<{
  picker: string | null;
  /** A new text layer whose sample text the user can replace. */
  typeInto: string | null;
  /** Ids of pictures and videos that will be missing from the export, because their files can't be read. */
  leftOut: string[] | null;
}>({ picker: null, typeInto: null, leftOut: null });

export function showElementList(): void {
  panelView.set({ picker: null });
  editor.pick({ layerId: null });
}
