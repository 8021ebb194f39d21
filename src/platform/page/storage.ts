import type { PageLink } from './transport.ts';

/**
 * Gives the page a local storage whose values the core keeps. The text of this function is written into the document, so
 * it must not use anything outside itself.
 */
export function keepStorage(link: PageLink, kept: Readonly<Record<string, string>>): void {
  const values = new Map(Object.entries(kept));
  const storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> = {
    getItem: (key) => values.get(key) ?? null,
    setItem(key, text) {
      if (values.get(key) === text) return;
      values.set(key, text);
      link.tell({ kind: 'stored', key, text });
    },
    removeItem(key) {
      if (values.delete(key)) link.tell({ kind: 'stored', key, text: null });
    },
  };
  Object.defineProperty(globalThis, 'localStorage', { value: storage });
}
