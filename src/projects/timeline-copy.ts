import type { Stats } from 'node:fs';
import { constants } from 'node:fs';
import { copyFile, lstat, mkdir, realpath } from 'node:fs/promises';
import { dirname, isAbsolute, join } from 'node:path';
import { isPathInside } from '#kit/path-inside.ts';
import { rm } from '#kit/patient-files.ts';
import { failed } from '#shared/answer.ts';
import { projectDir, projectFile, TIMELINE_DIR } from './project-id.ts';

const MAX_NAME_CHARS = 300;

const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT';

/** Whether the name stands for a file inside "timeline/", whatever characters the system uses to separate folders. */
export function isTimelineName(name: unknown): name is string {
  if (typeof name !== 'string' || name.length > MAX_NAME_CHARS || isAbsolute(name) || /[\\\0]/.test(name)) {
    return false;
  }
  const parts = name.split('/');
  return parts.length > 1 && parts[0] === TIMELINE_DIR && !parts.some((part) => /^\.{0,2}$/.test(part));
}

/** Whether writing to this path stays inside the folder, so that no part of the path is a link or of the wrong type. */
async function targetIsPlain(dir: string, name: string): Promise<boolean> {
  const parts = name.split('/');
  for (let length = 1; length <= parts.length; length++) {
    try {
      const entry = await lstat(join(dir, ...parts.slice(0, length)));
      if (!(length < parts.length ? entry.isDirectory() : entry.isFile())) return false;
    } catch (error) {
      return isMissing(error);
    }
  }
  return true;
}

/** Copies files of a project's timeline to another project: all of them or none. Missing ones are skipped. */
export async function copyTimeline(rootDir: string, from: string, to: string, files: readonly string[]) {
  const document = await lstat(projectFile(rootDir, to)).catch(() => null);
  const realFrom = await realpath(projectDir(rootDir, from)).catch(() => null);
  if (!document?.isFile() || realFrom === null) return failed('not-found');

  const plan: [source: string, target: string][] = [];
  for (const name of new Set(files)) {
    const source = join(projectDir(rootDir, from), name);
    let entry: Stats;
    let realParent: string;
    try {
      entry = await lstat(source);
      realParent = await realpath(dirname(source));
    } catch (error) {
      if (isMissing(error)) continue;
      return failed('failed');
    }
    const target = join(projectDir(rootDir, to), name);
    const isSafe =
      entry.isFile() &&
      isPathInside(realFrom, realParent) &&
      (await targetIsPlain(projectDir(rootDir, to), name));
    if (!isSafe) return failed('invalid-path');
    plan.push([source, target]);
  }

  const written: string[] = [];
  try {
    for (const [source, target] of plan) {
      await mkdir(dirname(target), { recursive: true });
      written.push(target);
      await copyFile(source, target, constants.COPYFILE_FICLONE);
    }
  } catch {
    await Promise.all(written.map((path) => rm(path, { force: true }).catch(() => {})));
    return failed('failed');
  }
  return { ok: true as const, copied: plan.length };
}
