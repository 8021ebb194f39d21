import { existsSync, linkSync, lstatSync, mkdtempSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';
import { renameSync, rmdirSync, rmSync } from '#kit/patient-files.ts';
import { folderInsideUserData } from '#media/inside-user-data.ts';
import { failed } from '#shared/answer.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { PROJECT_DIR_SUFFIX } from '../project-id.ts';
import { eachUsageFile, type UsageFile } from '../usage-scan.ts';
import { isSourceName, lastNameOf, SIDE_FILE_SUFFIXES, usageFinder } from './source-names.ts';
import { SOURCE_CACHE_DIR } from './source-url-cache.ts';

/** The largest total length of all unsaved projects in a request, in characters. */
const MAX_HELD_CHARS = 32 * 1024 * 1024;

/** Why a file must stay; null when it may be deleted. */
type KeepReason = 'used' | 'held' | 'recent' | 'unsure' | null;

interface SourceRow {
  file: string;
  bytes: number;
  modifiedMs: number;
  /** The name under which the user knows the video. */
  label: string | null;
  /** The number of projects and other files that mention the video. */
  users: number;
  /** The names of the projects that use the video. */
  projects: string[];
  keep: KeepReason;
}

export interface SourceList {
  ok: true;
  items: SourceRow[];
  totalBytes: number;
  /** It is unknown which videos are in use. `reason` says why. */
  unsure: boolean;
  reason: string | null;
}

export interface CleanAnswer {
  ok: true;
  removed: string[];
  kept: string[];
  freedBytes: number;
  unsure: boolean;
  reason: string | null;
}

interface SourceStoreOptions {
  sourceMediaDir: string;
  userDataDir: string;
  projectsDir: string;
  /** Files besides projects that may name a source. */
  refFiles: readonly string[];
  isRecent(name: string): boolean;
}

/**
 * Unfinished work that uses sources without being a project, by name. Each function returns the paths it uses. If one
 * rejects, it is unknown what is in use.
 */
export type SourceUsers = Map<string, () => Promise<string[]>>;

export type SourceStore = ReturnType<typeof createSourceStore>;

interface SourceFile {
  name: string;
  bytes: number;
  modifiedMs: number;
}

const compare = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0);

/**
 * Lists the videos in the source library with their users, and deletes unused ones. Videos are deleted only when the
 * user asks for it, and if anything is uncertain, none is. `held` contains the texts of projects that the page hasn't
 * saved yet; videos in them stay.
 */
export function createSourceStore(options: SourceStoreOptions) {
  const { sourceMediaDir, userDataDir, projectsDir, refFiles, isRecent } = options;
  const users: SourceUsers = new Map();

  /** The videos of the library, sorted by name. Links and folders are ignored. */
  function readSources(): SourceFile[] {
    try {
      return readdirSync(sourceMediaDir)
        .filter(isSourceName)
        .sort(compare)
        .flatMap((name) => {
          const entry = lstatSync(join(sourceMediaDir, name), { throwIfNoEntry: false });
          return entry?.isFile() ? [{ name, bytes: entry.size, modifiedMs: Math.round(entry.mtimeMs) }] : [];
        });
    } catch {
      return [];
    }
  }

  /** The index of downloads. Each of its files names a copy. */
  function readCacheEntries(): { path: string; fileName: string; originalName: unknown }[] {
    const dir = join(sourceMediaDir, SOURCE_CACHE_DIR);
    try {
      return readdirSync(dir)
        .filter((name) => name.endsWith('.json'))
        .sort(compare)
        .flatMap((name) => {
          const path = join(dir, name);
          try {
            const entry = asRecord(JSON.parse(readFileSync(path, 'utf8')));
            const fileName = lastNameOf(entry?.fileName);
            return fileName ? [{ path, fileName, originalName: entry?.originalName }] : [];
          } catch {
            return [];
          }
        });
    } catch {
      return [];
    }
  }

  /** Why it can't be decided which videos are in use; null when it can. */
  function gate(held: readonly string[]): string | null {
    if (!folderInsideUserData(userDataDir, join(sourceMediaDir, 'any'))) return 'outside-user-data';
    if (held.reduce((chars, text) => chars + text.length, 0) > MAX_HELD_CHARS) return 'held-too-large';
    if (!statSync(projectsDir, { throwIfNoEntry: false })?.isDirectory()) return 'projects-missing';
    return null;
  }

  /**
   * Shows `look` every file that may use a source. Returns the first reason for uncertainty. `look` can end the search
   * by returning false or a reason of its own.
   */
  async function walkUsers(
    held: readonly string[],
    look: (file: UsageFile & { problem: null }) => string | boolean,
  ): Promise<string | null> {
    let doubt = gate(held);
    if (doubt) return doubt;
    const visit = (file: UsageFile) => {
      const found = file.problem === null ? look(file) : `${file.problem}:${placeOf(file)}`;
      if (typeof found === 'string') doubt = found;
      return found === true;
    };
    for (const [label, read] of users) {
      const paths = await read().catch(() => null);
      const told = paths
        ? { problem: null, data: paths, raw: JSON.stringify(paths) }
        : { problem: 'unreadable' as const };
      if (!visit({ label, from: 'ref', ...told })) return doubt;
    }
    await eachUsageFile({ projectsDir, refFiles }, visit);
    return doubt;
  }

  return {
    users,

    summary() {
      const files = readSources();
      return { ok: true as const, count: files.length, totalBytes: sumOf(files) };
    },

    /** The names of the sources that a text mentions. */
    mentionedIn(text: string): string[] {
      if (!text) return [];
      const isMentioned = usageFinder(text);
      return readSources()
        .map((file) => file.name)
        .filter(isMentioned);
    },

    /** The videos with the given names, or all. Those that may be deleted come first, sorted by size. */
    async list(names: readonly string[] | null, held: readonly string[]): Promise<SourceList> {
      const files = readSources().filter((file) => !names || names.includes(file.name));
      const rows = files.map(
        ({ name, bytes, modifiedMs }): SourceRow => ({
          file: name,
          bytes,
          modifiedMs,
          label: null,
          users: 0,
          projects: [],
          keep: null,
        }),
      );
      if (rows.length === 0) return { ok: true, items: [], totalBytes: 0, unsure: false, reason: null };

      const doubt = await walkUsers(held, ({ raw, data, from, label }) => {
        const isMentioned = usageFinder(raw);
        for (const row of rows.filter(({ file }) => isMentioned(file))) {
          row.users += 1;
          if (from !== 'project') continue;
          const project = asRecord(data);
          row.projects.push((typeof project?.name === 'string' && project.name) || label);
          row.label ??= labelIn(project, row.file);
        }
        return true;
      });

      const entries = rows.some((row) => row.label === null) ? readCacheEntries() : [];
      const heldFinders = held.map(usageFinder);
      for (const row of rows) {
        row.label ??= entries
          .filter((entry) => entry.fileName === row.file)
          .reduce<string | null>((label, { originalName }) => label ?? textOf(originalName), null);
        if (row.users > 0) row.keep = 'used';
        else if (heldFinders.some((isMentioned) => isMentioned(row.file))) row.keep = 'held';
        else if (isRecent(row.file)) row.keep = 'recent';
        else if (doubt) row.keep = 'unsure';
      }
      rows.sort(
        (one, other) =>
          Number(one.users > 0) - Number(other.users > 0) ||
          other.bytes - one.bytes ||
          compare(one.file, other.file),
      );
      return { ok: true, items: rows, totalBytes: sumOf(files), unsure: doubt !== null, reason: doubt };
    },

    /**
     * Deletes those of the named videos that nobody uses. `isBusy` tells whether anything was imported or saved since
     * the request began. `remove` must work synchronously.
     */
    async clean(
      names: readonly string[],
      held: readonly string[],
      isBusy: () => boolean,
      remove: (path: string) => void,
    ): Promise<CleanAnswer> {
      const asked = [...new Set(names)];
      const candidates = asked.filter(isSourceName);
      const used = new Set<string>();
      const nothing = (reason: string | null): CleanAnswer => {
        return { ok: true, removed: [], kept: asked, freedBytes: 0, unsure: reason !== null, reason };
      };
      if (candidates.length === 0) return nothing(null);

      const doubt = await walkUsers(held, ({ raw }) => {
        if (isBusy()) return 'busy';
        const isMentioned = usageFinder(raw);
        for (const name of candidates) if (!used.has(name) && isMentioned(name)) used.add(name);
        return used.size < candidates.length;
      });
      const heldFinders = held.map(usageFinder);
      // The following code must not wait for anything, because something could start to use a video in the meantime.
      const reason = doubt ?? (isBusy() ? 'busy' : null);
      if (reason) {
        console.warn(`[sources] 원본 사본 치우기를 쉽니다(아무것도 안 지움): ${reason}`);
        return nothing(reason);
      }

      // Some systems accept other spellings of a file's name, so only the exact name counts.
      const files = new Map(readSources().map((file) => [file.name, file]));
      const removed = new Set<string>();
      let freedBytes = 0;
      for (const name of candidates) {
        const file = files.get(name);
        const isWanted = used.has(name) || heldFinders.some((isMentioned) => isMentioned(name));
        if (!file || isWanted || isRecent(name)) continue;
        const path = join(sourceMediaDir, name);
        if (!folderInsideUserData(userDataDir, path)) {
          console.warn(`[sources] 원본 폴더가 userData 밖(링크)이거나 확인할 수 없어 안 지웁니다: ${path}`);
          continue;
        }
        if (!attempt(() => remove(path))) continue;
        removed.add(name);
        freedBytes += file.bytes;
        for (const suffix of SIDE_FILE_SUFFIXES) attempt(() => rmSync(path + suffix, { force: true }));
      }
      for (const { path, fileName } of removed.size > 0 ? readCacheEntries() : []) {
        if (removed.has(fileName) && folderInsideUserData(userDataDir, path)) attempt(() => rmSync(path));
      }
      return {
        ok: true,
        removed: asked.filter((name) => removed.has(name)),
        kept: asked.filter((name) => !removed.has(name)),
        freedBytes,
        unsure: false,
        reason: null,
      };
    },
  };
}

/**
 * Moves videos to the system's trash, so that the user can restore them. If the trash refuses, all files return to
 * their places. One that can't return is reported with the folder it is in. Nothing is ever deleted instead.
 */
export async function trashSources(
  clean: (remove: (path: string) => void) => Promise<CleanAnswer>,
  sourceMediaDir: string,
  trash: (path: string) => Promise<void>,
): Promise<CleanAnswer | { ok: false; reason: string; recoveryPath?: string }> {
  const moved: { from: string; to: string }[] = [];
  let staging = '';
  try {
    const answer = await clean((path) => {
      staging ||= mkdtempSync(join(sourceMediaDir, '.source-trash-'));
      const to = join(staging, basename(path));
      renameSync(path, to);
      moved.push({ from: path, to });
    });
    if (moved.length > 0) await trash(staging);
    else if (staging) rmdirSync(staging);
    return answer;
  } catch {
    for (const { from, to } of moved) attempt(() => putBack(to, from));
    const isEmpty = staging === '' || attempt(() => rmdirSync(staging));
    return isEmpty ? failed('trash-failed') : { ...failed('trash-failed'), recoveryPath: staging };
  }
}

/** Moves a file back without overwriting one that has taken its name in the meantime. */
function putBack(staged: string, path: string): void {
  try {
    linkSync(staged, path);
    rmSync(staged);
  } catch (error) {
    if (existsSync(path)) throw error;
    // This file system doesn't support links, so the file is renamed.
    renameSync(staged, path);
  }
}

function attempt(work: () => void): boolean {
  try {
    work();
    return true;
  } catch {
    return false;
  }
}

const sumOf = (files: readonly SourceFile[]) => files.reduce((bytes, file) => bytes + file.bytes, 0);
const textOf = (value: unknown) => (typeof value === 'string' && value ? value : null);

function placeOf({ from, label }: UsageFile): string {
  return from === 'project' ? label + PROJECT_DIR_SUFFIX : label;
}

/** The name that a project uses for one of its videos. */
function labelIn(project: Record<string, unknown> | null, file: string): string | null {
  const angles = listOf(project?.angles);
  for (const video of [project?.source, ...angles].map(asRecord)) {
    const name = textOf(video?.name);
    if (name && lastNameOf(video?.path) === file) return name;
  }
  return null;
}
