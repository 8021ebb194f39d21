// Some browsers forbid local storage, and then even reading the name `localStorage` throws. The page gets a replacement
// that lasts until it closes.
try {
  localStorage.getItem('');
} catch {
  const items = new Map<string, string>();
  const value: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> = {
    getItem: (key) => items.get(key) ?? null,
    setItem: (key, text) => void items.set(key, text),
    removeItem: (key) => void items.delete(key),
  };
  Object.defineProperty(globalThis, 'localStorage', { value });
}
