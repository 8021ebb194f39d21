// The page's local storage, empty for each test.
import { beforeEach } from 'vitest';

const values = new Map<string, string>();
Object.assign(globalThis, {
  localStorage: {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, text: string) => void values.set(key, text),
    removeItem: (key: string) => void values.delete(key),
  },
});
beforeEach(() => values.clear());
