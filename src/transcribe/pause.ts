import { setTimeout as wait } from 'node:timers/promises';

/** Ends early when the signal fires. Never rejects. */
export async function pause(milliseconds: number, signal?: AbortSignal): Promise<void> {
  await wait(Math.max(0, milliseconds), undefined, { signal }).catch(() => {});
}
