// Work that would hold up the core's event loop is done in a process of its own. Long lists travel there and back in
// parts: a message is written and read in one go.
import { setImmediate as breathe } from 'node:timers/promises';
import { asRecord } from '#shared/record.ts';
import { forkNode } from './fork-node.ts';
import { workerChannel } from './worker-channel.ts';

/** By name. What goes in and what comes out must survive JSON. */
// biome-ignore lint/suspicious/noExplicitAny: only `any` stands for every parameter.
type Jobs = Readonly<Record<string, (input: any) => unknown>>;

const MAX_ITEMS = 2000;

/** A value and its place in the whole; `more` are further items of a list that came before. */
interface Part {
  at: string[];
  value?: unknown;
  more?: unknown[];
}

/** `next` is the core's word that it has dealt with a part of the answer: it takes in one at a time. */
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

/** Makes a module a worker that does one of these jobs and then waits for its end. */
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

/** Has a job done by a worker module. A stop ends the worker at once. */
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
