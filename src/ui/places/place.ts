// Which screen is shown, and the ways to another.
import { createStore, useStore } from '#ui/kit/store.ts';
import type { NoticeTarget } from './feature.ts';
import { registered } from './register.ts';

export interface Place {
  screen: string;
  projectId?: string;
  /** The clip to begin with. */
  clipId?: string;
  /** What else the screen is to show first. */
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

/** Until the answered function is called, the screen is left only when `ask` calls `leave`: after a save, or a question. */
export function guardLeaving(ask: Guard): () => void {
  guard = ask;
  return () => {
    if (guard === ask) guard = null;
  };
}

/** A target that nobody has registered leads nowhere. */
export const openNoticeTarget: NoticeTarget['open'] = (target, notice) =>
  registered('noticeTargets')
    .find(({ id }) => id === target.screen)
    ?.open(target, notice);
