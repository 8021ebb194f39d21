import { createStore } from '#ui/kit/store.ts';

/** `maskMissing`: the cut on the stage asks for person blur and is drawn without. */
export const stageMask = createStore({ maskMissing: false });
