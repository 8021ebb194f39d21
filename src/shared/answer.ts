import { asRecord, isText, listOf } from './record.ts';

/** The result of a call between page and core, used instead of exceptions. `reason` is a short lower-case word. */
export type OkAnswer<Fields extends object = object> = ({ ok: true } & Fields) | FailedAnswer;

export interface FailedAnswer {
  ok: false;
  reason?: string;
}

export function failed<Reason extends string>(reason: Reason): { ok: false; reason: Reason } {
  return { ok: false, reason };
}

/** The ids of what the core has ordered for this answer to the page. */
export const ordersOf = (answer: unknown): string[] => listOf(asRecord(answer)?.orders).filter(isText);
