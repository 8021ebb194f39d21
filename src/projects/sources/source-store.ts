import {
  existsSync,
  linkSync,
  lstatSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { folderInsideUserData } from '#media/inside-user-data.ts';
import { failed } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import { PROJECT_DIR_SUFFIX } from '../project-id.ts';
import { eachUsageFile, type UsageFile } from '../usage-scan.ts';
import { isSourceName, lastNameOf, SIDE_FILE_SUFFIXES, usageFinder } from './source-names.ts';
import { SOURCE_CACHE_DIR } from './source-url-cache.ts';

/** In all held texts together. */
const MAX_HELD_CHARS = 32 * 1024 * 1024;

/** Why a file must stay; null when it may be cleaned. */
type KeepReason = 'used' | 'held' | 'recent' | 'unsure' | null;

interface SourceRow {
  file: string;
  bytes: number;
  modifiedMs: number;
  /** The name by which the user knows it. */
  label: string | null;
  /** How many project and reference files mention it. */
  users: number;
  /** Names of the projects that do. */
  projects: string[];
  keep: KeepReason;
}

export interface SourceList {
  ok: true;
  items: SourceRow[];
  totalBytes: number;
  /** It can't be told what is used; `reason` names the doubt. */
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
  /** Files other than projects that may name a source. */
  refFiles: readonly string[];
  isRecent(name: string): boolean;
}

/** Unfinished work that needs sources without being a project, by its name. Each tells its paths; a rejection is a doubt. */
export type SourceUsers = Map<string, () => Promise<string[]>>;

export type SourceStore = ReturnType<typeof createSourceStore>;

interface SourceFile {
  name: string;
  bytes: number;
  modifiedMs: number;
}

const compare = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0);

/**
 * Tells what lies in the source library and who uses it, and removes what nobody does. Only a user's wish starts a
 * removal, and any doubt ends it before the first file. `held` are projects that the page hasn't saved yet, as text:
 * what they mention stays.
 */
export function createSourceStore(options: SourceStoreOptions) {
  const { sourceMediaDir, userDataDir, projectsDir, refFiles, isRecent } = options;
  const users: SourceUsers = new Map();

  /** By name; links and folders are none. */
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

  /** The index of downloads: which copy each of its files names. */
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

  /** Why nothing may be said about use at all. */
  function gate(held: readonly string[]): string | null {
    if (!folderInsideUserData(userDataDir, join(sourceMediaDir, 'any'))) return 'outside-user-data';
    if (held.reduce((chars, text) => chars + text.length, 0) > MAX_HELD_CHARS) return 'held-too-large';
    if (!statSync(projectsDir, { throwIfNoEntry: false })?.isDirectory()) return 'projects-missing';
    return null;
  }

  /** Answers the first doubt. `look` may end the walk with false, or with a doubt of its own. */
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

    /** The sources that a text mentions, by name. */
    mentionedIn(text: string): string[] {
      if (!text) return [];
      const isMentioned = usageFinder(text);
      return readSources()
        .map((file) => file.name)
        .filter(isMentioned);
    },

    /** Those with the given names, or all. What can go comes first, the largest at the top. */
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
     * Removes those of the named sources that nobody uses. `isBusy` tells whether anything was taken in or saved since
     * the request began. `remove` must be done when it returns.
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
      // From here to the end nothing may wait: the answer is only true for this moment.
      const reason = doubt ?? (isBusy() ? 'busy' : null);
      if (reason) {
        console.warn(`[sources] 원본 사본 치우기를 쉽니다(아무것도 안 지움): ${reason}`);
        return nothing(reason);
      }

      // Some systems open a file under other spellings of its name: only the listed one counts.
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
 * Cleans into the system's trash, from where the user can take things back. When the trash refuses, every file returns
 * to its place; one that can't is named by the folder that holds it. Nothing is ever deleted instead.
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

/** Never over a file that has taken the place since. */
function putBack(staged: string, path: string): void {
  try {
    linkSync(staged, path);
    rmSync(staged);
  } catch (error) {
    if (existsSync(path)) throw error;
    // A file system without links.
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

/** What a project calls one of its videos. */
function labelIn(project: Record<string, unknown> | null, file: string): string | null {
  const angles: unknown[] = Array.isArray(project?.angles) ? project.angles : [];
  for (const video of [project?.source, ...angles].map(asRecord)) {
    const name = textOf(video?.name);
    if (name && lastNameOf(video?.path) === file) return name;
  }
  return null;
}
