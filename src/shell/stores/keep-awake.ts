import type { Os } from '#platform/types.ts';

const KEEP_AWAKE_REASONS = ['download', 'transcribe', 'recommend', 'render', 'intake'] as const;
type KeepAwakeReason = (typeof KEEP_AWAKE_REASONS)[number];

/** A job that never ends must not keep a laptop awake all night. */
const KEEP_AWAKE_MAX_MS = 3 * 60 * 60_000;

export type KeepAwake = ReturnType<typeof createKeepAwake>;

/** Keeps the machine awake while at least one caller needs it. */
export function createKeepAwake(stayAwake: Os['stayAwake'], log: (line: string) => void = () => {}) {
  const holds = new Map<symbol, NodeJS.Timeout>();
  let letSleep: (() => void) | null = null;

  const turnOn = (reason: KeepAwakeReason) => {
    try {
      letSleep = stayAwake();
      log(`keep-awake on ${holds.size} ${reason}`);
    } catch {
      // If this fails, the work continues without it.
    }
  };

  const turnOff = (reason: KeepAwakeReason | 'quit') => {
    if (!letSleep) return;
    letSleep();
    letSleep = null;
    log(`keep-awake off ${holds.size} ${reason}`);
  };

  /** Returns a function that releases this request. Calling it again does nothing. */
  const hold = (reason: KeepAwakeReason): (() => void) => {
    if (!KEEP_AWAKE_REASONS.includes(reason)) throw new TypeError(`keep-awake: 모르는 까닭 ${reason}`);
    const key = Symbol(reason);
    const release = () => {
      clearTimeout(holds.get(key));
      if (holds.delete(key) && holds.size === 0) turnOff(reason);
    };
    holds.set(key, setTimeout(release, KEEP_AWAKE_MAX_MS).unref());
    if (holds.size === 1) turnOn(reason);
    return release;
  };

  return {
    hold,
    count: () => holds.size,

    async during<Result>(reason: KeepAwakeReason, work: () => Promise<Result> | Result): Promise<Result> {
      const release = hold(reason);
      try {
        return await work();
      } finally {
        release();
      }
    },

    /** Used when the application quits. */
    stopAll(): void {
      for (const timer of holds.values()) clearTimeout(timer);
      holds.clear();
      turnOff('quit');
    },
  };
}
