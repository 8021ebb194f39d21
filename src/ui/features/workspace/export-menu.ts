import { createStore } from '#ui/kit/store.ts';

/** The menu beside 「영상 만들기」, which the palette opens, too. */
export const exportMenu = createStore({ isOpen: false });
