/** The yt-dlp in the user-data folder, with the record beside it that tells which bytes were installed. */
import { chmod, mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { hashFileWith } from '#kit/hash-file.ts';
import { failed } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import { downloadVerified, type ReleaseClient } from './release.ts';

const verifiedPathOf = (path: string) => `${path}.verified`;
const stagingPathOf = (path: string) => `${path}.download`;
/** What is locked stays until the next start. */
const remove = (path: string) => rm(path).catch(() => {});

interface Install extends ReleaseClient {
  release: unknown;
  assetName: string;
  targetPath: string;
  /** Runs a program and answers its version; empty when it doesn't run. */
  readBinaryVersion(path: string): Promise<string>;
}

/** Only bytes that were verified and have run take the program's name. Any failure leaves the earlier copy alone. */
export async function installLatest(
  install: Install,
): Promise<{ ok: true; version: string } | ReturnType<typeof failed>> {
  const { release, assetName, targetPath, readBinaryVersion } = install;
  const staged = stagingPathOf(targetPath);
  await remove(staged);
  const download = await downloadVerified(release, assetName, install);
  if (!download.ok) return download;
  try {
    await mkdir(dirname(targetPath), { recursive: true });
    await writeFile(staged, download.bytes);
    await chmod(staged, 0o755);
    const version = await readBinaryVersion(staged);
    if (!version) return failed('not-runnable');
    await rename(staged, targetPath);
    const record = { tag: download.tag, sha256: download.sha256, at: new Date().toISOString() };
    // Without its record the copy serves this run, and the next start removes it.
    await writeFile(verifiedPathOf(targetPath), `${JSON.stringify(record)}\n`).catch(() => {});
    return { ok: true, version };
  } catch (error) {
    return failed(`write:${(error as NodeJS.ErrnoException).code ?? 'error'}`);
  } finally {
    await remove(staged);
  }
}

export async function checkInstalled(path: string): Promise<{ ok: true } | ReturnType<typeof failed>> {
  const digest = await hashFileWith('sha256', path).catch(() => null);
  if (!digest) return failed('missing');
  try {
    const record = asRecord(JSON.parse(await readFile(verifiedPathOf(path), 'utf8')));
    return record?.sha256 === digest ? { ok: true } : failed('changed');
  } catch {
    return failed('no-record');
  }
}

export async function dropUnverified(path: string): Promise<void> {
  for (const each of [path, verifiedPathOf(path), stagingPathOf(path)]) await remove(each);
}
