// State outside React. A component reads a part of it and renders again only when that part changes.
import { useSyncExternalStore } from 'react';

export interface Readable<State> {
  get(): State;
  subscribe(listener: () => void): () => void;
}

export interface Store<State> extends Readable<State> {
  /** Replaces the given fields. Listeners are called only when a value has changed. */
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

/** Makes a store from a part of another one, for example for the `when` of an entry. */
export function selected<State, Part>(
  store: Readable<State>,
  select: (state: State) => Part,
): Readable<Part> {
  return { get: () => select(store.get()), subscribe: store.subscribe };
}

/** `select` must return an existing part of the state, not a new object. Derive new objects with useMemo. */
export function useStore<State, Part>(store: Readable<State>, select: (state: State) => Part): Part {
  return useSyncExternalStore(store.subscribe, () => select(store.get()));
}
