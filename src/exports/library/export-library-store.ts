/** The permanent list of finished films. It only changes its own entries, never a user's video. */
import { randomUUID } from 'node:crypto';
import { basename, dirname, join, resolve } from 'node:path';
import { createJsonStore } from '#kit/json-store.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { formsOf, isInsideAny } from './files.ts';
import {
  cleanMeta,
  type ExportLibraryEntry as Entry,
  type FileFacts,
  factsOf,
  fingerprintOf,
  groupOf,
  isMp4,
  isoTimeOf,
  oldestFirst,
  readRow,
  shareOf,
  titleOfFile,
} from './rows.ts';

export const LIBRARY_MAX = 5000;

interface FoundFilm extends Partial<FileFacts> {
  path: string;
  fingerprint?: string | null;
}

interface Change<Answer> {
  answer: Answer;
  /** The changed entries. When absent, nothing is written. */
  rows?: Entry[];
  /** The new entry. It isn't dropped, however old it is. */
  added?: Entry;
}

interface ExportLibraryOptions {
  filePath: string;
  /** The application's temporary folders. Files in them are never listed. */
  excludeRoots?: () => readonly string[];
  now?: () => number;
  randomId?: () => string;
}

export type ExportLibrary = ReturnType<typeof createExportLibraryStore>;

/** Drops the oldest entries of files that no longer exist, and only then those of films. */
function capped(rows: Entry[], added?: Entry): Entry[] {
  if (rows.length <= LIBRARY_MAX) return rows;
  const others = rows
    .filter((row) => row !== added)
    .sort((one, other) => Number(other.overwritten) - Number(one.overwritten) || oldestFirst(one, other));
  const dropped = new Set(others.slice(0, rows.length - LIBRARY_MAX));
  return rows.filter((row) => !dropped.has(row));
}

const withHidden = (rows: Entry[], version: Entry, hidden: boolean) =>
  rows.map((row) => (groupOf(row) === groupOf(version) ? { ...row, hidden } : row));
const overwrittenAt = (path: string, row: Entry) => (row.path === path ? { ...row, overwritten: true } : row);

export function createExportLibraryStore({
  filePath,
  excludeRoots = () => [],
  now = Date.now,
  randomId = () => randomUUID().replaceAll('-', '').slice(0, 24),
}: ExportLibraryOptions) {
  const nowText = () => new Date(now()).toISOString();
  const store = createJsonStore<readonly Entry[]>({
    filePath,
    parse: ({ version, entries }) =>
      version === 1 && Array.isArray(entries) ? entries.flatMap((row) => readRow(row) ?? []) : null,
    empty: () => [],
    toJson: (entries) => ({ version: 1, entries }),
    // Speeds up reading, since every visible film on the page asks for its thumbnail.
    isImmutable: true,
    now,
  });

  const snapshot = async (): Promise<{ entries: Entry[]; corrupt: boolean }> => {
    const { state, corrupt } = await store.read();
    return { entries: [...state], corrupt };
  };

  const change = <Answer>(work: (rows: Entry[]) => Change<Answer>): Promise<Answer> =>
    store.change((state) => {
      const { answer, rows, added } = work([...state]);
      return { answer, state: rows && capped(rows, added) };
    });

  const usablePath = async (given: string): Promise<string | null> => {
    const path = given && resolve(given);
    if (!isMp4(path)) return null;
    const roots = (await Promise.all(excludeRoots().map(formsOf))).flat();
    const folders = await formsOf(dirname(path));
    return folders.some((folder) => isInsideAny(join(folder, basename(path)), roots)) ? null : path;
  };

  const newRow = (
    film: FoundFilm,
    path: string,
    origin: Entry['origin'],
    doneAt: string,
    given: unknown,
  ): Entry => {
    const meta = cleanMeta(given);
    return {
      id: randomId(),
      path,
      ...factsOf(film),
      doneAt,
      fingerprint: fingerprintOf(film.fingerprint),
      origin,
      ...meta,
      title: meta.title || titleOfFile(path),
      hidden: false,
      overwritten: false,
      differs: false,
    };
  };

  return {
    snapshot,
    byId: async (id: string) => (await snapshot()).entries.find((row) => row.id === id) ?? null,
    /** Resolves when all requested changes are written. */
    idle: store.idle,

    async record(film: FoundFilm & { meta?: unknown }): Promise<OkAnswer<{ entry: Entry }>> {
      const path = await usablePath(film.path);
      if (!path) return failed('skipped');
      return change((rows) => {
        const entry = newRow(film, path, 'export', nowText(), film.meta);
        const earlier = rows.map((row) => overwrittenAt(path, row));
        return { answer: { ok: true as const, entry }, rows: [...earlier, entry], added: entry };
      });
    },

    /**
     * Adds a film that was found in a folder. If it is already listed but hidden, it appears again with all versions of
     * its clip.
     */
    async importFile(
      film: FoundFilm & { modifiedAt?: string },
    ): Promise<OkAnswer<{ known: boolean; entry: Entry }>> {
      const path = await usablePath(film.path);
      if (!path) return failed('skipped');
      return change((rows) => {
        const found = rows.find((row) => row.path === path && !row.overwritten);
        const entry = found ?? newRow(film, path, 'import', isoTimeOf(film.modifiedAt) ?? nowText(), null);
        const answer = { ok: true as const, known: found !== undefined, entry };
        return { answer, rows: found ? withHidden(rows, found, false) : [...rows, entry], added: entry };
      });
    },

    hide: (id: string, isHidden = true) =>
      change<OkAnswer>((rows) => {
        const found = rows.find((row) => row.id === id);
        return found
          ? { answer: { ok: true }, rows: withHidden(rows, found, isHidden) }
          : { answer: { ok: false } };
      }),

    async moved(oldPath: string, newPath: string): Promise<{ ok: true; count: number }> {
      const [from, to] = [oldPath && resolve(oldPath), await usablePath(newPath)];
      if (!from || !to) return { ok: true, count: 0 };
      return change((rows) => {
        const count = rows.filter((row) => row.path === from).length;
        const next = rows.map((row) => (row.path === from ? { ...row, path: to } : overwrittenAt(to, row)));
        return { answer: { ok: true as const, count }, rows: count > 0 ? next : undefined };
      });
    },

    async relink(id: string, film: FoundFilm): Promise<OkAnswer<{ entry: Entry }>> {
      const path = await usablePath(film.path);
      if (!path) return failed('invalid');
      return change<OkAnswer<{ entry: Entry }>>((rows) => {
        const old = rows.find((row) => row.id === id);
        if (!old) return { answer: failed('missing') };
        if (rows.some((row) => row !== old && row.path === path && !row.overwritten)) {
          return { answer: failed('taken') };
        }
        const facts = factsOf(film);
        const fingerprint = fingerprintOf(film.fingerprint);
        const entry = {
          ...old,
          path,
          size: typeof film.size === 'number' ? facts.size : old.size,
          durationSeconds: facts.durationSeconds ?? old.durationSeconds,
          width: facts.width ?? old.width,
          height: facts.height ?? old.height,
          // The first fingerprint is kept, because records of publishing refer to it.
          fingerprint: old.fingerprint ?? fingerprint,
          overwritten: false,
          differs: old.fingerprint !== null && fingerprint !== null && old.fingerprint !== fingerprint,
        };
        return { answer: { ok: true, entry }, rows: rows.map((row) => (row === old ? entry : row)) };
      });
    },

    async setShare(id: string, info: unknown): Promise<OkAnswer> {
      const share = shareOf(info);
      if (!share) return { ok: false };
      return change<OkAnswer>((rows) =>
        rows.some((row) => row.id === id)
          ? { answer: { ok: true }, rows: rows.map((row) => (row.id === id ? { ...row, share } : row)) }
          : { answer: { ok: false } },
      );
    },

    clearShare: (shareId: string) =>
      change((rows) => {
        const count = rows.filter(({ share }) => share?.id === shareId).length;
        const next = rows.map((row) => (row.share?.id === shareId ? { ...row, share: undefined } : row));
        return { answer: { ok: true as const, count }, rows: count > 0 ? next : undefined };
      }),
  };
}
