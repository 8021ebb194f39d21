/**
 * Fills an empty CapCut project. The files belong to another application, so it only writes to projects without
 * content, while CapCut isn't running, inside the project's folder, and after a backup of each file.
 */
import type * as Files from 'node:fs/promises';
import { constants, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import type * as PatientFiles from '#kit/patient-files.ts';
import { type BuiltDraft, parseRecord, type Seed } from './capcut-draft.ts';
import { findDraftsRoot, readProject, type StoredProject, safeFolderName } from './capcut-projects.ts';
import type { CapcutFailure, CapcutReason } from './requests.ts';

const MAX_BACKUPS = 999;

export interface DraftsStore {
  /** The functions that change files. */
  files: Pick<typeof Files, 'copyFile' | 'writeFile'> & Pick<typeof PatientFiles, 'rename' | 'rm'>;
  /** Runs a program and returns its output. Throws an error with the exit code in `code`. */
  run(command: string, args: string[]): Promise<string>;
  platform: string;
}

const codeOf = (error: unknown) => (error as { code?: unknown } | null)?.code;

/** Whether CapCut is running. If that can't be determined, it counts as running. */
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

/** Replaces the text of all files, or of none. At any moment each file contains either its complete old or new text. */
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
    // All new texts are written to temporary files first, so that a full disk leaves nothing to undo.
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

/**
 * Fills a project. Returns why that wasn't possible, or null. The project is checked again, because the user may have
 * changed it in the meantime.
 */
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

/** Exports to a CapCut project. `build` makes the content from the project's seed, or returns why it can't. */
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
