import { countDown } from '#kit/count-down.ts';
import { stopChildren } from '#kit/process/children.ts';
import type { Preventable } from '#platform/types.ts';
import { attempt, type Concerns } from '../concerns.ts';
import type { Core } from '../core.ts';

const QUIT_WRITE_WAIT_MS = 2000;

interface QuitWrites {
  quit(): void;
  /** Returns writes that must finish before quitting. */
  pending(): Promise<unknown>[];
  waitMs?: number;
}

/**
 * Delays quitting once, until the last saves are written. It waits after the windows have closed, because the editor
 * saves while its window unloads.
 */
export function makeQuitWritesHandler({ quit, pending, waitMs = QUIT_WRITE_WAIT_MS }: QuitWrites) {
  let settled = false;
  return (event: Preventable): void => {
    const writes = settled ? [] : pending();
    if (writes.length === 0) return;
    event.preventDefault();
    settled = true;
    // The quit is requested later, because a request during this event would be ignored.
    void Promise.race([Promise.allSettled(writes), countDown(waitMs)]).then(() => setTimeout(quit));
  };
}

/** Stops work that would outlive the application, and waits for writes that must not be lost. */
export function installQuitHandlers(core: Core, concerns: Concerns): void {
  const { shell, queues, keepAwake, runningRequests } = core;
  const tellAll = (step: 'stop' | 'end') => {
    for (const [name, concern] of concerns) attempt(core, name, () => concern[step]?.());
  };

  shell.on('before-quit', () => {
    queues.stopTalkLocal();
    tellAll('stop');
  });
  // This also applies on macOS. The Dock icon belongs to the window's browser, so nothing could reopen a window.
  shell.on('window-all-closed', () => shell.quit());
  shell.on(
    'will-quit',
    makeQuitWritesHandler({
      quit: () => shell.quit(),
      pending: () => [
        // Nobody needs the output of these programs any more, and their callers remove it.
        stopChildren(),
        ...runningRequests.answers(),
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
