import { createStore } from '#ui/kit/store.ts';

/** The dialog as the editor's palette opens it. */
export const rankingDialog = createStore({ isOpen: false });
