// Small values that the page remembers on this computer. When the storage fails, they are only forgotten.

/** Returns null for a missing or unreadable value. */
export function readKept(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null');
  } catch {
    return null;
  }
}

export function writeKept(key: string, value: unknown): void {
  try {
    localStorage.setItem(key, JSON.stringify(value));
  } catch {
    // Storage may be full or blocked. The value still applies until the page closes.
  }
}
