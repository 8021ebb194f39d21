import { failed } from '#shared/answer.ts';

/** A transcription, the alignment of words that were heard before, or the background dictionary pass. */
export type LockKind = 'transcribe' | 'retime' | 'dict';

interface Claim {
  kind: LockKind;
  /** The source of a transcription or dictionary pass. */
  path?: string;
  /** The asker's own signal: it stops the work too. */
  outer?: AbortSignal;
}

export interface Holder {
  readonly kind: LockKind;
  readonly path?: string;
  /** Fires when the work was asked to stop. It may take a moment to wind down. */
  readonly signal: AbortSignal;
  /** Settles when the lock is free again, however the work ended. */
  readonly released: Promise<void>;
  stop(): void;
}

export type TranscribeLock = ReturnType<typeof createTranscribeLock>;

/**
 * One piece of work at a time may use whisper, the server or their ffmpeg: a large model fills the memory. Who
 * waits, who gives way and who is refused is the caller's rule. After its last look at the holder a caller must
 * take the lock without awaiting anything.
 */
export function createTranscribeLock() {
  let holder: Holder | null = null;

  /** Waits for the next release, or for the signal. The caller looks at the holder again. */
  const waitIdle = async (signal?: AbortSignal): Promise<void> => {
    if (holder) await unlessAborted(holder.released, signal);
  };

  return {
    holder: () => holder,
    waitIdle,

    hold<Result>(
      { kind, path, outer }: Claim,
      work: (signal: AbortSignal) => Promise<Result>,
    ): Promise<Result> {
      if (holder) throw new Error('the transcription lock is taken');
      const hand = new AbortController();
      const stop = () => hand.abort();
      let release = () => {};
      const released = new Promise<void>((resolve) => {
        release = resolve;
      });
      holder = { kind, path, signal: hand.signal, released, stop };
      if (outer?.aborted) stop();
      outer?.addEventListener('abort', stop, { once: true });
      return Promise.resolve(hand.signal)
        .then(work)
        .finally(() => {
          outer?.removeEventListener('abort', stop);
          holder = null;
          release();
        });
    },

    /** Ends the background dictionary pass, which gives way to all other work. */
    async yieldDict(): Promise<void> {
      while (holder?.kind === 'dict') {
        holder.stop();
        await waitIdle();
      }
    },
  };
}

/** What a promise brings, or "cancelled" as soon as the signal fires; the work behind the promise goes on. */
export async function unlessAborted<Result>(
  promise: Promise<Result>,
  signal?: AbortSignal,
): Promise<Result | ReturnType<typeof failed>> {
  if (!signal) return promise;
  const cancelled = failed('cancelled');
  if (signal.aborted) return cancelled;
  let leave = () => {};
  const left = new Promise<typeof cancelled>((resolve) => {
    leave = () => resolve(cancelled);
    signal.addEventListener('abort', leave, { once: true });
  });
  try {
    return await Promise.race([promise, left]);
  } finally {
    signal.removeEventListener('abort', leave);
  }
}
