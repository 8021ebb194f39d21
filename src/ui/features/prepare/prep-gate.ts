// Holds work back until everything that it needs has been prepared, and lets it go on by itself afterwards.
import { useEffect, useRef, useState } from 'react';
import { createStore, useStore } from '#ui/kit/store.ts';

export interface PrepItem {
  id: string;
}

export type PrepOutcome = 'done' | 'cancelled' | 'failed';

export interface PrepGateOptions<Item extends PrepItem> {
  /** Which items are ready, by their ids. */
  status: (items: readonly Item[]) => Promise<Readonly<Record<string, boolean>>>;
  /** Prepares items; takes long. */
  find: (items: readonly Item[]) => Promise<PrepOutcome>;
  /** Whether the screen is still shown. */
  alive: () => boolean;
  /** Nothing may run without its preparation. */
  strict: boolean;
  onNote: (note: 'stopped' | 'blocked') => void;
}

interface GateState {
  holding: boolean;
  finding: boolean;
}

export interface HeldRun {
  cancel?: () => void;
  /** Runs the work again, once its preparation has ended. */
  resume?: () => void;
}

/** `options` is asked anew each time. */
export function createPrepGate<Item extends PrepItem>(options: () => PrepGateOptions<Item>) {
  const store = createStore<GateState>({ holding: false, finding: false });
  let heldBy: unknown = null;
  let resumed: unknown = null;
  let waiting: (() => void) | null = null;

  const release = () => {
    heldBy = null;
    store.set({ holding: false, finding: false });
  };

  return {
    get: store.get,
    subscribe: store.subscribe,
    heldBy: () => heldBy,

    /** Runs what waited for its preparation; called when the end of the holding is on the screen. */
    settle(): void {
      const run = store.get().holding ? null : waiting;
      if (!run) return;
      waiting = null;
      run();
    },

    /** True: the work must not run now. It goes on by itself when it gave a way to. */
    async check(token: unknown, items: readonly Item[], { cancel, resume }: HeldRun = {}): Promise<boolean> {
      if (resumed !== null && resumed === token) {
        resumed = null;
        return false;
      }
      if (heldBy !== null) return true;
      if (items.length === 0) return false;
      heldBy = token;
      store.set({ holding: true });
      const ready = await options()
        .status(items)
        .catch(() => ({}) as Record<string, boolean>);
      const missing = items.filter(({ id }) => ready[id] !== true);
      if (missing.length === 0) {
        release();
        return false;
      }
      store.set({ finding: true });
      const outcome = await options()
        .find(missing)
        .catch(() => 'failed' as const);
      const { alive, strict, onNote } = options();
      const isBlocked = outcome === 'cancelled' || (strict && outcome !== 'done');
      if (alive() && !isBlocked && resume) {
        resumed = token;
        waiting = resume;
      }
      release();
      if (!alive()) return true;
      if (!isBlocked) return resume !== undefined;
      cancel?.();
      onNote(outcome === 'cancelled' ? 'stopped' : 'blocked');
      return true;
    },
  };
}

export function usePrepGate<Item extends PrepItem>(options: PrepGateOptions<Item>) {
  const latest = useRef(options);
  latest.current = options;
  const [gate] = useState(() => createPrepGate<Item>(() => latest.current));
  const state = useStore(gate, (all) => all);
  // biome-ignore lint/correctness/useExhaustiveDependencies: settles after each change that was drawn
  useEffect(gate.settle, [gate, state]);
  return { ...state, heldBy: gate.heldBy, check: gate.check };
}
