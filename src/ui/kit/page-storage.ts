// Small things that the page remembers on this computer. Storage that fails only costs the memory of them.

/** Null for what is missing or broken. */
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
    // It still holds for this run.
  }
}
