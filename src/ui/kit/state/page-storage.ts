// Small values that the page remembers on this computer.

/** Returns null for a missing or unreadable value. */
export function readKept(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null');
  } catch {
    return null;
  }
}

export const writeKept = (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify(value));
