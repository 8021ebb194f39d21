// A value that lives outside React. Components read a part of it and draw again only when that part changes.
import { useSyncExternalStore } from 'react';

export interface Readable<State> {
  get(): State;
  subscribe(listener: () => void): () => void;
}

export interface Store<State> extends Readable<State> {
  /** Replaces the named fields. Nobody hears of it when they are what they were. */
  set(change: Partial<State>): void;
}

export function createStore<State extends object>(initial: State): Store<State> {
  let state = initial;
  const listeners = new Set<() => void>();
  return {
    get: () => state,
    set(change) {
      const names = Object.keys(change) as (keyof State)[];
      if (names.every((name) => Object.is(state[name], change[name]))) return;
      state = { ...state, ...change };
      for (const listener of [...listeners]) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

/** A part of a store as a store of its own, as the `when` of an entry needs it. */
export function selected<State, Part>(
  store: Readable<State>,
  select: (state: State) => Part,
): Readable<Part> {
  return { get: () => select(store.get()), subscribe: store.subscribe };
}

/** `select` gives a part of the state, never something newly made: whatever is made from it belongs in useMemo. */
export function useStore<State, Part>(store: Readable<State>, select: (state: State) => Part): Part {
  return useSyncExternalStore(store.subscribe, () => select(store.get()));
}
