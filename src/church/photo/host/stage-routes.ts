/** Defines what the window of a bake can read: four folders, through media addresses. */
import { readFile, realpath } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { isPathInside } from '#kit/path-inside.ts';
import { contentTypeOf } from '#platform/server/content-types.ts';
import type { MediaHandler } from '#platform/types.ts';

const SCHEME = 'qx-media://';
export const STAGE_URL = `${SCHEME}stage/stage.html`;

export interface RunFolder {
  id: string;
  workDir: string;
}

export type StageFolders = Record<'stage' | 'fonts' | 'decor', string>;

interface StageRoots extends StageFolders {
  run: RunFolder;
}

export function runUrl(run: RunFolder, path: string): string {
  if (!isPathInside(run.workDir, path)) throw new Error('stage');
  const segments = [run.id, ...relative(run.workDir, path).split(sep)];
  return `${SCHEME}run/${segments.map(encodeURIComponent).join('/')}`;
}

/** Returns null for a name that could lead anywhere except directly into the folder. */
function nameOf(segment: string): string | null {
  try {
    const name = decodeURIComponent(segment);
    return /^\.{0,2}$|[/\\%\0]/.test(name) ? null : name;
  } catch {
    return null;
  }
}

/** Returns the path for an address, or null when the window may not read it. */
export function stageRequestOk(url: string, { run, ...folders }: StageRoots): string | null {
  if (!url.startsWith(SCHEME)) return null;
  const [route = '', ...segments] = url.slice(SCHEME.length).split(/[?#]/)[0]!.split('/');
  const names = segments.map(nameOf);
  let root = Object.hasOwn(folders, route) ? folders[route as keyof StageFolders] : null;
  if (route === 'run' && names.shift() === run.id) root = run.workDir;
  if (!root || !names.every((name) => name !== null)) return null;
  const path = join(root, ...names);
  return isPathInside(root, path) ? path : null;
}

export function serveStage(roots: StageRoots): MediaHandler {
  async function read(url: string) {
    const path = stageRequestOk(url, roots);
    if (!path) return null;
    // Only files in a run's folder are checked for links that lead out of it. The other folders belong to the
    // application.
    const isRunFile = url.startsWith(`${SCHEME}run/`);
    if (isRunFile && !isPathInside(await realpath(roots.run.workDir), await realpath(path))) return null;
    return { status: 200, headers: { 'Content-Type': contentTypeOf(path) }, body: await readFile(path) };
  }
  return async ({ url }) => (await read(url).catch(() => null)) ?? { status: 404, headers: {}, body: null };
}
