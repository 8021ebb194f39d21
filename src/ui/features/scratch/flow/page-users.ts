// Each user has a page of his own. Nobody else can have pictures drawn for its script, or fetch what was ordered for it.
import { type FailedAnswer, failed } from '#shared/answer.ts';
import { auth } from '#ui/account/auth-store.ts';
import { signedCall } from '#ui/account/signed-call.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { MESSAGES } from '../ko-scratch.ts';
import { contentNow, emptyPage, isAwaiting, type PageState, page } from './page-state.ts';
import { NO_RUN, type RunState, runs } from './run-state.ts';

/** The pages of users in whose place somebody else has signed in. */
export const left = createStore({ pages: [] as readonly PageState[] });
/** What the page said about their films. */
export const filmsOf = new Map<string, Partial<RunState>>();

const userNow = () => auth.get().state?.email ?? null;

/** Somebody else has signed in, while something is still on its way to the page's user. */
export function isOthersPage(): boolean {
  const [{ user }, now] = [page.get(), userNow()];
  return user !== null && now !== null && user !== now;
}

/** Like `signedCall`. Whoever signs in for the call as another user begins on his own page. */
export const callAsOwner = <Answer extends { ok: true } | FailedAnswer>(call: () => Promise<Answer>) =>
  signedCall<Answer | FailedAnswer>(async () => (isOthersPage() ? failed('account') : call()));

function turnToUser(): void {
  const [state, user] = [page.get(), userNow()];
  if (user === null || state.user === user) return;
  if (state.user === null) page.set({ user });
  const isBusy = isAwaiting(state) || runs.get().progress;
  if (state.user === null || isBusy) return;

  const { input, linkProduct, items, template, seconds } = state;
  const own = left.get().pages.find((each) => each.user === user);
  left.set({ pages: [...left.get().pages.filter((each) => each !== own), state] });
  const { made, paused, feels, earlierFilms, shownBefore } = runs.get();
  // Whether the film is somebody else's depends on who is signed in, so this reason isn't kept.
  const isOthers = paused?.reason === 'account';
  filmsOf.set(state.user, {
    made,
    paused: isOthers ? { ...paused, reason: 'cancelled' } : paused,
    feels,
    earlierFilms,
    shownBefore,
  });
  runs.set({ ...NO_RUN, earlierFilms: [], ...filmsOf.get(user) });
  // Who changes his account in the middle goes on with his material.
  const begun = { ...emptyPage(), input, linkProduct, items, template, seconds };
  const message = contentNow() && ({ at: 'input', text: MESSAGES.otherUser } as const);
  page.set({ ...(own ?? begun), user, message, draft: {} });
}

/** Shows each user his own page, from now on. */
export function followUser(): void {
  // Whoever has received something still lays it into the page.
  const turnLater = () => {
    if (isOthersPage()) setTimeout(turnToUser);
    else turnToUser();
  };
  auth.subscribe(turnToUser);
  page.subscribe(turnLater);
  runs.subscribe(turnLater);
  turnToUser();
}
