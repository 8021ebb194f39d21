/*
 * Connects sign-in and consent to the running app. At start-up it listens for consent questions,
 * user changes and window focus, and then reads the sign-in state once. Questions become sheets in
 * a shared store, and the dialogs below appear according to that store and the auth store.
 */
import { auth, onUserChange, refreshAuth } from '#ui/account/auth-store.ts';
import { endSheets, openSheet, settleTerms, sheets } from '#ui/account/sheets.ts';
import { selected } from '#ui/kit/state/store.ts';
import type { Feature } from '#ui/places/feature.ts';

function followSignIn(): Promise<void> {
  const { consent } = qxDesktop!.shorts;
  consent.onAsk(async ({ id, kind }) => {
    const yes = (await openSheet(kind)) === 'yes';
    // A failed answer counts as if the request was still waiting, so nothing is stored after it.
    const wasWaiting = await consent.answer({ id, yes }).catch(() => true);
    // The request continued without consent after two minutes, but the answer is stored for next time.
    if (yes && !wasWaiting) consent.set({ [kind]: true }).catch(() => {});
  });
  onUserChange(({ signedIn }) => {
    // Users who aren't signed in are asked nothing.
    if (!signedIn) {
      // A guest has no terms to settle. For "unreadable", "yes" makes settleTerms look again, find
      // nobody signed in and end with "yes" too.
      for (const kind of ['terms', 'unreadable'] as const) endSheets(kind, 'yes');
      // These end with "no", so the requests that asked go on without consent.
      for (const kind of ['adult', 'sns'] as const) endSheets(kind, 'no');
    } else {
      endSheets('sign-in', 'yes');
      void settleTerms();
    }
  });
  window.addEventListener('focus', refreshAuth);
  // Runs after the listeners are set, so that they hear a change that this first read brings.
  return refreshAuth();
}

export const feature: Feature = {
  startUp: [{ id: 'sign-in', order: 200, holdsPicture: true, run: followSignIn }],
  dialogs: [
    {
      id: 'sheets',
      order: 900,
      when: selected(sheets, ({ waiting }) => waiting.length > 0),
      view: async () => (await import('./sheet-views.tsx')).Sheets,
    },
    {
      id: 'lost-sign-in',
      order: 910,
      when: selected(auth, ({ isLost }) => isLost),
      view: async () => (await import('./sheet-views.tsx')).LostSignInToast,
    },
  ],
};
