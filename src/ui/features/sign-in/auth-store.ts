// Who is signed in, as far as the page knows.
import type { LoginProvider, PublicAuthState } from '#server/requests.ts';
import { createStore, selected, useStore } from '#ui/kit/store.ts';

interface AuthState {
  /** Null until it has been read. */
  state: PublicAuthState | null;
  /** A sign-in that waits for the browser or the mail. It outlives its form. */
  waiting: { provider: LoginProvider; email?: string } | null;
  hasFailed: boolean;
  /** The sign-in has ended without the user's doing. */
  isLost: boolean;
}

export const auth = createStore<AuthState>({ state: null, waiting: null, hasFailed: false, isLost: false });
export const useAuth = () => useStore(auth, ({ state }) => state);

/** For screens that can do nothing in a build without servers. True until the state is read, so that no row comes late. */
export const mayHaveServer = selected(auth, ({ state }) => state?.recommendConfigured !== false);

/** For what needs an account: a guest is offered the sign-in, and a build without one has nothing to offer. */
export const canSignIn = selected(
  auth,
  ({ state }) => state?.loginConfigured === true || state?.signedIn === true,
);

/** Counts what the user did, so that a read from before it is dropped. */
let turn = 0;

/** For a change that the user asked for. */
export function takeAuth(state: PublicAuthState): void {
  turn += 1;
  auth.set({ state, isLost: false });
}

/** No push tells of a failed renewal, so the state is read again on focus and after a refused call. */
export async function refreshAuth(): Promise<void> {
  const asked = turn;
  const state = await globalThis.qxDesktop?.shorts.auth.getState().catch(() => null);
  const { state: before, isLost } = auth.get();
  if (!state || asked !== turn || JSON.stringify(state) === JSON.stringify(before)) return;
  auth.set({ state, isLost: !state.signedIn && (isLost || before?.signedIn === true) });
}

/** For a failure that has no reason: a sign-in that has ended looks like a broken connection. */
export async function hasSignInEnded(): Promise<boolean> {
  await refreshAuth();
  return auth.get().state?.signedIn === false;
}

let isStopped = false;

/** Ends the sign-in that waits, so that the user can try another way. */
export function stopSignIn(): void {
  isStopped = true;
  qxDesktop!.shorts.auth.logout({ scope: 'local' }).catch(() => {});
}

/** Null when it failed or was stopped, or another sign-in still waits. */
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

/** The core forgets the sign-in at once; nobody waits until the service has heard of it. */
export function signOut(scope?: 'local'): void {
  const { state } = auth.get();
  if (state) takeAuth({ ...state, signedIn: false, email: null });
  qxDesktop!.shorts.auth.logout({ scope }).then(refreshAuth, refreshAuth);
}

/** Calls back whenever another user, or nobody, is signed in; also for the first state that is read. */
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
