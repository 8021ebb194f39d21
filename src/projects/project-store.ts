import { createHash } from 'node:crypto';
import type { Stats } from 'node:fs';
import { constants } from 'node:fs';
import { copyFile, lstat, mkdir, readdir, readFile, realpath, rm, rmdir, stat } from 'node:fs/promises';
import { dirname, isAbsolute, join } from 'node:path';
import { sweepTemporaryFiles } from '#kit/atomic-file.ts';
import { createKeyedQueue } from '#kit/keyed-queue.ts';
import { isPathInside } from '#kit/path-inside.ts';
import type { MendBuiltInPaths } from '#media/built-in-paths.ts';
import { jsonOf } from '#server/http-call.ts';
import { failed } from '#shared/answer.ts';
import { revised, UNKNOWN_BASE, type Version } from '#shared/changes.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord } from '#shared/record.ts';
import { fingerprintFile } from './fingerprint.ts';
import { PROJECT_DIR_SUFFIX, projectDir, projectFile, TIMELINE_DIR, timelineDir } from './project-id.ts';
import { createProjectSummaries, type ProjectSummary } from './project-summaries.ts';
import { writeJsonAtomic } from './write-json.ts';

const MAX_COPY_FILES = 500;
const MAX_NAME_CHARS = 300;
/** A program that was just stopped, or a virus scanner, may still hold a file. */
const PATIENT = { recursive: true, maxRetries: 5, retryDelay: 100 } as const;

/** Whether the source is the file that the project was made with. */
export type SourceStatus = 'ok' | 'missing' | 'changed';

interface ProjectStoreOptions {
  rootDir: string;
  /** The system's trash. Without it, and where it refuses, a removed project is gone for good. */
  trash?: (path: string) => Promise<void>;
  mendBuiltInPaths?: MendBuiltInPaths;
}

export type ProjectStore = ReturnType<typeof createProjectStore>;

const versionNameOf = (text: string) => createHash('sha1').update(text).digest('hex');
/** What `load` can open again. */
const isProject = (value: unknown): value is Record<string, unknown> => asRecord(value)?.version === 1;
const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT';

/**
 * Keeps the projects, a folder for each, and is the only writer of their documents. The writes of one project run in
 * the order in which they were asked for. Reading needs no turn, since a document is only ever replaced as a whole.
 * Payloads come from the page, so their fields may be anything.
 */
export function createProjectStore({
  rootDir,
  trash,
  mendBuiltInPaths = (json) => json,
}: ProjectStoreOptions) {
  const { inTurn, idle } = createKeyedQueue();
  const summaries = createProjectSummaries(rootDir);

  /** What the editor sent last, whether or not the disk took it: its next revision follows on that. */
  let edited: (Version & { id: string }) | null = null;

  async function versionOnDisk(id: string): Promise<Version> {
    const text = await readFile(projectFile(rootDir, id), 'utf8');
    return { name: versionNameOf(text), value: JSON.parse(mendBuiltInPaths(text)) };
  }

  /** In the project's turn. */
  async function writeDocument(id: string, project: unknown) {
    // Anything else would wipe out the project.
    if (!isProject(project)) return failed('invalid-project');
    // A save that was sent before a removal must not bring the project back.
    if (!(await stat(projectDir(rootDir, id)).catch(() => null))) return failed('not-found');
    await writeJsonAtomic(projectFile(rootDir, id), project);
    return { ok: true as const };
  }

  /** The ids of the real folders that can be projects, in the order of the file system. */
  async function listIds(): Promise<string[]> {
    const entries = await readdir(rootDir, { withFileTypes: true }).catch(() => []);
    return entries
      .filter((entry) => entry.isDirectory() && entry.name.endsWith(PROJECT_DIR_SUFFIX))
      .map((entry) => entry.name.slice(0, -PROJECT_DIR_SUFFIX.length))
      .filter(isValidId);
  }

  async function sourceStatusOf(project: Record<string, unknown>): Promise<SourceStatus> {
    const source = asRecord(project.source);
    if (typeof source?.path !== 'string' || !source.path) return 'ok';
    const fingerprint = await fingerprintFile(source.path).catch(() => null);
    if (fingerprint === null) return 'missing';
    return fingerprint === source.fingerprint ? 'ok' : 'changed';
  }

  /** Removes the folder of a creation that was killed: it holds at most a piece of its first document. */
  async function dropUnborn(dir: string): Promise<void> {
    const paths = (await readdir(dir)).map((name) => join(dir, name));
    for (const path of paths) if (!path.endsWith('.tmp') || jsonOf(await readFile(path))) return;
    for (const path of paths) await rm(path);
    await rmdir(dir);
  }

  async function dropFolderIfGone(id: string) {
    const kept = { ok: true as const, dropped: false };
    const dir = projectDir(rootDir, id);
    if (!(await isTimelineOnly(dir))) return kept;
    try {
      await rm(timelineDir(rootDir, id), { ...PATIENT, force: true });
      // Not recursive: whatever appeared in the meantime stays.
      await rmdir(dir);
    } catch (error) {
      const { code = '' } = error as NodeJS.ErrnoException;
      return ['ENOTEMPTY', 'EEXIST', 'ENOENT'].includes(code) ? kept : failed('busy');
    }
    return { ok: true as const, dropped: true };
  }

  return {
    /** Resolves when no write runs or waits. */
    idle,
    listIds,

    /** The newest first. A project whose document can't be read is left out, and stays as it is. */
    async list(): Promise<ProjectSummary[]> {
      const rows: ProjectSummary[] = [];
      const ids = await listIds();
      for (const id of ids) {
        const row = await summaries.summarize(id);
        if (row) rows.push(row);
        void inTurn(id, async () => {
          await sweepTemporaryFiles(projectDir(rootDir, id));
          if (!row) await dropUnborn(projectDir(rootDir, id)).catch(() => {});
        });
      }
      // No project has an empty id.
      void inTurn('', () => summaries.keep(ids));
      return rows.sort((one, other) => compareTexts(other.updatedAt, one.updatedAt));
    },

    /** Replaces a project of the same id. Rejects when the disk refuses. */
    async create({ id, name, project }: { id?: unknown; name?: unknown; project?: unknown }) {
      if (!isValidId(id)) return failed('invalid-id');
      const record = asRecord(project);
      if (!record) return failed('invalid-project');
      return inTurn(id, async () => {
        await mkdir(projectDir(rootDir, id), { recursive: true });
        const named = { ...record, id, ...(typeof name === 'string' && { name }) };
        await writeJsonAtomic(projectFile(rootDir, id), named);
        return { ok: true as const };
      });
    },

    /** Rejects when the disk refuses; the document then is the one it was. */
    async save({ id, project }: { id?: unknown; project?: unknown }) {
      if (!isValidId(id)) return failed('invalid-id');
      return inTurn(id, () => writeDocument(id, project));
    },

    /** As `save`, for a revision of what was loaded or of the revision before. */
    async saveRevision({ id, revision }: { id?: unknown; revision?: unknown }) {
      if (!isValidId(id)) return failed('invalid-id');
      return inTurn(id, async () => {
        const version =
          revised(edited?.id === id ? edited : null, revision) ??
          revised(await versionOnDisk(id).catch(() => null), revision);
        if (!version) return failed(UNKNOWN_BASE);
        edited = { ...version, id };
        return writeDocument(id, version.value);
      });
    },

    async load({ id }: { id?: unknown }) {
      if (!isValidId(id)) return failed('invalid-id');
      const text = await readFile(projectFile(rootDir, id), 'utf8').catch(() => null);
      if (text === null) return failed('not-found');
      let project: Record<string, unknown> | null;
      try {
        project = asRecord(JSON.parse(mendBuiltInPaths(text)));
      } catch {
        return failed('corrupt');
      }
      if (!isProject(project)) return failed('unsupported-version');
      const sourceStatus = await sourceStatusOf(project);
      return {
        ok: true as const,
        project: project as unknown,
        versionName: versionNameOf(text),
        sourceStatus,
      };
    },

    /** Also fine for a project that isn't there. Rejects when its folder can't be removed. */
    async remove({ id }: { id?: unknown }) {
      if (!isValidId(id)) return failed('invalid-id');
      return inTurn(id, async () => {
        const dir = projectDir(rootDir, id);
        await trash?.(dir).catch(() => {});
        await rm(dir, { ...PATIENT, force: true });
        return { ok: true as const };
      });
    },

    /**
     * Gives a project that was made as a copy the thumbnails and waveform of the first one. `files` are names under
     * "timeline/"; what the first project lacks is passed over. Either all are copied or none.
     */
    async copyFiles({ from, to, files }: { from?: unknown; to?: unknown; files?: unknown }) {
      if (!isValidId(from) || !isValidId(to) || from === to) return failed('invalid-id');
      if (!Array.isArray(files) || files.length > MAX_COPY_FILES || !files.every(isTimelineName)) {
        return failed('invalid-path');
      }
      return inTurn(to, async () => {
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
      });
    },

    /** Removes the folder that a timeline left of a project which was removed while it was being prepared. */
    async dropIfGone(id: unknown) {
      return isValidId(id) ? inTurn(id, () => dropFolderIfGone(id)) : failed('invalid-id');
    },

    /** The same for all projects, once at the start. Answers the ids that are gone now. */
    async dropTimelineOrphans(): Promise<string[]> {
      // Behind a link may lie anybody's folder.
      if ((await realpath(rootDir).catch(() => null)) !== rootDir) return [];
      const dropped: string[] = [];
      for (const id of await listIds()) {
        const answer = await inTurn(id, () => dropFolderIfGone(id));
        if (answer.ok && answer.dropped) dropped.push(id);
      }
      return dropped.sort();
    },
  };
}

const compareTexts = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0);

/** Only names of files below "timeline/", whatever the system takes for a separator or a root. */
function isTimelineName(name: unknown): name is string {
  if (typeof name !== 'string' || name.length > MAX_NAME_CHARS || isAbsolute(name) || /[\\\0]/.test(name)) {
    return false;
  }
  const parts = name.split('/');
  return parts.length > 1 && parts[0] === TIMELINE_DIR && !parts.some((part) => /^\.{0,2}$/.test(part));
}

/** Whether writing a file there stays in the folder: nothing on the way to it is a link or of the wrong kind. */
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

async function isTimelineOnly(dir: string): Promise<boolean> {
  try {
    if (!(await lstat(dir)).isDirectory()) return false;
    const entries = await readdir(dir, { withFileTypes: true });
    return entries.every((entry) => entry.isDirectory() && entry.name === TIMELINE_DIR);
  } catch {
    return false;
  }
}
