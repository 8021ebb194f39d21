import { failed } from '#shared/answer.ts';

/**
 * The kinds are a transcription, the alignment of existing words with the sound, and the background dictionary pass.
 */
export type LockKind = 'transcribe' | 'retime' | 'dict';

interface Claim {
  kind: LockKind;
  /** Path of the source that is being transcribed. */
  path?: string;
  /** A signal of the caller that also stops the work. */
  outer?: AbortSignal;
}

export interface Holder {
  readonly kind: LockKind;
  readonly path?: string;
  /** Fires when the work is asked to stop. The work may need a moment to end. */
  readonly signal: AbortSignal;
  /** Resolves when the lock is free again, even after a failure. */
  readonly released: Promise<void>;
  stop(): void;
}

export type TranscribeLock = ReturnType<typeof createTranscribeLock>;

/**
 * Lets only one task at a time use whisper, the server or their ffmpeg, because a large model fills the memory. Callers
 * decide who waits, gives way or is refused. After checking the holder, a caller must take the lock without awaiting
 * anything.
 */
export function createTranscribeLock() {
  let holder: Holder | null = null;

  /** Waits until the lock is released or the signal fires. The caller must check the holder again afterwards. */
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

    /** Stops the background dictionary pass, which gives way to all other work. */
    async yieldDict(): Promise<void> {
      while (holder?.kind === 'dict') {
        holder.stop();
        await waitIdle();
      }
    },
  };
}

/**
 * Returns the promise's result, or rejects with "cancelled" as soon as the signal fires. The work behind the promise
 * continues.
 */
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
