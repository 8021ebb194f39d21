/** Finds and reads the projects of the user's CapCut. It never writes, and doesn't follow links inside a project. */

import { lstat, readdir, readFile, realpath, stat } from 'node:fs/promises';
import { dirname, join, posix, win32 } from 'node:path';
import { asRecord } from '#shared/record.ts';
import type { Variables } from '#shared/variables.ts';
import { parseRecord, readSeed, type Seed, type SeedReason } from './capcut-draft.ts';
import type { CapcutProject } from './requests.ts';

const DRAFT_TAIL = ['User Data', 'Projects', 'com.lveditor.draft'];
const META_FILE = 'draft_meta_info.json';
/** The possible names of the file with the content. Newer versions write the first, older ones the second. */
const BODY_NAMES = ['draft_info.json', 'draft_content.json'] as const;
const TIMELINES_DIR = 'Timelines';

export interface StoredProject extends Omit<CapcutProject, 'empty'> {
  dir: string;
  metaFile: string;
  /** All files with the project's content, the main one first. */
  bodyFiles: string[];
  /** Only one of these two fields is set. */
  seed?: Seed;
  reason?: SeedReason | 'linked';
}

export interface CapcutPlaces {
  platform: string;
  home: string;
  localAppData: string | undefined;
  env: Variables;
}

/** The drafts folder from the environment. When it is set, the user's real folders are never read. */
export const forcedDraftsRoot = ({ env }: CapcutPlaces) => env.QX_CAPCUT_DRAFTS_DIR?.trim() || null;

export function draftsRootCandidates(places: CapcutPlaces, remembered: string | null): string[] {
  const { platform, home, localAppData } = places;
  const forced = forcedDraftsRoot(places);
  if (forced) return [forced];
  return [
    remembered?.trim(),
    platform === 'darwin' && posix.join(home, 'Movies', 'CapCut', ...DRAFT_TAIL),
    platform === 'win32' && localAppData && win32.join(localAppData, 'CapCut', ...DRAFT_TAIL),
  ].flatMap((dir) => dir || []);
}

export async function findDraftsRoot(candidates: readonly string[]): Promise<string | null> {
  for (const dir of candidates) if ((await stat(dir).catch(() => null))?.isDirectory()) return dir;
  return null;
}

export const safeFolderName = (folder: unknown): folder is string =>
  typeof folder === 'string' && /^[^/\\\0]{1,255}$/.test(folder) && folder !== '.' && folder !== '..';

const entryAt = (path: string) => lstat(path).catch(() => null);
const seedIn = async (path: string) => readSeed(await readFile(path, 'utf8').catch(() => ''));

/** Converts a time to milliseconds. CapCut's versions store different units. */
function toMs(time: unknown): number | null {
  if (typeof time !== 'number' || !(time > 0)) return null;
  return Math.round(time > 1e14 ? time / 1000 : time > 1e11 ? time : time * 1000);
}

async function findBodies(dir: string) {
  let linked = false;
  const existing = async (paths: string[]) => {
    const entries = await Promise.all(paths.map(entryAt));
    linked ||= entries.some((entry) => entry && !entry.isFile());
    return paths.filter((_, place) => entries[place]);
  };
  const own = await existing(BODY_NAMES.map((name) => join(dir, name)));
  const timelinesDir = join(dir, TIMELINES_DIR);
  linked ||= (await entryAt(timelinesDir))?.isDirectory() === false;
  const entries = linked ? [] : await readdir(timelinesDir, { withFileTypes: true }).catch(() => []);
  linked ||= entries.some((entry) => entry.isSymbolicLink());
  const timelines = await existing(
    entries.filter((entry) => entry.isDirectory()).map(({ name }) => join(timelinesDir, name, BODY_NAMES[0])),
  );
  return { own, timelines, linked };
}

/** The timeline of which the file in the project's folder is a copy. */
async function activeTimeline(timelines: string[], ownBody: string | undefined): Promise<string | undefined> {
  if (timelines.length === 1) return timelines[0];
  const idIn = async (path: string) => {
    const read = await seedIn(path);
    return read.ok ? read.seed.id : undefined;
  };
  const id = ownBody && (await idIn(ownBody));
  return id ? timelines[(await Promise.all(timelines.map(idIn))).lastIndexOf(id)] : undefined;
}

/** Finds the files of a project's content. The project can be filled only when all of them are empty. */
async function judgeBodies(
  dir: string,
): Promise<Pick<StoredProject, 'layout' | 'bodyFiles' | 'seed' | 'reason'>> {
  const { own, timelines, linked } = await findBodies(dir);
  const layout = timelines.length > 0 ? 'timelines' : 'root';
  if (linked) return { layout, bodyFiles: [], reason: 'linked' };
  const primary = layout === 'root' ? own[0] : await activeTimeline(timelines, own[0]);
  if (!primary) return { layout, bodyFiles: [], reason: 'broken' };
  const bodyFiles = layout === 'root' ? own : [primary, ...own];
  let seed: Seed | undefined;
  for (const path of bodyFiles) {
    const read = await seedIn(path);
    if (!read.ok) return { layout, bodyFiles, reason: read.reason };
    seed ??= read.seed;
  }
  return { layout, bodyFiles, seed };
}

/** Null for a folder that isn't a project. */
export async function readProject(root: string, folder: string): Promise<StoredProject | null> {
  const dir = join(root, folder);
  const metaFile = join(dir, META_FILE);
  try {
    if (!(await lstat(dir)).isDirectory() || dirname(await realpath(dir)) !== (await realpath(root)))
      return null;
    const facts = await lstat(metaFile);
    if (!facts.isFile()) return null;
    const meta = parseRecord(await readFile(metaFile, 'utf8')) ?? {};
    const bodies = await judgeBodies(dir);
    return {
      folder,
      name: typeof meta.draft_name === 'string' && meta.draft_name.trim() ? meta.draft_name : folder,
      modifiedAt: toMs(meta.tm_draft_modified) ?? Math.round(facts.mtimeMs),
      createdAt: toMs(meta.tm_draft_create) ?? Math.round(facts.birthtimeMs || facts.mtimeMs),
      version: String(asRecord(bodies.seed?.platform)?.app_version ?? ''),
      dir,
      metaFile,
      ...bodies,
    };
  } catch {
    return null;
  }
}

/**
 * The projects, the latest first. Folders whose names begin with a dot are skipped, since CapCut uses them for deleted
 * projects and the like.
 */
export async function listProjects(root: string): Promise<StoredProject[]> {
  const projects: StoredProject[] = [];
  for (const entry of await readdir(root, { withFileTypes: true }).catch(() => [])) {
    const project =
      entry.isDirectory() && !entry.name.startsWith('.') && (await readProject(root, entry.name));
    if (project) projects.push(project);
  }
  return projects.sort(
    (one, other) => other.modifiedAt - one.modifiedAt || one.folder.localeCompare(other.folder),
  );
}

export function publicProject(project: StoredProject): CapcutProject {
  const { folder, name, modifiedAt, createdAt, layout, version } = project;
  return { folder, name, modifiedAt, createdAt, empty: project.seed !== undefined, layout, version };
}
