import type { ChildProcess } from 'node:child_process';
import { watchForOrphans } from './orphan-watcher.ts';
import { execFile } from './programs.ts';

/** The running programs that this process started, each with the signal that lets it end properly. */
const living = new Map<ChildProcess, NodeJS.Signals>();
process.on('exit', () => {
  signalChildren();
  // The watcher must not signal them again, since a second interrupt would stop their clean-up.
  watchForOrphans([]);
});

const tellWatcher = () => watchForOrphans([...living].map(([child, signal]) => [child.pid!, signal]));

/** Makes sure that a program doesn't outlive this process. Every started program must be passed to this function. */
export function ownChild<Child extends ChildProcess>(
  child: Child,
  stopSignal: NodeJS.Signals = 'SIGKILL',
): Child {
  // A program without an id could not be started, so it will never report its end.
  if (child.pid === undefined) return child;
  living.set(child, stopSignal);
  tellWatcher();
  child.once('exit', () => {
    living.delete(child);
    tellWatcher();
  });
  return child;
}

/** Sends a signal to a program. Does nothing when the program has ended or never started. */
export function signalChild(child: ChildProcess, signal: NodeJS.Signals): void {
  if (child.pid === undefined || child.exitCode !== null || child.signalCode !== null) return;
  if (process.platform === 'win32' && signal === 'SIGINT') {
    // A program that gets an interrupt signal must end the programs that it started. Windows has no such signal, so the
    // whole process tree is ended there.
    execFile('taskkill', ['/pid', String(child.pid), '/t', '/f'], {}, () => {});
    return;
  }
  child.kill(signal);
}

function signalChildren(): void {
  for (const [child, signal] of living) signalChild(child, signal);
}

/**
 * Ends every program that this process started. All signals are sent before this function returns. The promise resolves
 * when all programs have ended; those that ignore the signal are killed after the grace period.
 */
export async function stopChildren(graceMs = 1000): Promise<void> {
  const ends = [...living.keys()].map((child) => new Promise((ended) => child.once('exit', ended)));
  signalChildren();
  const force = setTimeout(() => {
    for (const child of living.keys()) signalChild(child, 'SIGKILL');
  }, graceMs);
  await Promise.all(ends);
  clearTimeout(force);
}
