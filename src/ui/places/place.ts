import { createStore, useStore } from '#ui/kit/state/store.ts';
import type { NoticeTarget } from './feature.ts';
import { registered } from './register.ts';

export interface Place {
  screen: string;
  projectId?: string;
  clipId?: string;
  /** The item that the screen shows first. */
  id?: string;
}

export const HOME_PLACE: Place = { screen: 'home' };

type Guard = (leave: () => void) => unknown;

const store = createStore({ place: HOME_PLACE });
let guard: Guard | null = null;

export const placeNow = (): Place => store.get().place;
export const usePlace = (): Place => useStore(store, (state) => state.place);

export function go(place: Place): void {
  const leave = () => store.set({ place });
  if (guard) guard(leave);
  else leave();
}

export const goHome = () => go(HOME_PLACE);

/**
 * Calls `ask` before the screen is left; the screen changes only when `ask` calls `leave`. The returned function
 * removes the guard.
 */
export function guardLeaving(ask: Guard): () => void {
  guard = ask;
  return () => {
    if (guard === ask) guard = null;
  };
}

/** Does nothing for a target that no feature has registered. */
export const openNoticeTarget: NoticeTarget['open'] = (target, notice) =>
  registered('noticeTargets')
    .find(({ id }) => id === target.screen)
    ?.open(target, notice);
