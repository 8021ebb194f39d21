// Outlives the core: waits for its end, swaps the versions and starts whichever is in place then.
import { spawn } from 'node:child_process';
import { renameSync } from 'node:fs';
import { text } from 'node:stream/consumers';
import { type SwapPlaces, swapInstall } from './swap.ts';

export interface SwapOrder extends SwapPlaces {
  /** The command line of the core, and the folder it was started in. */
  command: string[];
  cwd: string;
}

const PATIENCE_MS = 20_000;

/** Windows moves no folder while a program that is still ending, or a virus scanner, has a file of it open. */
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
// The core holds the other end, and the system closes it when the core is gone.
await text(process.stdin).catch(() => {});
try {
  swapInstall(order, movePatiently);
} finally {
  const [program, ...args] = order.command;
  spawn(program!, args, { cwd: order.cwd, detached: true, stdio: 'ignore' }).unref();
}
