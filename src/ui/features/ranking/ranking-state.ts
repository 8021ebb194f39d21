import { createStore } from '#ui/kit/state/store.ts';

/** Whether the dialog is open. The editor's command palette can open it, too. */
export const rankingDialog = createStore({ isOpen: false });
