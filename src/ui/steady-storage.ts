// Where the engine refuses its local storage, even naming `localStorage` throws. The page then remembers for this run only.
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
