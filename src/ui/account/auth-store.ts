import type { LoginProvider, PublicAuthState } from '#server/requests.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import { createStore, selected, useStore } from '#ui/kit/state/store.ts';

interface AuthState {
  /** Null until the state has been read. */
  state: PublicAuthState | null;
  /** A sign-in that waits for the browser or an e-mail. It outlives its form. */
  waiting: { provider: LoginProvider; email?: string } | null;
  hasFailed: boolean;
  /** The sign-in ended without the user signing out. */
  isLost: boolean;
}

export const auth = createStore<AuthState>({ state: null, waiting: null, hasFailed: false, isLost: false });
/** Tells users apart. An e-mail address doesn't belong in the page's open storage. */
export const userKey = () => fnv1aKey(auth.get().state?.email ?? '');
export const useAuth = () => useStore(auth, ({ state }) => state);

/** For screens that need a server. True until the state has been read, so that their rows don't appear late. */
export const mayHaveServer = selected(auth, ({ state }) => state?.recommendConfigured !== false);

/** For functions that need an account. False in builds without a sign-in. */
export const canSignIn = selected(
  auth,
  ({ state }) => state?.loginConfigured === true || state?.signedIn === true,
);

/** Counts the user's actions, so that an older read is ignored. */
let turn = 0;

/** Sets the state after the user's own action. */
export function takeAuth(state: PublicAuthState): void {
  turn += 1;
  auth.set({ state, isLost: false });
}

/** Reads the state again on focus and after a refused call, because no event reports a failed renewal. */
export async function refreshAuth(): Promise<void> {
  const asked = turn;
  const state = await globalThis.qxDesktop?.shorts.auth.getState().catch(() => null);
  const { state: before, isLost } = auth.get();
  if (!state || asked !== turn || JSON.stringify(state) === JSON.stringify(before)) return;
  auth.set({ state, isLost: !state.signedIn && (isLost || before?.signedIn === true) });
}

/**
 * Returns whether the user is no longer signed in. Ask this after a failure without a reason, because an expired
 * sign-in looks like a broken connection.
 */
export async function hasSignInEnded(): Promise<boolean> {
  await refreshAuth();
  return auth.get().state?.signedIn === false;
}

let isStopped = false;

/** Cancels a waiting sign-in, so that the user can try another method. */
export function stopSignIn(): void {
  isStopped = true;
  qxDesktop!.shorts.auth.logout({ scope: 'local' }).catch(() => {});
}

/** Returns null when the sign-in failed or was cancelled, or when another one is still waiting. */
export async function signIn(
  request: Parameters<NonNullable<typeof qxDesktop>['shorts']['auth']['login']>[0],
) {
  if (auth.get().waiting) return null;
  auth.set({ waiting: request, hasFailed: false });
  isStopped = false;
  const answer = await qxDesktop!.shorts.auth.login(request).catch(() => null);
  const state = answer?.ok && !isStopped ? answer.state : null;
  if (state) takeAuth(state);
  auth.set({ waiting: null, hasFailed: !state && !isStopped });
  return state;
}

/** The core signs out immediately, without waiting for the server. */
export function signOut(): void {
  const { state } = auth.get();
  if (state) takeAuth({ ...state, signedIn: false, email: null });
  qxDesktop!.shorts.auth.logout({ scope: 'local' }).then(refreshAuth, refreshAuth);
}

/** Calls the listener when another user or nobody is signed in, and for the first state that is read. */
export function onUserChange(listener: (state: PublicAuthState) => void): void {
  let user: string | undefined;
  const look = () => {
    const { state } = auth.get();
    const now = `${state?.signedIn} ${state?.email}`;
    if (!state || now === user) return;
    user = now;
    listener(state);
  };
  auth.subscribe(look);
  look();
}

/**
 * Call this when work begins that is ordered piece by piece. Returns a function that tells whether the rest may be
 * ordered: another user who has signed in meanwhile doesn't pay for it. Signing out and in again doesn't end the work.
 */
export function forOneUser(): () => boolean {
  let payer = auth.get().state?.email;
  return () => {
    const now = auth.get().state?.email;
    payer ??= now;
    return !now || now === payer;
  };
}
