// The core's side of a process that runs a model. The other side is `serve-model`.
import { forkNode, type WorkerChild } from '../process/fork-node.ts';

/** The functions that a worker module offers, by name. Arguments and results may contain typed arrays. */
// biome-ignore lint/suspicious/noExplicitAny: only `any` stands for every parameter.
export type ModelCalls = Readonly<Record<string, (input: any) => unknown>>;

/** "unsupported" means that this computer can't load the runtime or the model, "ended" that the process is gone. */
export class ModelFailure extends Error {
  override name = 'ModelFailure';
  readonly code: 'unsupported' | 'ended' | 'aborted' | 'failed';

  constructor(code: ModelFailure['code'], message: string = code) {
    super(message);
    this.code = code;
  }
}

export const isUnsupported = (error: unknown) =>
  error instanceof ModelFailure && error.code === 'unsupported';

export interface ModelRequest {
  id: number;
  name: string;
  input: unknown;
}

export type ModelReply =
  { id: number; value: unknown } | { id: number; code: ModelFailure['code']; message: string };

interface ModelWorker<Calls extends ModelCalls> {
  /**
   * Calls a function of the worker. Throws a `ModelFailure`. Aborting ends the process, since a running model can't be
   * interrupted.
   */
  call<Name extends keyof Calls & string>(
    name: Name,
    input: Parameters<Calls[Name]>[0],
    signal?: AbortSignal,
  ): Promise<Awaited<ReturnType<Calls[Name]>>>;
  /** Ends the process, and lets waiting calls fail. */
  dispose(): void;
}

/**
 * Makes a worker for one kind of task. Its process starts with the first call and keeps its models loaded. If it has
 * ended, the next call starts a new one.
 */
export function createModelWorker<Calls extends ModelCalls>(modulePath: string): ModelWorker<Calls> {
  const waiting = new Map<number, (reply: ModelReply) => void>();
  let child: WorkerChild | null = null;
  let lastId = 0;

  function end(code: ModelFailure['code'], message: string = code) {
    child?.kill('SIGKILL');
    child = null;
    for (const [id, settle] of waiting) settle({ id, code, message });
  }

  function start(): WorkerChild {
    const started = forkNode(modulePath, { binary: true });
    const onEnd = (why: unknown) => child === started && end('ended', `the model's worker ended with ${why}`);
    started.on('message', (reply) => waiting.get((reply as ModelReply).id)?.(reply as ModelReply));
    started.on('exit', (code, signal) => onEnd(code ?? signal));
    started.on('error', onEnd);
    return started;
  }

  return {
    call: (name, input, signal) =>
      new Promise((resolve, reject) => {
        if (signal?.aborted) return reject(new ModelFailure('aborted'));
        const id = ++lastId;
        const stop = () => end('aborted');
        signal?.addEventListener('abort', stop);
        waiting.set(id, (reply) => {
          waiting.delete(id);
          signal?.removeEventListener('abort', stop);
          if ('code' in reply) reject(new ModelFailure(reply.code, reply.message));
          else resolve(reply.value as never);
        });
        child ??= start();
        child.send({ id, name, input } satisfies ModelRequest);
      }),
    dispose: () => end('aborted'),
  };
}
