import type { Readable } from './store.ts';

interface ListStore<Item> extends Readable<readonly Item[]> {
  /** Loads the list again and returns the new items. */
  reload(): Promise<readonly Item[]>;
  /** Loads the list unless it was loaded before. */
  ensure(): void;
}

/**
 * A list loaded over the bridge. `loader` returns the bridge function that loads it, or nothing while the feature is
 * off. When loading fails, the old list stays.
 */
export function createListStore<Item>(
  loader: () => { list(): Promise<unknown> | unknown } | null | undefined,
): ListStore<Item> {
  let items: readonly Item[] = [];
  let isLoaded = false;
  /** Identifies the latest load while it runs. */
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
