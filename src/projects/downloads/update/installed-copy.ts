/** The yt-dlp program in the user-data folder, and the record beside it with the digest of the installed file. */
import { chmod, mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { hashFileWith } from '#kit/hash-file.ts';
import { rename, rm } from '#kit/patient-files.ts';
import { failed } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import { downloadVerified, type ReleaseClient } from './release.ts';

const verifiedPathOf = (path: string) => `${path}.verified`;
const stagingPathOf = (path: string) => `${path}.download`;
/** Deletes a file. A locked one stays until the next start. */
const remove = (path: string) => rm(path).catch(() => {});

interface Install extends ReleaseClient {
  release: unknown;
  assetName: string;
  targetPath: string;
  /** Runs the program and returns its version. Empty when it can't be started. */
  readBinaryVersion(path: string): Promise<string>;
}

/**
 * Installs a new version. A downloaded file gets the program's name only after its digest was checked and it has run.
 * After any failure the earlier copy remains.
 */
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
    // If the record can't be written, the copy is used in this run, and the next start deletes it.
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
