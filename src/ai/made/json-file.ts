import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { rename } from '#kit/patient-files.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { jsonOf } from '#server/http-call.ts';
import { asRecord } from '#shared/record.ts';

type Root = Record<string, unknown>;

/** A JSON file that is read again for every operation. Operations run one at a time. */
export function createJsonFile(filePath: string, isValid: (root: Root) => boolean) {
  const line = createSerialQueue();

  async function load(): Promise<Root | null> {
    let text: string;
    try {
      text = await readFile(filePath, 'utf8');
    } catch (error) {
      return asRecord(error)?.code === 'ENOENT' ? {} : null;
    }
    const root = asRecord(jsonOf(text));
    if (root && isValid(root)) return root;
    await rename(filePath, `${filePath}.bad`).catch(() => {});
    return {};
  }

  return {
    /**
     * Runs work with the file's content. `root` is empty for a missing or damaged file. It is null for a file that
     * can't be read, which must not be overwritten.
     */
    inTurn: <Result>(work: (root: Root | null) => Promise<Result> | Result) =>
      line(async () => work(await load())),
    async write(root: Root): Promise<true> {
      await mkdir(dirname(filePath), { recursive: true });
      await replaceFile(filePath, JSON.stringify({ version: 1, ...root }));
      return true;
    },
    idle: () => line(() => {}),
  };
}
