// Asks the user once to sign in before work that benefits from an account.
import type { PublicAuthState } from '#server/requests.ts';
import { createStore } from '#ui/kit/state/store.ts';

interface GateState {
  /** The state shown in the prompt; null while it is closed. */
  prompt: Pick<PublicAuthState, 'signedIn'> | null;
  /** The kind of action that waits for the prompt. */
  kind: string | null;
  checking: boolean;
}

interface SignInGateOptions {
  getState: () => Promise<PublicAuthState | undefined>;
  onAuth?: (state: PublicAuthState) => void;
  storage: Pick<Storage, 'getItem' | 'setItem'>;
}

const WITHOUT_AI_KEY = 'without-ai';

/** Continues without asking when no sign-in is possible. */
function mayGoOn(state: PublicAuthState | undefined, chosenWithout: boolean): boolean {
  return chosenWithout || state?.loginConfigured === false || state?.signedIn === true;
}

export type SignInGate = ReturnType<typeof createSignInGate>;

export function createSignInGate({ getState, onAuth, storage }: SignInGateOptions) {
  const store = createStore<GateState>({ prompt: null, kind: null, checking: false });
  let pending: (() => void) | null = null;
  let isWithoutAi = false;
  let isAlive = true;

  const close = () => {
    pending = null;
    store.set({ prompt: null, kind: null });
  };
  const resume = () => {
    const action = pending;
    close();
    action?.();
  };

  return {
    get: store.get,
    subscribe: store.subscribe,

    async run(action: () => void, kind: string): Promise<void> {
      if (pending) return;
      if (isWithoutAi) return action();
      pending = action;
      store.set({ kind, checking: true });
      const state = await getState().catch(() => undefined);
      if (!isAlive) return;
      store.set({ checking: false });
      if (state) onAuth?.(state);
      if (mayGoOn(state, storage.getItem(WITHOUT_AI_KEY) === '1')) resume();
      else store.set({ prompt: state ?? { signedIn: false } });
    },

    complete(state: PublicAuthState): void {
      onAuth?.(state);
      if (state.recommendConfigured === false) store.set({ prompt: state });
      else resume();
    },

    cancel: close,

    withoutAi(): void {
      isWithoutAi = true;
      storage.setItem(WITHOUT_AI_KEY, '1');
      resume();
    },

    /** The screen was closed, so a late response must not start anything. */
    end(): void {
      isAlive = false;
      pending = null;
    },
  };
}
