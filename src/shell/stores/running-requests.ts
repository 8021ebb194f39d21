import { AsyncLocalStorage } from 'node:async_hooks';
import type { QuitLoss } from './quit-losses.ts';

interface RunningRequest {
  loss: QuitLoss | null;
  /** Whether the page that sent the request is still there. */
  isWaiting(): boolean;
}

export type RunningRequests = ReturnType<typeof createRunningRequests>;

/** The requests of pages that the core is working on, including a save that was sent just before quitting. */
export function createRunningRequests() {
  const running = new Map<Promise<unknown>, RunningRequest>();
  const own = new AsyncLocalStorage<RunningRequest>();
  const lossesOf = (requests: RunningRequest[]) => [
    ...new Set(requests.flatMap(({ loss }) => (loss === null ? [] : [loss]))),
  ];

  return {
    follow<Result>(work: () => Promise<Result>, request: RunningRequest): Promise<Result> {
      const answer = own.run(request, work);
      running.set(answer, request);
      return answer.finally(() => running.delete(answer));
    },
    /** While this part of a request runs, nothing would be lost yet: the user is choosing a file. */
    losingNothing:
      <Asked extends unknown[], Answer>(choose: (...asked: Asked) => Promise<Answer>) =>
      async (...asked: Asked): Promise<Answer> => {
        const request = own.getStore() ?? { loss: null };
        const { loss } = request;
        request.loss = null;
        const chosen = await choose(...asked);
        request.loss = loss;
        return chosen;
      },
    answers: () => [...running.keys()],
    /** What quitting now would lose. A page that was reloaded has left its requests running. */
    quitLosses: () => lossesOf([...running.values()]),
    /** What reloading the page now would lose. */
    reloadLosses: () => lossesOf([...running.values()].filter(({ isWaiting }) => isWaiting())),
  };
}
