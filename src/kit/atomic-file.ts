import { randomBytes } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { copyFile, open, readdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { asRecord } from '#shared/record.ts';
import { rename, renameSync, rm, rmSync } from './patient-files.ts';

interface ReplaceOptions {
  mode?: number;
  /** The path to which the new content is written first. It must be on the same volume. */
  temporaryPath?: string;
}

/** Every write gets a temporary name of its own, so that two writes never use the same file. */
export const temporaryPathOf = (path: string) =>
  `${path}.${process.pid}.${randomBytes(6).toString('hex')}.tmp`;
const OWN_TEMPORARY = /\.(\d+)\.[0-9a-f]{12}\.tmp$/;
/** Matches the names of temporary files. Earlier versions left out some of the numbers. */
const TEMPORARY = /^(.+\.json)\.(?:(\d+)\.(?:[0-9a-f]+\.)?)?tmp$/;

/**
 * Has a file written under a temporary name on the same volume and then renames it. So the path always holds either the
 * old or the complete new content, and a failure leaves no temporary file.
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

/**
 * Waits until a file lies on the disk itself. Without this, a power failure within a minute can leave it empty, while its
 * original was already deleted on the server. The copy of a protected file can't be opened for it, and is left as it is.
 */
export async function flushFile(path: string): Promise<void> {
  const file = await open(path, 'r+').catch(() => null);
  await file?.sync().finally(() => file.close());
}

/**
 * Waits until the names in a folder lie on the disk itself. Without this, a power failure some seconds later takes back
 * that a file was renamed. Windows and some network drives don't offer it.
 */
async function flushFolder(path: string): Promise<void> {
  const folder = await open(path, 'r').catch(() => null);
  await folder
    ?.sync()
    .catch(() => {})
    .finally(() => folder.close());
}

/**
 * Like `replaceThrough`, but ends only when no power failure can take the file back. The server may then delete its copy,
 * and a request that names itself by an id in the file may be sent.
 */
async function storeThrough(
  path: string,
  temporaryPath: string,
  write: () => Promise<unknown>,
): Promise<void> {
  await replaceThrough(path, temporaryPath, async () => {
    await write();
    await flushFile(temporaryPath);
  });
  await flushFolder(dirname(path));
}

/** Copies a whole file, whose original may be deleted right afterwards. */
export const copyThrough = (from: string, path: string, temporaryPath = temporaryPathOf(path)) =>
  storeThrough(path, temporaryPath, () => copyFile(from, temporaryPath));

/** Replaces a whole file with content from memory. */
export const replaceFile = (
  path: string,
  content: string | Uint8Array,
  { mode, temporaryPath = temporaryPathOf(path) }: ReplaceOptions = {},
): Promise<void> => storeThrough(path, temporaryPath, () => writeFile(temporaryPath, content, { mode }));

/**
 * Deletes temporary files that interrupted writes of JSON records left in a folder. When the record itself is missing
 * or damaged, its temporary file stays, because it may be the only copy. Never throws.
 */
export async function sweepTemporaryFiles(dir: string): Promise<void> {
  for (const name of await readdir(dir).catch(() => [])) {
    const [, target, pid] = TEMPORARY.exec(name) ?? [];
    if (!target || Number(pid) === process.pid) continue;
    const text = await readFile(join(dir, target), 'utf8').catch(() => '');
    if (isRecord(text)) await rm(join(dir, name)).catch(() => {});
  }
}

/**
 * Deletes files that interrupted copies left in a folder. The originals are elsewhere, so nothing is lost. Never
 * throws.
 */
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

/**
 * Replaces a small file synchronously and makes it readable only for its owner. Creates the folder when it is missing.
 */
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
