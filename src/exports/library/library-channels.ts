/** The channels of the library. The page names films by their id and found files by a token, never by a path. */

import { randomUUID } from 'node:crypto';
import { readdir, realpath } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { eachLimit } from '#kit/each-limit.ts';
import { fileExists } from '#kit/file-facts.ts';
import type { Os } from '#platform/types.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { listOf } from '#shared/record.ts';
import type { ExportFolderStore } from '../batch/export-folder-store.ts';
import type { MadeFiles } from '../made-files.ts';
import { askOpenPath } from '../open-dialog.ts';
import type { ExportLibrary } from './export-library-store.ts';
import { CANDIDATE_MAX, fileStateOf, scanFolder } from './files.ts';
import { examineFilm, type ProbeFilm } from './record-export.ts';
import type { LibraryItem, SeenMark } from './requests.ts';
import { isMp4, libraryView } from './rows.ts';
import type { LibraryThumbs } from './thumbs.ts';

/** How many files are checked at the same time. With several, a disk that is waking up doesn't delay all others. */
const STATE_LANES = 16;
const NOT_OK = { ok: false } as const;
const CANCELED = { ok: false, canceled: true } as const;

/**
 * Reads the record of publishing, and returns a function that finds the entries of a file. Null when it can't be read.
 */
export type ReadSeenMarks = () => Promise<((fingerprint: string) => SeenMark[]) | null>;

interface LibraryServices {
  library: ExportLibrary;
  thumbs: LibraryThumbs;
  madeFiles: Pick<MadeFiles, 'grant'>;
  exportFolder: Pick<ExportFolderStore, 'get'>;
  excludeRoots(): readonly string[];
  probeMediaPath: ProbeFilm;
  readSeenMarks: ReadSeenMarks;
  os: Pick<Os, 'openDialog' | 'showItem'>;
  videosDir(): string;
  smokeOutputDir: string | null;
  log(message: string): void;
}

export function registerExportLibraryChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: LibraryServices,
): void {
  const { library, thumbs, madeFiles, os, videosDir, smokeOutputDir } = services;
  /** The files of the latest search, by token. */
  const scanned = new Map<string, string>();

  const rowOf = async (id: unknown) => (isValidId(id) ? library.byId(id).catch(() => null) : null);

  /** Null for a file that isn't an MP4 video. */
  const playableFilm = async (path: string | undefined) => {
    const film =
      path && isMp4(path) ? await examineFilm(path, services.probeMediaPath).catch(() => null) : null;
    return film?.durationSeconds && film.width ? film : null;
  };

  const pickLibraryFile = async (present: string) => {
    if (smokeOutputDir) {
      const dir = join(smokeOutputDir, 'library-relink');
      const name = (await readdir(dir).catch(() => [])).sort().find(isMp4);
      return name ? join(dir, name) : null;
    }
    return askOpenPath(os, {
      title: '파일 다시 찾기',
      defaultPath: (await fileExists(dirname(present))) ? dirname(present) : videosDir(),
      filters: [{ name: 'MP4 영상', extensions: ['mp4'] }],
    });
  };

  const pickLibraryFolder = async () => {
    if (smokeOutputDir) {
      const dir = join(smokeOutputDir, 'library-import');
      return readdir(dir).then(
        () => dir,
        () => null,
      );
    }
    const defaultPath = (await services.exportFolder.get()) ?? videosDir();
    return askOpenPath(os, { title: '가져올 폴더 고르기', defaultPath, folder: true });
  };

  handle('qx:shorts:library:list', async () => {
    const read = await library.snapshot().catch(() => services.log('list unreadable'));
    if (!read) return NOT_OK;
    // A damaged list contains no films, so cleaning up would delete every thumbnail.
    if (!read.corrupt) void thumbs.sweepLibraryThumbsOnce(read.entries);
    const seenMarks = await services.readSeenMarks().catch(() => null);
    const itemOf = async ({
      fingerprint,
      ...row
    }: ReturnType<typeof libraryView>[number]): Promise<LibraryItem> => {
      const fileState = row.overwritten ? 'overwritten' : await fileStateOf(row.path);
      if (fileState === 'ok') madeFiles.grant(row.path);
      const url = fileState === 'ok' ? createMediaProtocolUrl(row.path) : null;
      // The entry's fields are spread last, because fields after a spread make copying several times slower.
      return { fileState, url, marks: seenMarks && fingerprint ? seenMarks(fingerprint) : [], ...row };
    };
    const items = await eachLimit(libraryView(read.entries), STATE_LANES, itemOf);
    return { ok: true, corrupt: read.corrupt, ledgerBroken: !seenMarks, items };
  });

  handle('qx:shorts:library:thumb', async (_event, payload) => {
    const row = await rowOf(payload?.id);
    const path = row && !row.overwritten && (await thumbs.libraryThumbFor(row.path, row.id));
    return path ? { ok: true, url: createMediaProtocolUrl(path) } : NOT_OK;
  });

  handle('qx:shorts:library:hide', (_event, payload) =>
    isValidId(payload?.id) ? library.hide(payload.id, payload.back !== true).catch(() => NOT_OK) : NOT_OK,
  );

  handle('qx:shorts:library:reveal', async (_event, payload) => {
    const row = await rowOf(payload?.id);
    if (!row || (await fileStateOf(row.path)) !== 'ok') return NOT_OK;
    if (!smokeOutputDir) os.showItem(row.path);
    return { ok: true };
  });

  handle('qx:shorts:library:relink', async (_event, payload) => {
    const row = await rowOf(payload?.id);
    if (!row) return NOT_OK;
    const chosen = await pickLibraryFile(row.path);
    if (!chosen) return CANCELED;
    const film = await playableFilm(chosen);
    const answer = film && (await library.relink(row.id, film).catch(() => null));
    if (!answer?.ok) return failed('invalid');
    madeFiles.grant(answer.entry.path);
    return { ok: true, differs: answer.entry.differs };
  });

  handle('qx:shorts:library:scan', async () => {
    const chosen = await pickLibraryFolder();
    if (!chosen) return CANCELED;
    try {
      const folder = await realpath(chosen);
      const listed = (await library.snapshot()).entries.filter((row) => !row.hidden && !row.overwritten);
      const known = new Set(listed.map(({ path }) => path));
      const found = await scanFolder({ folder, known, excludeRoots: services.excludeRoots() });
      scanned.clear();
      const candidates = found.candidates.map(({ path, ...candidate }) => {
        const token = randomUUID();
        scanned.set(token, path);
        return { token, ...candidate };
      });
      return { ok: true, folderName: basename(folder), candidates, more: found.more };
    } catch {
      return NOT_OK;
    }
  });

  handle('qx:shorts:library:add', async (_event, payload) => {
    const given = listOf(payload?.tokens);
    const tokens = [...new Set(given.filter((token) => typeof token === 'string'))].slice(0, CANDIDATE_MAX);
    // All tokens are read at once, because a new search in the meantime would remove them.
    const paths = tokens.map((token) => scanned.get(token));
    for (const token of tokens) scanned.delete(token);
    let added = 0;
    for (const path of paths) {
      const film = await playableFilm(path);
      const answer = film && (await library.importFile(film).catch(() => null));
      if (!answer?.ok) continue;
      madeFiles.grant(answer.entry.path);
      added += 1;
    }
    return { ok: true, added, skipped: tokens.length - added };
  });
}
