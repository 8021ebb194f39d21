import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { PROJECT_DIR_SUFFIX, projectFile } from './project-id.ts';

interface UsagePlaces {
  /** Null when there is no such folder. */
  projectsDir: string | null;
  /** Files besides projects that may name library files. */
  refFiles: readonly string[];
  /** Holds what photo videos were made from, one file for each project. */
  recipesDir?: string;
}

/** A file that may name library files, or the reason why it can't be read. */
export type UsageFile = {
  /** The project's id, or the name of the file. */
  label: string;
  from: 'project' | 'ref' | 'projects';
} & ({ problem: null; data: unknown; raw: string } | { problem: 'unreadable' | 'corrupt' });

/**
 * The ids of all projects, including those behind links, since they use files, too. Null when the folder can't be read.
 */
export async function listProjectIds(projectsDir: string): Promise<string[] | null> {
  const entries = await readdir(projectsDir, { withFileTypes: true }).catch(() => null);
  if (!entries) return null;
  return entries
    .filter(
      (entry) => entry.name.endsWith(PROJECT_DIR_SUFFIX) && (entry.isDirectory() || entry.isSymbolicLink()),
    )
    .map(({ name }) => name.slice(0, -PROJECT_DIR_SUFFIX.length));
}

/**
 * Calls `visit` for every project document and every other file that may name library files, until it returns false. A
 * file with a problem must count as using everything.
 */
export async function eachUsageFile(
  { projectsDir, refFiles, recipesDir }: UsagePlaces,
  visit: (file: UsageFile) => unknown,
): Promise<void> {
  const ids = projectsDir ? await listProjectIds(projectsDir) : [];
  if (!ids && visit({ label: 'projects', from: 'projects', problem: 'unreadable' }) === false) return;
  for (const id of ids ?? []) {
    const file = await readUsageFile(projectFile(projectsDir!, id), id, 'project');
    if (file && visit(file) === false) return;
  }
  const recipes = recipesDir ? await readdir(recipesDir).catch(() => []) : [];
  for (const name of recipes.filter((each) => each.endsWith('.json') && !each.startsWith('.'))) {
    const file = await readUsageFile(join(recipesDir!, name), basename(name, '.json'), 'project');
    // A broken recipe can't be opened again, so it uses nothing.
    if (file && file.problem !== 'corrupt' && visit(file) === false) return;
  }
  for (const path of refFiles) {
    const file = await readUsageFile(path, basename(path), 'ref');
    if (file && visit(file) === false) return;
  }
}

/** Reads one file; null when it doesn't exist, because then it uses nothing. */
async function readUsageFile(
  path: string,
  label: string,
  from: 'project' | 'ref',
): Promise<UsageFile | null> {
  let raw: string;
  try {
    raw = await readFile(path, 'utf8');
  } catch (error) {
    const isAbsent = from === 'ref' && (error as NodeJS.ErrnoException).code === 'ENOENT';
    return isAbsent ? null : { label, from, problem: 'unreadable' };
  }
  try {
    return { label, from, problem: null, data: JSON.parse(raw), raw };
  } catch {
    return { label, from, problem: 'corrupt' };
  }
}

/**
 * Returns the given paths that occur in saved work, or null when a file can't be read. It searches for the file names,
 * which must therefore be unique.
 */
export async function pathsInUse(
  paths: readonly string[],
  eachFile: (visit: (file: UsageFile) => unknown) => Promise<void>,
): Promise<Set<string> | null> {
  const used = new Set<string>();
  let isSure = true;
  await eachFile((file) => {
    if (file.problem) isSure = false;
    else for (const path of paths) if (file.raw.includes(basename(path))) used.add(path);
    return isSure;
  });
  return isSure ? used : null;
}
