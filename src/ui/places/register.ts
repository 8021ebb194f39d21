// All registered feature parts, by kind and in order. The page's entry file fills this at startup, so read it only when
// needed, not while a module loads.
import { currentFlavor } from '#shared/edition.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import type { Entry, Feature } from './feature.ts';

type Kind = Exclude<keyof Feature, 'edition'>;
type Entries<Of extends Kind> = NonNullable<Feature[Of]>;

const NONE: readonly never[] = [];
const register = createStore<Feature>({});
let unfollow: (() => void)[] = [];

/** Replaces all earlier registrations. Throws when two entries of a kind have the same id. */
export function registerFeatures(features: readonly Feature[]): void {
  const all = new Map<Kind, Entry[]>(Object.keys(register.get()).map((kind) => [kind as Kind, []]));
  for (const { edition, ...feature } of features) {
    if (edition && edition !== currentFlavor()) continue;
    for (const [kind, entries] of Object.entries(feature) as [Kind, readonly Entry[]][]) {
      const list = all.get(kind) ?? [];
      for (const entry of entries) {
        if (list.some(({ id }) => id === entry.id)) throw new Error(`two ${kind} are called ${entry.id}`);
        list.push(entry);
      }
      all.set(kind, list);
    }
  }
  for (const end of unfollow) end();
  unfollow = [];
  for (const [kind, list] of all) {
    list.sort((one, other) => one.order - other.order);
    const show = () => {
      const shown = list.filter(({ when }) => when?.get() ?? true);
      const before: readonly Entry[] = registered(kind);
      const isSame = shown.length === before.length && shown.every((entry, at) => entry === before[at]);
      if (!isSame) register.set({ [kind]: shown });
    };
    show();
    unfollow.push(...list.flatMap(({ when }) => when?.subscribe(show) ?? []));
  }
}

export function registered<Of extends Kind>(kind: Of): Entries<Of> {
  return register.get()[kind] ?? NONE;
}

export function useRegistered<Of extends Kind>(kind: Of): Entries<Of> {
  return useStore(register, () => registered(kind));
}

/** Returns the tab that an id opens, or undefined when no feature has registered it. */
export function tabFor(id: string) {
  const tabs = registered('tabs');
  return tabs.find((tab) => tab.id === id) ?? tabs.find(({ alsoFor }) => alsoFor?.includes(id));
}
