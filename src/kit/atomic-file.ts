import { randomBytes } from 'node:crypto';
import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { open, readdir, readFile, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { asRecord } from '#shared/record.ts';

interface ReplaceOptions {
  mode?: number;
  /** Where the new content is written first; it must lie on the same volume. */
  temporaryPath?: string;
}

/** Each write has a name of its own, so that two of them never meet. */
export const temporaryPathOf = (path: string) =>
  `${path}.${process.pid}.${randomBytes(6).toString('hex')}.tmp`;
const OWN_TEMPORARY = /\.(\d+)\.[0-9a-f]{12}\.tmp$/;
/** Earlier versions left out some of the numbers. */
const TEMPORARY = /^(.+\.json)\.(?:(\d+)\.(?:[0-9a-f]+\.)?)?tmp$/;

/**
 * Has a file written under another name on the same volume and then renames it: whatever happens, its path holds either
 * the old content or the whole new one, and a failure leaves nothing behind.
 */
export async function replaceThrough(
  path: string,
  temporaryPath: string,
  write: (temporaryPath: string) => Promise<unknown>,
): Promise<void> {
  try {
    await write(temporaryPath);
    await rename(temporaryPath, path);
  } catch (error) {
    await rm(temporaryPath, { force: true });
    throw error;
  }
}

/** Replaces a file as a whole with content from memory. */
export function replaceFile(
  path: string,
  content: string | Uint8Array,
  { mode, temporaryPath = temporaryPathOf(path) }: ReplaceOptions = {},
): Promise<void> {
  return replaceThrough(path, temporaryPath, async () => {
    const file = await open(temporaryPath, 'w', mode);
    try {
      await file.writeFile(content);
      // Without this a power cut can leave the new name with no content behind it.
      await file.sync();
    } finally {
      await file.close();
    }
  });
}

/**
 * Removes what killed writes of JSON records have left in a folder. Where the record itself is missing or broken it
 * stays: it may be all that is left. Never fails.
 */
export async function sweepTemporaryFiles(dir: string): Promise<void> {
  for (const name of await readdir(dir).catch(() => [])) {
    const [, target, pid] = TEMPORARY.exec(name) ?? [];
    if (!target || Number(pid) === process.pid) continue;
    const text = await readFile(join(dir, target), 'utf8').catch(() => '');
    if (isRecord(text)) await rm(join(dir, name)).catch(() => {});
  }
}

/** Removes what killed copies have left in a folder. Their originals lie elsewhere, so nothing is lost. Never fails. */
export async function sweepKilledCopies(dir: string): Promise<void> {
  for (const name of await readdir(dir).catch(() => [])) {
    const [, pid] = OWN_TEMPORARY.exec(name) ?? [];
    if (pid && Number(pid) !== process.pid) await rm(join(dir, name)).catch(() => {});
  }
}

function isRecord(text: string): boolean {
  try {
    return asRecord(JSON.parse(text)) !== null;
  } catch {
    return false;
  }
}

/** The same at once, for a file of a few bytes that only its owner may read. Makes its folder where that is missing. */
export function replacePrivateFileSync(
  path: string,
  content: string | Uint8Array,
  temporaryPath: string,
): void {
  mkdirSync(dirname(path), { recursive: true });
  try {
    writeFileSync(temporaryPath, content, { mode: 0o600 });
    renameSync(temporaryPath, path);
  } catch (error) {
    rmSync(temporaryPath, { force: true });
    throw error;
  }
}
