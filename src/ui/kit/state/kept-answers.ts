/**
 * Answers of an AI that only the page knows, by what they were made for. They are kept on this computer, because asking
 * again would cost again.
 */
import type { OrderKind } from '#server/requests.ts';
import { ordersOf } from '#shared/answer.ts';
import { idsFrom } from '#shared/ids.ts';
import { newId } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { readKept, writeKept } from './page-storage.ts';

/** This many answers are kept under each key, however long they are. */
const LEAST_KEPT = 50;
/** More are kept up to this many letters, since each new one writes them all. */
const MOST_LETTERS = 200_000;

export const readAnswers = <Answer>(key: string) => (asRecord(readKept(key)) ?? {}) as Record<string, Answer>;

/** The oldest answers are forgotten. */
export function keepAnswer(key: string, madeFor: string, answer: unknown): void {
  const { [madeFor]: _, ...others } = readAnswers(key);
  let latest = [...Object.entries(others), [madeFor, answer]];
  while (latest.length > LEAST_KEPT && JSON.stringify(latest).length > MOST_LETTERS) latest = latest.slice(1);
  writeKept(key, Object.fromEntries(latest));
}

/** Makes the ids of what this answer adds to a project. */
export function newIdsOf(answer: unknown): () => string {
  const order = ordersOf(answer).at(-1);
  return order ? idsFrom(order) : newId;
}

/**
 * Gives back what the core has ordered for this answer and the page couldn't use, for example because its clip was
 * deleted meanwhile. The same request then gets it again, also after a restart.
 */
export async function giveBack(answer: unknown): Promise<void> {
  const orders = ordersOf(answer);
  if (orders.length > 0) await qxDesktop!.orders.giveBack(orders).catch(() => {});
}

/** Whether results of this kind that were ordered before come by themselves, for this project or for none. */
export const areComing = (kind: OrderKind, projectId?: string): Promise<boolean> =>
  qxDesktop!.orders.areComing({ kind, projectId }).catch(() => false);

const SAVED_KEY = 'saved-orders';

/** Call this once everything of an answer is kept on this computer. */
export function noteSaved(answer: unknown): void {
  for (const order of ordersOf(answer)) keepAnswer(SAVED_KEY, order, true);
}

const isSaved = (answer: unknown) => ordersOf(answer).every((order) => readAnswers<true>(SAVED_KEY)[order]);

/**
 * Asks for something that the user doesn't have yet. After a restart, the first answer may be one that the page has
 * received before, in case that it was lost. If all of it is still there, others are ordered.
 */
export async function askForOthers<Answer>(
  ask: () => Promise<Answer>,
  isThere: (answer: Answer) => boolean = isSaved,
): Promise<Answer> {
  const answer = await ask();
  return asRecord(answer)?.isRepeated === true && isThere(answer) ? ask() : answer;
}
