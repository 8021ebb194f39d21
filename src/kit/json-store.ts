/**
 * A store in one JSON file. Every operation reads the file again, and a failed read never leads to a write, so no data
 * is overwritten by mistake.
 */
import { randomBytes } from 'node:crypto';
import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { asRecord } from '#shared/record.ts';
import { replaceFile } from './atomic-file.ts';
import { unlessMissing } from './file-facts.ts';
import { rename } from './patient-files.ts';
import { createSerialQueue } from './serial-queue.ts';

interface JsonStoreOptions<State> {
  filePath: string;
  /** Builds the state from the file's record and drops invalid rows. Null means that the file is damaged. */
  parse(root: Record<string, unknown>): State | null;
  /** The state when the file is missing or damaged. */
  empty(): State;
  /** The state is never changed in place, so an unchanged file needs to be parsed only once. */
  isImmutable?: true;
  /** Returns what is written to the file, if that differs from the state. */
  toJson?(state: State): unknown;
  now?: () => number;
}

interface StoreChange<State, Answer> {
  answer: Answer;
  /** The new state. When it is absent, nothing is written. */
  state?: State;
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

  /** Keeps a damaged file under a new name, so that no earlier copy is overwritten. */
  function setAside() {
    const time = new Date(now()).toISOString().replace(/[:.]/g, '-');
    return rename(filePath, `${filePath}.${time}.${randomBytes(3).toString('hex')}.bak`).catch(unlessMissing);
  }

  return {
    /** Throws when the file exists but can't be read. Doesn't wait for changes: it returns the last complete state. */
    read,

    /**
     * Changes run one at a time. Throws when the file can't be read or written. A damaged file is kept under another
     * name first.
     */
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

    /** Resolves when all changes requested so far have ended. */
    idle: () => inTurn(() => {}),
  };
}
