// Wraps operations as channel handlers. The operations check their requests field by field.
import type { AskerEvent } from '#bridge/contract.ts';
import { type FailedAnswer, failed } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';

type Operation<Answer> = (request: Record<string, unknown>, event: AskerEvent) => Promise<Answer>;

/** For operations that never throw. A request that isn't an object counts as an empty one. */
export const asked =
  <Answer>(operation: Operation<Answer>) =>
  (event: AskerEvent, payload?: unknown) =>
    operation(asRecord(payload) ?? {}, event);

/** Turns every unexpected error into an answer. */
export const safe = <Answer>(
  operation: Operation<Answer>,
  answerTo: (error: unknown) => FailedAnswer = () => failed('failed'),
) => asked((request, event) => operation(request, event).catch(answerTo));
