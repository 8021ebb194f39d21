export type PollState = 'loading' | 'ready' | 'failed';

interface PollerOptions<Result> {
  get: () => Promise<Result>;
  onRead: (result: Result) => void;
  onState: (state: PollState) => void;
  later: (run: () => void, ms: number) => unknown;
  cancel: (handle: never) => void;
}

const RETRY_MS = [1000, 3000, 10_000] as const;

/** Calls `get` until it succeeds or the last retry has failed. `poke` starts it again. */
export function createPoller<Result>({ get, onRead, onState, later, cancel }: PollerOptions<Result>) {
  let alive = false;
  let ready = false;
  let timer: unknown = null;

  async function cycle(attempt: number): Promise<void> {
    timer = null;
    ready = false;
    try {
      const result = await get();
      if (!alive) return;
      onRead(result);
      onState('ready');
    } catch {
      if (!alive) return;
      onState('failed');
      const wait = RETRY_MS[attempt];
      if (wait !== undefined) {
        timer = later(() => void cycle(attempt + 1), wait);
        return;
      }
    }
    ready = true;
  }

  const start = () => {
    alive = true;
    void cycle(0);
  };
  return {
    start,
    poke: () => {
      if (timer === null && ready) start();
    },
    stop: () => {
      alive = false;
      ready = false;
      if (timer !== null) cancel(timer as never);
      timer = null;
    },
  };
}
