// Small values that the page remembers on this computer. When the storage fails, they are only forgotten.

/** Returns null for a missing or unreadable value. */
export function readKept(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null');
  } catch {
    return null;
  }
}

/** Returns false when the storage is full or blocked. The value still applies until the page closes. */
export function writeKept(key: string, value: unknown): boolean {
  try {
    localStorage.setItem(key, JSON.stringify(value));
    return true;
  } catch {
    return false;
  }
}
