import { editor } from '#ui/editor/project/editor-store.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { registered } from '#ui/places/register.ts';

export const panelView = createStore<{
  picker: string | null;
  /** The word by which the command palette has found the open picker. Its own search begins with it. */
  foundBy: string;
  /** Ids of pictures and videos that will be missing from the export, because their files can't be read. */
  leftOut: string[] | null;
}>({ picker: null, foundBy: '', leftOut: null });

/** Opens the picker that a word stands for, if there is one. */
export function showFoundElement(word: string): void {
  const card = registered('elements').find(({ name, aliases = [] }) => [name, ...aliases].includes(word));
  editor.pick(null);
  panelView.set({ picker: card?.picker ? card.id : null, foundBy: word });
}

export function showElementList(): void {
  panelView.set({ picker: null });
  editor.pick(null);
}
