import type { CopyAnswer } from '#ai/copy/requests.ts';
import { copyTextOf } from '#editing/copy/copy-requests.ts';
import type { CopyRequest } from '#shared/copy-types.ts';
import { LIMITS_USED } from '#shared/ko-earlier.ts';
import type { Clip } from '#shared/project/project-types.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { askForOthers, giveBack, newIdsOf, noteSaved } from '#ui/kit/state/kept-answers.ts';
import { COPY_TEXTS } from './ko-copy.ts';

/**
 * Call `giveBack` when the value couldn't be used. The same request then gets it. Call `noteSaved` when it is kept for the
 * next start, so that such a request then brings another one.
 */
export type Written<Value> = { value: Value; giveBack?(): void; noteSaved?(): void } | { failure: string };

export const COPY_FAILURES: Record<string, string> = {
  invalid: COPY_TEXTS.noScript,
  unavailable: COPY_TEXTS.unavailable,
  failed: COPY_TEXTS.failed,
  ...LIMITS_USED,
};

/**
 * Asks the server to write texts for a clip, and asks again after a sign-in or a consent. `read` returns null for an
 * unusable result. After a restart, or in a copied clip, the first answer may be one that the clip already has. `isThere`
 * recognises it by the ids that `read` got for it, if the value has any.
 */
export async function askCopy<Value>(
  clip: Clip,
  wish: Omit<CopyRequest, 'text' | 'language'>,
  read: (result: object, newId: () => string) => Value | null,
  isThere?: (value: Value) => boolean,
): Promise<Written<Value>> {
  const text = copyTextOf(clip);
  if (!text) return { failure: COPY_TEXTS.noScript };
  const isAnswerThere = (answer: CopyAnswer) => {
    const value = answer.ok ? read(answer.result, newIdsOf(answer)) : null;
    return value !== null && isThere?.(value) === true;
  };
  for (;;) {
    const request: CopyRequest = { ...wish, text, language: 'ko', madeFor: clip.id };
    const ask = () => qxDesktop!.shorts.copy.generate(request).catch(() => null);
    const first = await (isThere ? ask() : askForOthers(ask));
    const answer = first && isAnswerThere(first) ? await ask() : first;
    if (answer?.ok) {
      const newId = newIdsOf(answer);
      const value = read(answer.result, newId);
      if (value === null) return { failure: COPY_TEXTS.failed };
      return {
        value,
        giveBack: () => void giveBack(answer),
        noteSaved: () => noteSaved(answer),
      };
    }
    const reason = answer?.reason ?? 'failed';
    if (COPY_FAILURES[reason]) return { failure: COPY_FAILURES[reason] };
    const refusal = await answerRefusal(reason);
    if (refusal.next === 'stop') return { failure: refusal.text };
  }
}
