import { stopChildren } from '#kit/process/children.ts';
import type { Preventable } from '#platform/types.ts';
import { attempt, type Concerns } from '../concerns.ts';
import type { Core } from '../core.ts';

const QUIT_WRITE_WAIT_MS = 2000;

interface QuitWrites {
  quit(): void;
  /** What still has to reach the disk now. */
  pending(): Promise<unknown>[];
  waitMs?: number;
}

/**
 * Postpones a quit once, until the last saves are written. It waits when the windows have closed, since the editor
 * saves while its window unloads.
 */
export function makeQuitWritesHandler({ quit, pending, waitMs = QUIT_WRITE_WAIT_MS }: QuitWrites) {
  let settled = false;
  return (event: Preventable): void => {
    const writes = settled ? [] : pending();
    if (writes.length === 0) return;
    event.preventDefault();
    settled = true;
    const limit = new Promise((done) => setTimeout(done, waitMs));
    // Asked for on a later turn: within this event it would be lost.
    void Promise.race([Promise.allSettled(writes), limit]).then(() => setTimeout(quit));
  };
}

/** Ends the work that would outlive the application, and waits for what must not be lost. */
export function installQuitHandlers(core: Core, concerns: Concerns): void {
  const { shell, queues, keepAwake, runningRequests } = core;
  const tellAll = (step: 'stop' | 'end') => {
    for (const [name, concern] of concerns) attempt(core, name, () => concern[step]?.());
  };

  shell.on('before-quit', () => {
    queues.stopTalkLocal();
    tellAll('stop');
  });
  // Also on macOS: the window's browser owns the Dock icon, so nothing could bring a window back.
  shell.on('window-all-closed', () => shell.quit());
  shell.on(
    'will-quit',
    makeQuitWritesHandler({
      quit: () => shell.quit(),
      pending: () => [
        // Nobody waits for what they make any more, and whoever started them clears it away.
        stopChildren(),
        ...runningRequests,
        ...[...concerns.values()].flatMap((concern) => concern.idle?.() ?? []),
      ],
    }),
  );
  shell.on('quit', () => {
    queues.stopPersonMasks();
    tellAll('end');
    keepAwake.stopAll();
  });
}
