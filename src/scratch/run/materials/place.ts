/** A file of a flow gets its name only when it is whole and on the disk: the server is told to drop its copy next. */
import { copyFile, mkdir, open, readFile, rm } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { newStamp } from '#ai/create/result-files.ts';
import { replaceFile, replaceThrough } from '#kit/atomic-file.ts';
import { jsonOf } from '#server/http-call.ts';
import { failed } from '#shared/answer.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import { asRecord } from '#shared/record.ts';

/** Where a file lies while it is written. The next start removes what is left under such a name. */
export const partPathOf = (path: string) => join(dirname(path), `.${basename(path)}.${newStamp()}.part`);

/** A full disk has a reason of its own: it pauses a flow, where anything else makes a scene fall back. */
export const writeFailure = (error: unknown) => failed(errorFailCode(error) === 'space' ? 'space' : 'failed');

export async function writeWhole(path: string, content: string | Uint8Array): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await replaceFile(path, content, { temporaryPath: partPathOf(path) });
}

const creditPathOf = (path: string) => `${path}.credit.json`;

/** Unchecked; nothing for a file that needs no credit. */
export const creditBeside = (path: string): Promise<unknown> =>
  readFile(creditPathOf(path)).then(
    (bytes) => asRecord(jsonOf(bytes))?.credit,
    () => undefined,
  );

/** Copies, as the source may lie on another disk. `credit` is written beside it first, and never stays alone. */
export async function placeInto(dir: string, fromPath: string, name: string, credit?: object) {
  const path = join(dir, name);
  const creditPath = creditPathOf(path);
  try {
    await mkdir(dir, { recursive: true });
    if (credit) await writeWhole(creditPath, JSON.stringify(credit));
    await replaceThrough(path, partPathOf(path), async (partPath) => {
      await copyFile(fromPath, partPath);
      const file = await open(partPath, 'r+');
      await file.sync().finally(() => file.close());
    });
    return { ok: true as const, path };
  } catch (error) {
    if (credit) await rm(creditPath, { force: true }).catch(() => {});
    return writeFailure(error);
  }
}

/** An id from outside, as a part of a file's name. */
export const nameSafe = (id: string) => id.replace(/[^A-Za-z0-9_-]/g, '').slice(0, 64) || 'x';

export function extensionOf(path: string, otherwise: string): string {
  const extension = extname(path).toLowerCase();
  return /^\.[a-z0-9]{2,4}$/.test(extension) ? extension : otherwise;
}
