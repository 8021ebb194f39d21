// Asks the user once to sign in before work that benefits from an account.
import type { PublicAuthState } from '#server/requests.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';

interface GateState {
  /** The state shown in the prompt; null while it is closed. */
  prompt: Pick<PublicAuthState, 'signedIn'> | null;
}

const WITHOUT_AI_KEY = 'without-ai';

/** Continues without asking when no sign-in is possible. */
function mayGoOn(state: PublicAuthState | undefined, chosenWithout: boolean): boolean {
  return chosenWithout || state?.loginConfigured === false || state?.signedIn === true;
}

export type SignInGate = ReturnType<typeof createSignInGate>;

export function createSignInGate(getState: () => Promise<PublicAuthState | undefined>) {
  const store = createStore<GateState>({ prompt: null });
  let pending: (() => void) | null = null;
  let isWithoutAi = false;

  const close = () => {
    pending = null;
    store.set({ prompt: null });
  };
  const resume = () => {
    const action = pending;
    close();
    action?.();
  };

  return {
    get: store.get,
    subscribe: store.subscribe,

    async run(action: () => void): Promise<void> {
      if (pending) return;
      if (isWithoutAi) return action();
      pending = action;
      const state = await getState().catch(() => undefined);
      if (mayGoOn(state, readKept(WITHOUT_AI_KEY) === 1)) resume();
      else store.set({ prompt: state ?? { signedIn: false } });
    },

    complete(state: PublicAuthState): void {
      if (state.recommendConfigured === false) store.set({ prompt: state });
      else resume();
    },

    cancel: close,

    withoutAi(): void {
      isWithoutAi = true;
      writeKept(WITHOUT_AI_KEY, 1);
      resume();
    },
  };
}
