import { mkdir, readFile, rename } from 'node:fs/promises';
import { dirname } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { jsonOf } from '#server/http-call.ts';
import { asRecord } from '#shared/record.ts';

type Root = Record<string, unknown>;

/** A file that is read anew for every operation, one operation at a time. */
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
    /** `root` is empty for a missing or broken file, and null for one that can't be read: that must not be written. */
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
