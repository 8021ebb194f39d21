import type { ChildProcess } from 'node:child_process';
import { constants, setPriority } from 'node:os';
import { ownChild, signalChild } from '#kit/process/children.ts';
import { spawnProgram } from '#kit/process/spawn-program.ts';

/** Programs that were started here and are still running. */
const living = new Set<ChildProcess>();

const ERROR_TAIL_LENGTH = 2000;

interface ChildRunOptions {
  /** Variables added to the inherited environment. */
  env?: Readonly<Record<string, string>>;
  /** Runs the program with low priority. */
  background?: boolean;
  signal?: AbortSignal;
  /** Milliseconds after which a program that ignores the request to stop is killed. */
  killAfterMs: number;
  /**
   * After a stop, the result is returned when the program has closed, or after this many milliseconds. When absent, it
   * is returned at once.
   */
  giveUpAfterMs?: number;
  /** Receives the output in pieces that never split a character. When absent, the output is discarded. */
  onStdout?: (text: string) => void;
  onStderr?: (text: string) => void;
}

interface ChildEnd {
  cancelled: boolean;
  /** Null when a signal ended the program or it never started. */
  code: number | null;
  /** The error that kept the program from starting. */
  startFailure?: Error;
  errorTail: string;
}

function stepBack(pid: number): void {
  try {
    setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL);
  } catch {
    // The program has ended already, or the system doesn't allow changing its priority.
  }
}

/** Runs a program to its end. Never rejects: the result tells how it ended. */
export function runChild(
  command: string,
  args: readonly string[],
  { env, background, signal, killAfterMs, giveUpAfterMs = 0, onStdout, onStderr }: ChildRunOptions,
): Promise<ChildEnd> {
  return new Promise((resolve) => {
    const child = ownChild(
      spawnProgram(command, args, {
        stdio: ['ignore', onStdout ? 'pipe' : 'ignore', 'pipe'],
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
      // Late output of a stopped program must not appear in the next run.
      if (!finished) onStdout?.(text);
    });
    child.stderr!.setEncoding('utf8').on('data', (text: string) => {
      if (finished) return;
      errorTail = (errorTail + text).slice(-ERROR_TAIL_LENGTH);
      onStderr?.(text);
    });
    child.on('error', (startFailure) => {
      // This error may also mean that a signal couldn't be sent to a running program. Its end is then still reported.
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

/** Ends every running program and returns their number. Doesn't wait for them to end. */
export function stopAllChildren(): number {
  for (const child of living) signalChild(child, 'SIGTERM');
  return living.size;
}
