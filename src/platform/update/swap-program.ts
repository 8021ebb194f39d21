// A program that runs after the core has ended. It waits for that end, replaces the version, and starts the
// application, whichever version is in place then.
import { spawn } from 'node:child_process';
import { renameSync } from 'node:fs';
import { text } from 'node:stream/consumers';
import { type SwapPlaces, swapInstall } from './swap.ts';

export interface SwapOrder extends SwapPlaces {
  /** The core's command line; `cwd` is the folder in which it was started. */
  command: string[];
  cwd: string;
}

const PATIENCE_MS = 20_000;

/**
 * Moves a folder and tries again for a while. Windows refuses while a program that is ending or a virus scanner has one
 * of its files open.
 */
function movePatiently(from: string, to: string): void {
  const deadline = Date.now() + (process.platform === 'win32' ? PATIENCE_MS : 0);
  for (;;) {
    try {
      renameSync(from, to);
      return;
    } catch (error) {
      if (Date.now() >= deadline) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200);
    }
  }
}

const order = JSON.parse(process.argv[2]!) as SwapOrder;
// Waits for the core's end. The core holds the other end of this input, and the system closes it when the core is gone.
await text(process.stdin).catch(() => {});
try {
  swapInstall(order, movePatiently);
} finally {
  const [program, ...args] = order.command;
  spawn(program!, args, { cwd: order.cwd, detached: true, stdio: 'ignore' }).unref();
}
