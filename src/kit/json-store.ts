/** One JSON file that is read anew for every operation, and never replaced by what was built on a failed read. */
import { randomBytes } from 'node:crypto';
import { mkdir, readFile, rename } from 'node:fs/promises';
import { dirname } from 'node:path';
import { asRecord } from '#shared/record.ts';
import { replaceFile } from './atomic-file.ts';
import { createSerialQueue } from './serial-queue.ts';

interface JsonStoreOptions<State> {
  filePath: string;
  /** Rebuilds the state from the file's record, without the rows that are no good. Null for a broken file. */
  parse(root: Record<string, unknown>): State | null;
  /** The state of a missing or broken file. */
  empty(): State;
  /** The state is never changed in place, so a file that stays the same is parsed only once. */
  isImmutable?: true;
  /** What is written, where that isn't the state itself. */
  toJson?(state: State): unknown;
  now?: () => number;
}

interface StoreChange<State, Answer> {
  answer: Answer;
  /** Without it nothing is written. */
  state?: State;
}

function unlessMissing(error: NodeJS.ErrnoException): null {
  if (error.code === 'ENOENT') return null;
  throw error;
}

function rootOf(text: string): Record<string, unknown> | null {
  try {
    return asRecord(JSON.parse(text));
  } catch {
    return null;
  }
}

export function createJsonStore<State>(options: JsonStoreOptions<State>) {
  const { filePath, parse, empty, toJson = (state) => state, isImmutable, now = Date.now } = options;
  const inTurn = createSerialQueue();
  let last: { bytes: Buffer; answer: { state: State; corrupt: boolean } } | null = null;

  async function read(): Promise<{ state: State; corrupt: boolean }> {
    const bytes = await readFile(filePath).catch(unlessMissing);
    if (bytes === null) return { state: empty(), corrupt: false };
    if (last?.bytes.equals(bytes)) return last.answer;
    const root = rootOf(bytes.toString());
    const state = root && parse(root);
    const answer = { state: state ?? empty(), corrupt: state === null };
    if (isImmutable) last = { bytes, answer };
    return answer;
  }

  /** Under a name of its own, so that no earlier copy is lost. */
  function setAside() {
    const time = new Date(now()).toISOString().replace(/[:.]/g, '-');
    return rename(filePath, `${filePath}.${time}.${randomBytes(3).toString('hex')}.bak`).catch(unlessMissing);
  }

  return {
    /** Rejects when the file is there and can't be read. Doesn't wait for changes: it sees the last whole file. */
    read,

    /** One at a time. Rejects when the file can't be read or written; a broken one is set aside before the write. */
    change: <Answer>(
      work: (state: State) => StoreChange<State, Answer> | Promise<StoreChange<State, Answer>>,
    ): Promise<Answer> =>
      inTurn(async () => {
        const before = await read();
        const { answer, state } = await work(before.state);
        if (state === undefined) return answer;
        if (before.corrupt) await setAside();
        await mkdir(dirname(filePath), { recursive: true });
        await replaceFile(filePath, `${JSON.stringify(toJson(state), null, 2)}\n`);
        return answer;
      }),

    /** Resolves when the changes asked for so far have ended. */
    idle: () => inTurn(() => {}),
  };
}
