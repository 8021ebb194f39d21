// Runs workers that do a single job and may start programs of their own.
import { asRecord } from '#shared/record.ts';
import { forkNode } from './fork-node.ts';
import { workerChannel } from './worker-channel.ts';

const KILL_AFTER_MS = 500;
const MESSAGE_LENGTH = 300;

type Message =
  | { type: 'progress'; ratio: number }
  | { type: 'done'; answer: unknown }
  | { type: 'error'; message: string };

/**
 * Makes the calling module such a worker. It doesn't end by itself, because its answer could get lost. Programs that it
 * started end with it.
 */
export function serveOnce<Job>(
  run: (job: Job, onProgress: (ratio: number) => void) => Promise<unknown>,
): void {
  const core = workerChannel();
  const tell = (message: Message) => core.send(message);
  core.onDisconnect(() => process.exit(1));
  core.onMessage((job) => {
    if (job === 'cancel') process.exit(1);
    if (!asRecord(job)) return;
    run(job as Job, (ratio) => tell({ type: 'progress', ratio })).then(
      (answer) => tell({ type: 'done', answer }),
      (error: Error) => tell({ type: 'error', message: error.message.slice(0, MESSAGE_LENGTH) }),
    );
  });
}

/**
 * Resolves or rejects only after the worker has ended, so that nothing writes to files that the caller then deletes.
 */
export async function askWorkerOnce<Answer>(
  modulePath: string,
  job: object,
  { signal, onProgress }: { signal?: AbortSignal; onProgress?: (ratio: number) => void } = {},
): Promise<Answer> {
  if (signal?.aborted) throw new Error('cancelled');
  const worker = forkNode(modulePath);
  const ended = new Promise<Error>((done) => {
    worker.on('exit', (code, ending) => done(new Error(`worker ${code ?? ending}`)));
    worker.on('error', done);
  });
  let stop = () => {};
  try {
    return await new Promise((resolve, reject) => {
      stop = () => reject(new Error('cancelled'));
      signal?.addEventListener('abort', stop);
      void ended.then(reject);
      worker.on('message', (received) => {
        const message = received as Message;
        if (message.type === 'progress') onProgress?.(message.ratio);
        if (message.type === 'done') resolve(message.answer as Answer);
        if (message.type === 'error') reject(new Error(message.message));
      });
      worker.send(job);
    });
  } finally {
    signal?.removeEventListener('abort', stop);
    worker.send('cancel');
    const force = setTimeout(() => worker.kill('SIGKILL'), KILL_AFTER_MS).unref();
    await ended;
    clearTimeout(force);
  }
}
