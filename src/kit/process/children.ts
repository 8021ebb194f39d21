import { type ChildProcess, execFile } from 'node:child_process';
import { watchForOrphans } from './orphan-watcher.ts';

/** Programs that this process started and that still run, with the signal that ends each of them cleanly. */
const living = new Map<ChildProcess, NodeJS.Signals>();
process.on('exit', () => {
  signalChildren();
  // A second interrupt would keep them from tidying up.
  watchForOrphans([]);
});

const tellWatcher = () => watchForOrphans([...living].map(([child, signal]) => [child.pid!, signal]));

/** Makes sure that a program doesn't outlive this process. Every start of a child program passes here. */
export function ownChild<Child extends ChildProcess>(
  child: Child,
  stopSignal: NodeJS.Signals = 'SIGKILL',
): Child {
  // A program that could not be started will report no end.
  if (child.pid === undefined) return child;
  living.set(child, stopSignal);
  tellWatcher();
  child.once('exit', () => {
    living.delete(child);
    tellWatcher();
  });
  return child;
}

/** Signals a program that still runs; one that has ended or never started gets nothing. */
export function signalChild(child: ChildProcess, signal: NodeJS.Signals): void {
  if (child.pid === undefined || child.exitCode !== null || child.signalCode !== null) return;
  if (process.platform === 'win32' && signal === 'SIGINT') {
    // Programs that get an interrupt are to end what they started themselves. Windows has no such signal and
    // would orphan those, so the whole family goes.
    execFile('taskkill', ['/pid', String(child.pid), '/t', '/f'], { windowsHide: true }, () => {});
    return;
  }
  child.kill(signal);
}

function signalChildren(): void {
  for (const [child, signal] of living) signalChild(child, signal);
}

/**
 * Ends every program that this process started. The signals are out when this returns; the answer comes
 * when all have ended, the stubborn ones by force after the grace period.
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
