import { normalHex } from './colours.ts';

interface EyeDropperOptions {
  /** Lets the user pick a colour from the screen and resolves with it. */
  open: (signal: AbortSignal) => Promise<string>;
  onPick: (colour: string) => void;
  onFail: () => void;
  now: () => number;
}

/**
 * The system also rejects when the user presses Escape. Only an immediate rejection means that it can't sample colours.
 */
const REFUSED_WITHIN_MS = 150;

function isFailure({
  elapsedMs,
  cancelled,
}: {
  error: unknown;
  elapsedMs: number;
  cancelled: boolean;
}): boolean {
  return !cancelled && elapsedMs < REFUSED_WITHIN_MS;
}

export function createEyeDropper({ open, onPick, onFail, now }: EyeDropperOptions) {
  let running: AbortController | null = null;

  async function sample(own: AbortController, startedAt: number): Promise<void> {
    try {
      const colour = normalHex(await open(own.signal));
      if (!own.signal.aborted && colour) onPick(colour);
    } catch (error) {
      if (isFailure({ error, elapsedMs: now() - startedAt, cancelled: own.signal.aborted })) onFail();
    } finally {
      if (running === own) running = null;
    }
  }

  const cancel = () => running?.abort();
  return {
    start(): void {
      cancel();
      running = new AbortController();
      void sample(running, now());
    },
    cancel,
    active: () => running !== null,
  };
}
