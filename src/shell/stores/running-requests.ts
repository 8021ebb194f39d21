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
  const lossesOf = (requests: RunningRequest[]) => [
    ...new Set(requests.flatMap(({ loss }) => (loss === null ? [] : [loss]))),
  ];

  return {
    follow<Result>(answer: Promise<Result>, request: RunningRequest): Promise<Result> {
      running.set(answer, request);
      return answer.finally(() => running.delete(answer));
    },
    answers: () => [...running.keys()],
    /** What quitting now would lose. A page that was reloaded has left its requests running. */
    quitLosses: () => lossesOf([...running.values()]),
    /** What reloading the page now would lose. */
    reloadLosses: () => lossesOf([...running.values()].filter(({ isWaiting }) => isWaiting())),
  };
}
