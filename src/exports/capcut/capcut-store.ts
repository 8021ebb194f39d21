/**
 * Fills an empty CapCut project. These are another application's files: only a project without content is written,
 * only while CapCut doesn't run, only inside its folder, and each file only after it has a backup.
 */
import type * as Files from 'node:fs/promises';
import { constants, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { type BuiltDraft, parseRecord, type Seed } from './capcut-draft.ts';
import { findDraftsRoot, readProject, type StoredProject, safeFolderName } from './capcut-projects.ts';
import type { CapcutFailure, CapcutReason } from './requests.ts';

const MAX_BACKUPS = 999;

export interface DraftsStore {
  /** All that changes a file. */
  files: Pick<typeof Files, 'copyFile' | 'writeFile' | 'rename' | 'rm'>;
  /** Answers a program's output; fails with its exit code as `code`. */
  run(command: string, args: string[]): Promise<string>;
  platform: string;
}

const codeOf = (error: unknown) => (error as { code?: unknown } | null)?.code;

/** When that can't be told, it counts as running. */
export async function isCapcutRunning({ run, platform }: DraftsStore): Promise<boolean> {
  if (platform === 'darwin') {
    return run('pgrep', ['-x', 'CapCut']).then(
      () => true,
      (error) => codeOf(error) !== 1,
    );
  }
  if (platform !== 'win32') return false;
  return run('tasklist', ['/FI', 'IMAGENAME eq CapCut.exe', '/NH', '/FO', 'CSV']).then(
    (list) => /"CapCut\.exe"/i.test(list),
    () => true,
  );
}

async function backupOf({ files }: DraftsStore, path: string): Promise<string> {
  for (let n = 1; n <= MAX_BACKUPS; n += 1) {
    const backup = `${path}.bak${n > 1 ? `-${n}` : ''}`;
    try {
      await files.copyFile(path, backup, constants.COPYFILE_EXCL);
      return backup;
    } catch (error) {
      if (codeOf(error) !== 'EEXIST') throw error;
    }
  }
  throw new Error('backup names are full');
}

/** All files get their text or none does. At every moment each of them is whole, the old or the new one. */
async function replaceAll(store: DraftsStore, texts: [path: string, text: string][]): Promise<boolean> {
  const { files } = store;
  const steps = texts.map(([path, text]) => ({
    path,
    text,
    backup: '',
    temporary: `${path}.qx-tmp-${Date.now()}`,
  }));
  const replaced: typeof steps = [];
  try {
    for (const step of steps) step.backup = await backupOf(store, step.path);
    // All new texts are written before the first takes its place: a full disk then leaves nothing to undo.
    for (const { temporary, text } of steps)
      await files.writeFile(temporary, text, { flag: 'wx', flush: true });
    for (const step of steps) {
      await files.rename(step.temporary, step.path);
      replaced.push(step);
    }
    return true;
  } catch {
    for (const { path, backup, temporary } of replaced) {
      await files
        .copyFile(backup, temporary)
        .then(() => files.rename(temporary, path))
        .catch(() => files.copyFile(backup, path))
        .catch(() => {});
    }
    for (const { temporary } of steps) await files.rm(temporary, { force: true }).catch(() => {});
    return false;
  }
}

const whyNotFilled = ({ reason }: StoredProject) =>
  reason === 'encrypted' || reason === 'not-capcut' ? reason : 'no-empty';

/** Answers why it wasn't filled, or null. The project is judged again: the user may have worked on it meanwhile. */
async function fillProject(
  store: DraftsStore,
  seen: StoredProject,
  built: BuiltDraft,
): Promise<CapcutReason | null> {
  const project = await readProject(dirname(seen.dir), seen.folder);
  if (!project) return 'write';
  if (!project.seed) return project.reason === 'linked' ? 'linked' : whyNotFilled(project);
  if (project.bodyFiles.join('\0') !== seen.bodyFiles.join('\0')) return 'no-empty';
  const meta = parseRecord(await readFile(project.metaFile, 'utf8').catch(() => ''));
  if (!meta) return 'write';
  const isFilled = await replaceAll(store, [
    ...project.bodyFiles.map((path): [string, string] => [path, built.content]),
    [project.metaFile, JSON.stringify({ ...meta, ...built.metaPatch })],
  ]);
  return isFilled ? null : 'write';
}

/** `build` makes the body from the project's seed, or tells why it can't. */
export async function exportDraft<Made extends { built: BuiltDraft }>(
  store: DraftsStore,
  { candidates, folder }: { candidates: readonly string[]; folder: unknown },
  build: (seed: Seed) => Promise<Made | CapcutReason>,
): Promise<{ ok: true; project: StoredProject; made: Made } | CapcutFailure> {
  const root = await findDraftsRoot(candidates);
  if (!root) return { ok: false, reason: 'no-root' };
  if (await isCapcutRunning(store)) return { ok: false, reason: 'running' };
  const project = safeFolderName(folder) ? await readProject(root, folder) : null;
  if (!project?.seed) return { ok: false, reason: project ? whyNotFilled(project) : 'no-empty' };

  const { version } = project;
  const failure = (reason: CapcutReason): CapcutFailure => ({
    ok: false,
    reason,
    ...(version && { version }),
  });
  const made = await build(project.seed);
  if (typeof made === 'string') return failure(made);
  if (await isCapcutRunning(store)) return failure('running');
  const reason = await fillProject(store, project, made.built);
  return reason ? failure(reason) : { ok: true, project, made };
}
