import { normalHex } from './colours.ts';

interface EyeDropperOptions {
  /** Lets the user pick a colour from the screen and resolves with it. */
  open: (signal: AbortSignal) => Promise<string>;
  onPick: (colour: string) => void;
  onFail: () => void;
}

/**
 * The system also rejects when the user presses Escape. Only an immediate rejection means that it can't sample colours.
 */
const REFUSED_WITHIN_MS = 150;

export function createEyeDropper({ open, onPick, onFail }: EyeDropperOptions) {
  let running = new AbortController();
  const cancel = () => running.abort();
  return {
    async start(): Promise<void> {
      cancel();
      running = new AbortController();
      const { signal } = running;
      const startedAt = Date.now();
      try {
        const colour = normalHex(await open(signal));
        if (!signal.aborted && colour) onPick(colour);
      } catch {
        if (!signal.aborted && Date.now() - startedAt < REFUSED_WITHIN_MS) onFail();
      }
    },
    cancel,
  };
}
