import { createStore } from '#ui/kit/state/store.ts';

/** Asks the script to focus its search field as soon as the tab is open. */
export const findWish = createStore({ isWished: false });
