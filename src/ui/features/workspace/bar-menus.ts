import { createStore } from '#ui/kit/state/store.ts';

export const clipMenu = createStore({ isOpen: false });
export const historyMenu = createStore({ isOpen: false });
export const exportMenu = createStore({ isOpen: false });
