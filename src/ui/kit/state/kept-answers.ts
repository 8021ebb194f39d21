/**
 * Answers of an AI that only the page knows, by what they were made for. They are kept on this computer, because asking
 * again would cost again.
 */
import { asRecord, isText, listOf } from '#shared/record.ts';
import { readKept, writeKept } from './page-storage.ts';

const MOST_KEPT = 50;

export const readAnswers = <Answer>(key: string) => (asRecord(readKept(key)) ?? {}) as Record<string, Answer>;

/** The oldest answers are forgotten. */
export function keepAnswer(key: string, madeFor: string, answer: unknown): void {
  const { [madeFor]: _, ...others } = readAnswers(key);
  const latest = [...Object.entries(others), [madeFor, answer]].slice(-MOST_KEPT);
  writeKept(key, Object.fromEntries(latest));
}

/** The ids of what the core has ordered for this answer. */
export const ordersOf = (answer: unknown) => listOf(asRecord(answer)?.orders).filter(isText);

/**
 * Gives back what the core has ordered for this answer and the page couldn't use, for example because its clip was
 * deleted meanwhile. The same request then gets it again, also after a restart.
 */
export async function giveBack(answer: unknown): Promise<void> {
  const orders = ordersOf(answer);
  if (orders.length > 0) await qxDesktop!.orders.giveBack(orders).catch(() => {});
}
