import type { KeptValue } from './messages.ts';
import type { PageLink } from './transport.ts';

/**
 * Tells the core each value that the page stores. The browser writes them to the disk only a second later, so a power cut
 * would lose the last ones. `last` are those that the core has: what the browser lacks of them is put back. The text of this function is written into the document, so it must not use anything
 * outside itself.
 */
export function keepStorage(link: PageLink, last: readonly KeptValue[]): void {
  /** The browser writes all values of a moment together, so this one tells how new the others are. */
  const NEWEST = 'desktop-newest';
  const { setItem, removeItem } = Storage.prototype;
  let storage: Storage;
  let newest: number;
  try {
    storage = localStorage;
    newest = Number(storage.getItem(NEWEST));
  } catch {
    // This browser forbids local storage.
    return;
  }

  function put(key: string, text: string | null, at: number): void {
    if (text === null) removeItem.call(storage, key);
    else setItem.call(storage, key, text);
    newest = at;
    setItem.call(storage, NEWEST, String(at));
  }

  for (const { origin, key, text, at } of last) {
    try {
      if (origin === location.origin && at > newest) put(key, text, at);
    } catch {
      // The storage is full.
    }
  }

  function store(key: string, text: string | null): void {
    const at = Math.max(Date.now(), newest + 1);
    put(key, text, at);
    link.tell({ kind: 'stored', origin: location.origin, key, text, at });
  }
  Storage.prototype.setItem = function set(key, text) {
    if (this === storage) store(String(key), String(text));
    else setItem.call(this, key, text);
  };
  Storage.prototype.removeItem = function remove(key) {
    if (this === storage) store(String(key), null);
    else removeItem.call(this, key);
  };
}
