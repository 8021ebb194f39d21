import type { Readable } from './store.ts';

interface ListStore<Item> extends Readable<readonly Item[]> {
  /** Loads again; answers what the store then holds. */
  reload(): Promise<readonly Item[]>;
  /** Loads once. */
  ensure(): void;
}

/**
 * A list that comes over the bridge. `loader` answers the part of the bridge that has it, or nothing while the feature
 * is off; a load that fails leaves the list as it was.
 */
export function createListStore<Item>(
  loader: () => { list(): Promise<unknown> | unknown } | null | undefined,
): ListStore<Item> {
  let items: readonly Item[] = [];
  let isLoaded = false;
  /** The latest load, while it runs. */
  let running: object | null = null;
  const listeners = new Set<() => void>();

  const read = async () => {
    try {
      return await loader()?.list();
    } catch {
      return null;
    }
  };
  const reload = async () => {
    const load = {};
    running = load;
    const answer = await read();
    if (running === load) running = null;
    if (Array.isArray(answer)) {
      items = answer;
      isLoaded = true;
    }
    for (const listener of [...listeners]) listener();
    return items;
  };
  return {
    get: () => items,
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    reload,
    ensure() {
      if (!isLoaded && !running) void reload();
    },
  };
}
