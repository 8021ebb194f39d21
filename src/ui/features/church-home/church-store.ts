import { useEffect } from 'react';
import type { ChurchPicture, ShownProfile } from '#church/hub/requests.ts';
import type { FailedAnswer } from '#shared/answer.ts';
import { auth, onUserChange, refreshAuth } from '#ui/account/auth-store.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';

interface Church {
  name: string;
  denomination: string;
  /** The church's own logo, or the built-in one that it has chosen. */
  mark: Pick<ChurchPicture, 'path' | 'url'> | null;
}

const store = createStore({
  /** Null for a guest, and until the server has answered. */
  church: null as Church | null,
  /** Why the profile couldn't be read. */
  failure: null as string | null,
  marks: [] as readonly ChurchPicture[],
});

/** Counts the readings, so that a response for an earlier user is ignored. */
let turn = 0;
let isFollowing = false;

function churchOf(profile: ShownProfile, marks: readonly ChurchPicture[]): Church {
  const { churchName, denomination, denominationId, churches, markPath: path, markUrl: url } = profile;
  const [first] = churches;
  const builtIn = marks.find(({ id }) => id === (first?.mark?.value ?? denominationId));
  return {
    name: churchName || (first?.name ?? ''),
    denomination,
    mark: path && url ? { path, url } : (builtIn ?? null),
  };
}

export async function reloadChurch(): Promise<void> {
  turn += 1;
  const asked = turn;
  store.set({ failure: null });
  const bridge = qxDesktop!.church!;
  const asking = auth.get().state?.signedIn
    ? bridge.profile().catch((): FailedAnswer => ({ ok: false }))
    : null;
  const { marks } = await bridge.assets().catch(() => ({ marks: [] }));
  store.set({ marks });
  const answer = await asking;
  if (asked !== turn || !answer) return;
  if (answer.ok) return store.set({ church: churchOf(answer.profile, marks) });
  store.set({ failure: answer.reason ?? 'unreachable' });
  await refreshAuth();
}

/** Returns the church's profile. The first use loads it; later it follows the sign-in. */
export function useChurch() {
  useEffect(() => {
    if (isFollowing) return;
    isFollowing = true;
    onUserChange(() => {
      store.set({ church: null });
      void reloadChurch();
    });
  }, []);
  return useStore(store, (state) => state);
}
