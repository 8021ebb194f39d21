/**
 * Paid answers that found no place, for example because their clip was deleted or left meanwhile. The same request gets
 * them again instead of ordering anew.
 */
import { auth } from '#ui/account/auth-store.ts';

const unused = new Map<string, unknown>();
const keyOf = (request: unknown) => JSON.stringify([auth.get().state?.email, request]);

/** Keeps an answer for the next request like this one. */
export const keepUnused = (request: unknown, answer: unknown) => void unused.set(keyOf(request), answer);

/** Call `giveBack` when the answer couldn't be used. A failure isn't kept, since the next try may succeed. */
export async function askUnlessUnused<Answer extends { ok: boolean } | null>(
  request: unknown,
  ask: () => Promise<Answer>,
): Promise<{ answer: Answer; giveBack(): void }> {
  const key = keyOf(request);
  const answer = unused.has(key) ? (unused.get(key) as Answer) : await ask();
  unused.delete(key);
  return { answer, giveBack: () => void (answer?.ok && unused.set(key, answer)) };
}
