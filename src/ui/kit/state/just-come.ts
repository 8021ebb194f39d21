/**
 * What was lost can come by itself while the user presses for it once more, as the message about it has advised. Whoever
 * presses before he can have seen it still means that one, and doesn't order another.
 */
const UNSEEN_MS = 3000;

/** By what has come, when it came. */
const came = new Map<string, number>();

/** Call this when something has come without another press. */
export const noteCome = (what: string): void => void came.set(what, Date.now());

/** The computer's clock may have been set back since. */
export const hasJustCome = (what: string): boolean =>
  Math.abs(Date.now() - (came.get(what) ?? 0)) < UNSEEN_MS;
