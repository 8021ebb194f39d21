// Menus of the editor's top bar that the command palette can open, too.
import { createStore } from '#ui/kit/store.ts';

export const clipMenu = createStore({ isOpen: false });
export const historyMenu = createStore({ isOpen: false });
export const exportMenu = createStore({ isOpen: false });
