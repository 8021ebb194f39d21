/**
 * Puts a file into a flow's folder. It gets its name only when it is complete and on the disk, because the server is
 * then told to delete its copy.
 */
import { mkdir, readFile } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { newStamp } from '#ai/create/result-files.ts';
import { copyThrough, replaceFile } from '#kit/atomic-file.ts';
import { rm } from '#kit/patient-files.ts';
import { jsonOf } from '#server/http-call.ts';
import { failed } from '#shared/answer.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import { asRecord } from '#shared/record.ts';

/**
 * Returns the temporary path of a file while it is written. Leftovers with such names are removed at the next start.
 */
export const partPathOf = (path: string) => join(dirname(path), `.${basename(path)}.${newStamp()}.part`);

/** A full disk has its own reason, because it pauses the flow. After any other failure the scene uses a fallback. */
export const writeFailure = (error: unknown) => failed(errorFailCode(error) === 'space' ? 'space' : 'failed');

export async function writeWhole(path: string, content: string | Uint8Array): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await replaceFile(path, content, { temporaryPath: partPathOf(path) });
}

const creditPathOf = (path: string) => `${path}.credit.json`;

/** Reads the credit of a picture without checking it. Returns undefined for a file that needs none. */
export const creditBeside = (path: string): Promise<unknown> =>
  readFile(creditPathOf(path)).then(
    (bytes) => asRecord(jsonOf(bytes))?.credit,
    () => undefined,
  );

/**
 * Copies the file, because the source may lie on another disk. `credit` is written beside it first, and removed if the
 * copy fails.
 */
export async function placeInto(dir: string, fromPath: string, name: string, credit?: object) {
  const path = join(dir, name);
  const creditPath = creditPathOf(path);
  try {
    await mkdir(dir, { recursive: true });
    if (credit) await writeWhole(creditPath, JSON.stringify(credit));
    await copyThrough(fromPath, path, partPathOf(path));
    return { ok: true as const, path };
  } catch (error) {
    if (credit) await rm(creditPath, { force: true }).catch(() => {});
    return writeFailure(error);
  }
}

/** Makes an external id safe for use in a file name. */
export const nameSafe = (id: string) => id.replace(/[^A-Za-z0-9_-]/g, '').slice(0, 64) || 'x';

export function extensionOf(path: string, otherwise: string): string {
  const extension = extname(path).toLowerCase();
  return /^\.[a-z0-9]{2,4}$/.test(extension) ? extension : otherwise;
}
