// Runs work in its own process that would block the core's event loop. Long lists are sent in parts, because sending
// one message blocks until it is complete.
import { setImmediate as breathe } from 'node:timers/promises';
import { asRecord } from '#shared/record.ts';
import { forkNode } from './fork-node.ts';
import { workerChannel } from './worker-channel.ts';

/** The jobs by name. Their inputs and results must be representable as JSON. */
// biome-ignore lint/suspicious/noExplicitAny: only `any` stands for every parameter.
type Jobs = Readonly<Record<string, (input: any) => unknown>>;

const MAX_ITEMS = 2000;

/** A part of a value. With `more` it contains further items of a list that was begun before. */
interface Part {
  at: string[];
  value?: unknown;
  more?: unknown[];
}

/** `next` confirms that the core has processed a part of the result. It accepts one part at a time. */
type Message = Part | { done: true } | { next: true } | { failure: string };

function* partsOf(value: unknown, at = ['whole']): Generator<Part> {
  if (Array.isArray(value) && value.length > MAX_ITEMS) {
    yield { at, value: [] };
    for (let from = 0; from < value.length; from += MAX_ITEMS) {
      yield { at, more: value.slice(from, from + MAX_ITEMS) };
    }
    return;
  }
  const record = asRecord(value);
  yield { at, value: record ? {} : value };
  for (const [name, field] of Object.entries(record ?? {})) yield* partsOf(field, [...at, name]);
}

function createAssembly(): { add(part: Part): void; whole(): unknown } {
  const root: Record<string, unknown> = {};
  return {
    add({ at, value, more }) {
      const name = at.at(-1)!;
      const parent = at.slice(0, -1).reduce((record, key) => asRecord(record[key])!, root);
      if (!more) parent[name] = value;
      else for (const item of more) (parent[name] as unknown[]).push(item);
    },
    whole: () => root.whole,
  };
}

/** Makes the calling module a worker that does one of these jobs and then waits to be ended. */
export function serveJobs(jobs: Jobs): void {
  const core = workerChannel();
  const request = createAssembly();
  let answer: Iterator<Part> | undefined;
  const sendNext = () => {
    const next = answer?.next();
    core.send(next?.value ?? { done: true });
  };
  core.onDisconnect(() => process.exit());
  core.onMessage(async (received) => {
    const message = received as Message;
    if ('next' in message) return sendNext();
    if (!('done' in message)) return request.add(message as Part);
    const { name, input } = request.whole() as { name: string; input: unknown };
    try {
      answer = partsOf(await jobs[name]!(input));
      sendNext();
    } catch (error) {
      core.send({ failure: error instanceof Error ? error.message : String(error) });
    }
  });
}

/** Runs a job in a worker module. Aborting ends the worker immediately. */
export async function runInWorker(
  modulePath: string,
  name: string,
  input: unknown,
  signal?: AbortSignal,
): Promise<unknown> {
  signal?.throwIfAborted();
  const worker = forkNode(modulePath);
  const request = async () => {
    for (const part of partsOf({ name, input })) {
      worker.send(part);
      await breathe();
    }
    worker.send({ done: true });
  };
  let stop = () => {};
  try {
    return await new Promise((resolve, reject) => {
      const answer = createAssembly();
      stop = () => reject(signal?.reason);
      signal?.addEventListener('abort', stop);
      worker.on('error', reject);
      worker.on('exit', (code, ending) => reject(new Error(`a worker ended with ${code ?? ending}`)));
      worker.on('message', (received) => {
        const message = received as Message;
        if ('failure' in message) return reject(new Error(message.failure));
        if ('done' in message) return resolve(answer.whole());
        answer.add(message as Part);
        worker.send({ next: true });
      });
      void request();
    });
  } finally {
    signal?.removeEventListener('abort', stop);
    worker.kill('SIGKILL');
  }
}
