import { countDown } from '#kit/count-down.ts';
import type { Farewell, ToPage } from '../page/messages.ts';

/**
 * How many milliseconds the page may take to answer a question or to save before leaving. After that it counts as
 * stuck.
 */
const LEAVE_MS = 5000;

/** Questions whether a page may be left. One that is gone or stuck agrees to everything. */
export function createPageQuestions(send: (question: ToPage) => void) {
  const awaited = new Map<
    Farewell['kind'],
    { answer: Promise<boolean>; settle(agrees: boolean): void; hasTime(): void }
  >();

  return {
    /** Asks once until the answer has come. */
    ask(question: ToPage, answerKind: Farewell['kind']): Promise<boolean> {
      const running = awaited.get(answerKind);
      if (running) return running.answer;
      let settle = (_agrees: boolean) => {};
      let hasTime = () => {};
      const answer = new Promise<boolean>((done) => {
        const heard = new AbortController();
        hasTime = () => heard.abort();
        settle = (agrees) => {
          heard.abort();
          awaited.delete(answerKind);
          done(agrees);
        };
        void countDown(LEAVE_MS, { signal: heard.signal }).then((isOver) => isOver && settle(true));
      });
      awaited.set(answerKind, { answer, settle, hasTime });
      send(question);
      return answer;
    },
    answered: (kind: Farewell['kind'], agrees: boolean) => awaited.get(kind)?.settle(agrees),
    /** The page has heard the question and shows it to the user, who may take his time. */
    hasTime: (kind: Farewell['kind']) => awaited.get(kind)?.hasTime(),
    /** The page can no longer answer. */
    end() {
      for (const { settle } of [...awaited.values()]) settle(true);
    },
  };
}
