// Make a channel's handler of an operation that reads its request field by field.
import type { AskerEvent } from '#bridge/contract.ts';
import { type FailedAnswer, failed } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';

type Operation<Answer> = (request: Record<string, unknown>, event: AskerEvent) => Promise<Answer>;

/** For what never fails. A request that is no record counts as an empty one. */
export const asked =
  <Answer>(operation: Operation<Answer>) =>
  (event: AskerEvent, payload?: unknown) =>
    operation(asRecord(payload) ?? {}, event);

/** Whatever goes wrong unexpectedly is an answer, too. */
export const safe = <Answer>(
  operation: Operation<Answer>,
  answerTo: (error: unknown) => FailedAnswer = () => failed('failed'),
) => asked((request, event) => operation(request, event).catch(answerTo));
