import { AsyncLocalStorage } from 'node:async_hooks';
import { asRecord } from '#shared/record.ts';
import { jsonOf, readCapped } from '../http-call.ts';

const MAX_REFUSAL_BYTES = 65_536;

export type AgeWatch = ReturnType<typeof createAgeWatch>;

/**
 * Detects when the server refuses a request because the user's age isn't confirmed, wherever in the work the request
 * was sent.
 */
export function createAgeWatch(isServerUrl: (url: string) => boolean) {
  const marks = new AsyncLocalStorage<{ ageRefused: boolean }>();
  return {
    /** Wraps a fetch function. The caller gets the answer with its content still unread. */
    wrapFetch:
      (request: typeof fetch): typeof fetch =>
      async (input, init) => {
        const response = await request(input, init);
        const mark = marks.getStore();
        if (
          mark &&
          response.status === 403 &&
          isServerUrl(input instanceof Request ? input.url : `${input}`)
        ) {
          const bytes = await readCapped(response.clone(), MAX_REFUSAL_BYTES).catch(() => null);
          if (asRecord(jsonOf(bytes))?.error === 'age') mark.ageRefused = true;
        }
        return response;
      },

    async run<Value>(work: () => Value): Promise<{ value: Awaited<Value>; ageRefused: boolean }> {
      const mark = { ageRefused: false };
      const value = await marks.run(mark, work);
      return { value, ageRefused: mark.ageRefused };
    },
  };
}
