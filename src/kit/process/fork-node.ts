import { fork } from 'node:child_process';
import type { Readable } from 'node:stream';
import { ownChild, signalChild } from './children.ts';

interface WorkerEvents {
  message: (value: unknown) => void;
  /** A code when the worker chose its end, a signal when it was killed. */
  exit: (code: number | null, signal: NodeJS.Signals | null) => void;
  /** May be left unheard. */
  error: (error: Error) => void;
}

export interface WorkerChild {
  readonly exited: boolean;
  /** Null before the end and after one that wasn't the worker's own. */
  readonly exitCode: number | null;
  readonly connected: boolean;
  /** Undefined once it has ended: the system may have given the number to another program. */
  readonly pid: number | undefined;
  /** Null unless it was asked for. */
  readonly stderr: Readable | null;
  /** Anything that survives JSON, or a structured clone with `binary`. It reaches a worker that is still starting, and is dropped after the end. */
  send(message: unknown): void;
  kill(signal?: NodeJS.Signals): void;
  on<Name extends keyof WorkerEvents>(name: Name, listener: WorkerEvents[Name]): void;
}

interface ForkOptions {
  stderr?: boolean;
  /** Messages may hold typed arrays, which travel as bytes. */
  binary?: boolean;
}

/**
 * Starts a worker module in a process of its own, so that a model's memory or crash stays out of the core. The
 * module talks back through `workerChannel`.
 */
export function forkNode(
  modulePath: string,
  { stderr = false, binary = false }: ForkOptions = {},
): WorkerChild {
  const child = ownChild(
    fork(modulePath, {
      stdio: ['ignore', 'ignore', stderr ? 'pipe' : 'ignore', 'ipc'],
      serialization: binary ? 'advanced' : 'json',
    }),
  );
  let exited = false;
  child.on('exit', () => {
    exited = true;
  });
  child.on('error', () => {});

  return {
    get exited() {
      return exited;
    },
    get exitCode() {
      return child.exitCode;
    },
    get connected() {
      return child.connected;
    },
    get pid() {
      return exited ? undefined : child.pid;
    },
    stderr: child.stderr,
    send(message) {
      // The callback takes the failure when the worker ends at this very moment.
      if (child.connected) child.send(message as object, () => {});
    },
    kill: (signal = 'SIGTERM') => signalChild(child, signal),
    on: (name, listener) => void child.on(name, listener),
  };
}
