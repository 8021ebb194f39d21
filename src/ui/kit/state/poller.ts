export type PollState = 'loading' | 'ready' | 'failed';

interface PollerOptions<Result> {
  get: () => Promise<Result>;
  onRead: (result: Result) => void;
  onState: (state: PollState) => void;
}

const RETRY_MS = [1000, 3000, 10_000] as const;

/** Calls `get` until it succeeds or the last retry has failed. `poke` starts it again. */
export function createPoller<Result>({ get, onRead, onState }: PollerOptions<Result>) {
  let alive = false;
  let ready = false;
  let timer: ReturnType<typeof setTimeout> | null = null;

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
        timer = setTimeout(() => void cycle(attempt + 1), wait);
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
      if (timer !== null) clearTimeout(timer);
      timer = null;
    },
  };
}
