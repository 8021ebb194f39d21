import type { Readable } from 'node:stream';
import { ownChild, signalChild } from './children.ts';
import { fork } from './programs.ts';

interface WorkerEvents {
  message: (value: unknown) => void;
  /** `code` is set when the worker ended by itself, `signal` when it was killed. */
  exit: (code: number | null, signal: NodeJS.Signals | null) => void;
  /** A worker error. It is safe not to listen to this event. */
  error: (error: Error) => void;
}

export interface WorkerChild {
  readonly exited: boolean;
  /** Null while the worker is running, and when it didn't end by itself. */
  readonly exitCode: number | null;
  readonly connected: boolean;
  /** Undefined after the worker's end, because the system may reuse the number for another program. */
  readonly pid: number | undefined;
  /** Null unless `stderr` was requested. */
  readonly stderr: Readable | null;
  /**
   * Sends any value that can be written as JSON, or with `binary` any value that can be cloned. A starting worker gets
   * it later; after the worker's end it is dropped.
   */
  send(message: unknown): void;
  kill(signal?: NodeJS.Signals): void;
  on<Name extends keyof WorkerEvents>(name: Name, listener: WorkerEvents[Name]): void;
}

interface ForkOptions {
  stderr?: boolean;
  /** Allows typed arrays in messages. They are sent as bytes. */
  binary?: boolean;
}

/**
 * Keeps the model runtime from sending usage to its maker and from storing a device id. It reads this while it is being
 * loaded, on Windows from the environment that the process started with, so the worker can't set it itself.
 */
const SILENT_RUNTIME = { ORT_DISABLE_TELEMETRY: '1' };

/**
 * Starts a worker module in its own process, so that its memory use and crashes don't affect the core. The module
 * answers through `workerChannel`.
 */
export function forkNode(
  modulePath: string,
  { stderr = false, binary = false }: ForkOptions = {},
): WorkerChild {
  const child = ownChild(
    fork(modulePath, {
      stdio: ['ignore', 'ignore', stderr ? 'pipe' : 'ignore', 'ipc'],
      serialization: binary ? 'advanced' : 'json',
      env: { ...process.env, ...SILENT_RUNTIME },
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
      // The callback ignores the error when the worker ends at this very moment.
      if (child.connected) child.send(message as object, () => {});
    },
    kill: (signal = 'SIGTERM') => signalChild(child, signal),
    on: (name, listener) => void child.on(name, listener),
  };
}
