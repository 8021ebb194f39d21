import { createStore } from '#ui/kit/store.ts';

/** The search field is to get the keyboard, as soon as its tab is there. */
export const findWish = createStore({ isWished: false });
