import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile, realpath, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { sweepTemporaryFiles } from '#kit/atomic-file.ts';
import { createKeyedQueue } from '#kit/keyed-queue.ts';
import { isPathInside } from '#kit/path-inside.ts';
import { rm, rmdir } from '#kit/patient-files.ts';
import { mendBySpare, spareFormer } from '#kit/spare-copy.ts';
import type { MendBuiltInPaths } from '#media/built-in-paths.ts';
import { jsonOf } from '#server/http-call.ts';
import { failed } from '#shared/answer.ts';
import { revised, UNKNOWN_BASE, type Version } from '#shared/changes.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord } from '#shared/record.ts';
import type { Size } from '#shared/render/render-types.ts';
import { fingerprintFile } from './fingerprint.ts';
import { PROJECT_DIR_SUFFIX, projectDir, projectFile } from './project-id.ts';
import { createProjectSummaries, type ProjectSummary } from './project-summaries.ts';
import { copyTimeline, isTimelineName } from './timeline-copy.ts';
import { dropFolderIfGone, PATIENT } from './timeline-orphans.ts';
import { writeJsonAtomic } from './write-json.ts';

const MAX_COPY_FILES = 500;

/** Whether the source still is the file with which the project was made. */
export type SourceStatus = 'ok' | 'missing' | 'changed';

interface ProjectStoreOptions {
  rootDir: string;
  /**
   * Moves a folder to the system's trash. Without this function, or when it fails, a deleted project can't be
   * recovered.
   */
  trash?: (path: string) => Promise<void>;
  mendBuiltInPaths?: MendBuiltInPaths;
  /** The size at which players show a video; null when unknown. */
  shownSizeOf?(videoPath: string): Promise<Size | null>;
  /** The folder of the source library, where each name stands for one video for good. */
  sourceMediaDir?: string;
}

export type ProjectStore = ReturnType<typeof createProjectStore>;

const versionNameOf = (text: string) => createHash('sha1').update(text).digest('hex');
/** Whether the value is a project that `load` can open. */
const isProject = (value: unknown): value is Record<string, unknown> => asRecord(value)?.version === 1;

/**
 * Stores each project in its own folder. No other code writes their documents. The writes of one project run in the
 * order of their calls. Reading doesn't wait, since documents are always replaced as a whole. Payloads come from the
 * page, so their fields are unchecked.
 */
export function createProjectStore({
  rootDir,
  trash,
  mendBuiltInPaths = (json) => json,
  shownSizeOf = async () => null,
  sourceMediaDir,
}: ProjectStoreOptions) {
  const { inTurn, idle } = createKeyedQueue();
  const summaries = createProjectSummaries(rootDir);

  /**
   * The last version that the editor sent, even if it couldn't be written. The editor's next revision is based on it.
   */
  let edited: (Version & { id: string }) | null = null;

  /**
   * Corrects what a project tells of its source. Older projects have the size in which a phone stores an upright video,
   * which is that of a wide one. The fingerprint contains the file's date, which changes when the library is restored
   * from a backup or copied to another computer. The video is still the same.
   */
  async function withSourceFacts(project: unknown): Promise<unknown> {
    const record = asRecord(project);
    const source = asRecord(record?.source);
    if (typeof source?.path !== 'string' || !source.path) return project;
    const { path } = source;
    const isInLibrary = sourceMediaDir !== undefined && isPathInside(sourceMediaDir, path);
    const [size, fingerprint] = await Promise.all([
      shownSizeOf(path),
      isInLibrary ? fingerprintFile(path).catch(() => null) : null,
    ]);
    return { ...record, source: { ...source, ...size, ...(fingerprint && { fingerprint }) } };
  }

  async function readDocument(id: string): Promise<{ text: string; project: unknown }> {
    const text = await readFile(projectFile(rootDir, id), 'utf8');
    return { text, project: JSON.parse(mendBuiltInPaths(text)) };
  }

  async function versionOnDisk(id: string): Promise<Version> {
    const { text, project } = await readDocument(id);
    return { name: versionNameOf(text), value: await withSourceFacts(project) };
  }

  /** Must be called in the project's queue. */
  async function replaceDocument(id: string, project: unknown): Promise<void> {
    const path = projectFile(rootDir, id);
    await spareFormer(path);
    await writeJsonAtomic(path, project);
  }

  /** Has the version before take the place of a document that the disk has damaged. Returns whether it did. */
  const mend = (id: string): Promise<boolean> =>
    inTurn(id, () => mendBySpare(projectFile(rootDir, id), (text) => asRecord(jsonOf(text)) !== null)).catch(
      () => false,
    );

  /** Writes a document. Must be called in the project's queue. */
  async function writeDocument(id: string, project: unknown) {
    // Any other value would destroy the stored project.
    if (!isProject(project)) return failed('invalid-project');
    // A save that was sent before the project was deleted must not create it again.
    if (!(await stat(projectDir(rootDir, id)).catch(() => null))) return failed('not-found');
    await replaceDocument(id, project);
    return { ok: true as const };
  }

  /** The ids of all folders that can be projects, without links. They have the order of the file system. */
  async function listIds(): Promise<string[]> {
    const entries = await readdir(rootDir, { withFileTypes: true }).catch(() => []);
    return entries
      .filter((entry) => entry.isDirectory() && entry.name.endsWith(PROJECT_DIR_SUFFIX))
      .map((entry) => entry.name.slice(0, -PROJECT_DIR_SUFFIX.length))
      .filter(isValidId);
  }

  async function sourceStatusOf(project: unknown): Promise<SourceStatus> {
    const source = asRecord(asRecord(project)?.source);
    if (typeof source?.path !== 'string' || !source.path) return 'ok';
    const fingerprint = await fingerprintFile(source.path).catch(() => null);
    if (fingerprint === null) return 'missing';
    return fingerprint === source.fingerprint ? 'ok' : 'changed';
  }

  /**
   * Deletes the folder of a project whose creation was interrupted. It contains at most a part of the first document.
   */
  async function dropUnborn(dir: string): Promise<void> {
    const paths = (await readdir(dir)).map((name) => join(dir, name));
    for (const path of paths) if (!path.endsWith('.tmp') || jsonOf(await readFile(path))) return;
    for (const path of paths) await rm(path);
    await rmdir(dir);
  }

  return {
    /** Resolves when no write is running or waiting. */
    idle,
    listIds,

    /**
     * The projects, the newest first. One whose document can't be read is left out, but stays unchanged on the disk.
     */
    async list(): Promise<ProjectSummary[]> {
      const rows: ProjectSummary[] = [];
      const ids = await listIds();
      for (const id of ids) {
        const row =
          (await summaries.summarize(id)) ?? ((await mend(id)) ? await summaries.summarize(id) : null);
        if (row) rows.push(row);
        void inTurn(id, async () => {
          await sweepTemporaryFiles(projectDir(rootDir, id));
          if (!row) await dropUnborn(projectDir(rootDir, id)).catch(() => {});
        });
      }
      // The empty id gives this work its own queue, since no project has it.
      void inTurn('', () => summaries.keep(ids));
      return rows.sort((one, other) => compareTexts(other.updatedAt, one.updatedAt));
    },

    /** Creates a project, and replaces one with the same id. Rejects when the disk can't be written. */
    async create({ id, name, project }: { id?: unknown; name?: unknown; project?: unknown }) {
      if (!isValidId(id)) return failed('invalid-id');
      const record = asRecord(project);
      if (!record) return failed('invalid-project');
      return inTurn(id, async () => {
        await mkdir(projectDir(rootDir, id), { recursive: true });
        const named = { ...record, id, ...(typeof name === 'string' && { name }) };
        await replaceDocument(id, named);
        return { ok: true as const };
      });
    },

    /** Saves a project. Rejects when the disk can't be written; the previous document then remains. */
    async save({ id, project }: { id?: unknown; project?: unknown }) {
      if (!isValidId(id)) return failed('invalid-id');
      return inTurn(id, () => writeDocument(id, project));
    },

    /** Like `save`, but the page sends only the changes since it loaded or last saved the project. */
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
      const document = await readDocument(id).catch(async (error) =>
        (await mend(id)) ? readDocument(id) : failed(error instanceof SyntaxError ? 'corrupt' : 'not-found'),
      );
      if ('reason' in document) return document;
      const { text, project } = document;
      if (!isProject(project)) return failed('unsupported-version');
      const corrected = await withSourceFacts(project);
      return {
        ok: true as const,
        project: corrected,
        versionName: versionNameOf(text),
        sourceStatus: await sourceStatusOf(corrected),
      };
    },

    /** Deletes a project. Succeeds also when it doesn't exist. Rejects when its folder can't be deleted. */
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
     * Copies thumbnails and waveform of a project to one that was made as its copy. `files` are names inside
     * "timeline/"; missing ones are skipped. Either all files are copied or none.
     */
    async copyFiles({ from, to, files }: { from?: unknown; to?: unknown; files?: unknown }) {
      if (!isValidId(from) || !isValidId(to) || from === to) return failed('invalid-id');
      if (!Array.isArray(files) || files.length > MAX_COPY_FILES || !files.every(isTimelineName)) {
        return failed('invalid-path');
      }
      return inTurn(to, () => copyTimeline(rootDir, from, to, files));
    },

    /** Deletes the folder of a project that was deleted while its timeline was being prepared. */
    async dropIfGone(id: unknown) {
      return isValidId(id) ? inTurn(id, () => dropFolderIfGone(rootDir, id)) : failed('invalid-id');
    },

    /** Does the same for all projects, once at the start. Returns the ids whose folders were deleted. */
    async dropTimelineOrphans(): Promise<string[]> {
      // If the path contains a link, the folder may belong to something else, so nothing is deleted.
      if ((await realpath(rootDir).catch(() => null)) !== rootDir) return [];
      const dropped: string[] = [];
      for (const id of await listIds()) {
        const answer = await inTurn(id, () => dropFolderIfGone(rootDir, id));
        if (answer.ok && answer.dropped) dropped.push(id);
      }
      return dropped.sort();
    },
  };
}

const compareTexts = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0);
