import { createStore } from '#ui/kit/store.ts';

export const stageMask = createStore({
  /** The cut on the stage asks for person blur and is drawn without. */
  maskMissing: false,
  /** How many searches for masks have ended: after each, what was missing may be there. */
  searches: 0,
});
