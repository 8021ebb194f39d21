import { createStore } from '#ui/kit/state/store.ts';

export const stageMask = createStore({
  /** The current cut should have a changed background, but its mask is missing. */
  maskMissing: false,
  /** Number of finished mask searches. After each, missing masks may be available. */
  searches: 0,
});
