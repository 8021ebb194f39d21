import { type ChildProcess, spawn } from 'node:child_process';
import { constants, setPriority } from 'node:os';
import { ownChild, signalChild } from '#kit/process/children.ts';

/** The programs that this concern started and that still run. */
const living = new Set<ChildProcess>();

const ERROR_TAIL_LENGTH = 2000;

interface ChildRunOptions {
  /** Added to the environment that the program inherits. */
  env?: Readonly<Record<string, string>>;
  /** Lets everything else on the machine go first. */
  background?: boolean;
  signal?: AbortSignal;
  /** A program that is asked to stop and doesn't is killed after this long. */
  killAfterMs: number;
  /** After a stop the end is told when the program has closed, or after this long; without it, at once. */
  giveUpAfterMs?: number;
  /** Pieces are cut between characters only. Without it the output is thrown away. */
  onStdout?: (text: string) => void;
  onStderr?: (text: string) => void;
}

interface ChildEnd {
  cancelled: boolean;
  /** Null when a signal ended the program or it never started. */
  code: number | null;
  /** Why it could not be started. */
  startFailure?: Error;
  errorTail: string;
}

function stepBack(pid: number): void {
  try {
    setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL);
  } catch {
    // It has already ended, or the system doesn't allow it.
  }
}

/** Runs a program to its end. Never fails: how it ended is the answer. */
export function runChild(
  command: string,
  args: readonly string[],
  { env, background, signal, killAfterMs, giveUpAfterMs = 0, onStdout, onStderr }: ChildRunOptions,
): Promise<ChildEnd> {
  return new Promise((resolve) => {
    const child = ownChild(
      spawn(command, args, {
        stdio: ['ignore', onStdout ? 'pipe' : 'ignore', 'pipe'],
        windowsHide: true,
        env: { ...process.env, ...env },
      }),
    );
    living.add(child);
    if (background && child.pid !== undefined) stepBack(child.pid);
    let errorTail = '';
    let cancelled = false;
    let finished = false;
    const timers: NodeJS.Timeout[] = [];

    const finish = (end: Pick<ChildEnd, 'code' | 'startFailure'>) => {
      finished = true;
      signal?.removeEventListener('abort', stop);
      resolve({ cancelled, errorTail, ...end });
    };
    const closed = () => {
      living.delete(child);
      for (const timer of timers) clearTimeout(timer);
    };
    const stop = () => {
      cancelled = true;
      signalChild(child, 'SIGTERM');
      timers.push(setTimeout(() => signalChild(child, 'SIGKILL'), killAfterMs).unref());
      if (giveUpAfterMs === 0) finish({ code: null });
      else timers.push(setTimeout(() => finish({ code: null }), giveUpAfterMs));
    };

    child.stdout?.setEncoding('utf8').on('data', (text: string) => {
      // What a stopped program still had to say must not show up in the next run.
      if (!finished) onStdout?.(text);
    });
    child.stderr!.setEncoding('utf8').on('data', (text: string) => {
      if (finished) return;
      errorTail = (errorTail + text).slice(-ERROR_TAIL_LENGTH);
      onStderr?.(text);
    });
    child.on('error', (startFailure) => {
      // A program that did start reports a failed signal here; its close still comes.
      if (child.pid !== undefined) return;
      closed();
      finish({ code: null, startFailure });
    });
    child.on('close', (code) => {
      closed();
      finish({ code });
    });
    if (signal?.aborted) stop();
    else signal?.addEventListener('abort', stop, { once: true });
  });
}

/** Signals every program that still runs and answers how many; it waits for none of them. */
export function stopAllChildren(signal: NodeJS.Signals = 'SIGTERM'): number {
  for (const child of living) signalChild(child, signal);
  return living.size;
}
