/**
 * Decides where a finished film is saved. The page never names a path: it gets a ticket for one render, and the file
 * name to show. The place is chosen before the render starts, because that may have to wait for exact caption times.
 */

import { randomUUID } from 'node:crypto';
import { realpath } from 'node:fs/promises';
import { basename, dirname, resolve } from 'node:path';
import { fileExists, fileSize } from '#kit/file-facts.ts';
import { quickFingerprint } from '#kit/quick-fingerprint.ts';
import {
  type ClipReference,
  chooseExportPath,
  clipOf,
  type ExportRecord,
  ownerOfPath,
} from '#media/export-name.ts';
import { replaceTarget } from '#media/replace-export.ts';
import { sanitizeFileName } from '#shared/file-name.ts';
import { textOf } from '#shared/record.ts';
import type { QuickSave } from './quick-save.ts';
import type { PickedPlace, PickSavePathPayload } from './requests.ts';
import type { AskSavePath } from './save-dialog.ts';

/** The most tickets at a time. The oldest are dropped, because the page doesn't return tickets of cancelled renders. */
const MAX_TICKETS = 20;

interface SavePlaceServices {
  askSavePath: AskSavePath;
  quickSave: QuickSave;
  /** The system's folder for videos. */
  videosDir(): string;
  /** The folder of an automatic check, in which nothing is remembered; null otherwise. */
  smokeOutputDir: string | null;
  /** Reads the list of finished films. If it can't be read, no file counts as the clip's own, so none is replaced. */
  readExports: () => Promise<readonly ExportRecord[]>;
}

interface FilmPlace {
  path: string;
  /** No file had this path when it was chosen. Another film may be finished there before this one begins. */
  isNew?: boolean;
}

/** The user may have edited the film with another program, or saved something else under its name. */
async function isAsMade({ path, fingerprint }: ExportRecord): Promise<boolean> {
  if (!fingerprint) return (await fileSize(path)) > 0;
  return (await quickFingerprint(path).catch(() => null)) === fingerprint;
}

export type SavePlaces = ReturnType<typeof createSavePlaces>;

export function createSavePlaces(services: SavePlaceServices) {
  const { askSavePath, quickSave, videosDir, smokeOutputDir } = services;
  const tickets = new Map<string, FilmPlace>();

  const readExports = async () => (await services.readExports().catch(() => null)) ?? [];

  const ticketFor = async (path: string) => {
    const ticket = randomUUID();
    tickets.set(ticket, { path, isNew: !(await fileExists(path)) });
    for (const oldest of tickets.keys()) {
      if (tickets.size <= MAX_TICKETS) break;
      tickets.delete(oldest);
    }
    return { canceled: false as const, ticket, name: basename(path) };
  };

  /** Adds a number to the name, unless it is free or belongs to this clip. */
  const exportPathFor = (dir: string, fileName: string, mine: ClipReference | null) => {
    let entries: Promise<readonly ExportRecord[]> | null = null;
    return chooseExportPath({
      dir,
      fileName,
      mine,
      exists: fileExists,
      async ownerOf(path) {
        entries ??= readExports();
        return ownerOfPath(await entries, await realpath(path).catch(() => resolve(path)));
      },
    });
  };

  /**
   * Asks for a path. Null stands for an unknown clip. Without `mine` the film is meant for another program: the dialog
   * suggests the plain title, and the next films are still saved where they were before.
   */
  const askShortSavePath = async (title: unknown, mine?: ClipReference | null): Promise<string | null> => {
    const fileName = `${sanitizeFileName(title)}.mp4`;
    const path = await askSavePath({
      title: '영상 저장',
      dir: videosDir(),
      nameIn: async (dir) =>
        mine === undefined ? fileName : basename(await exportPathFor(dir, fileName, mine)),
      kind: 'MP4 영상',
      extension: 'mp4',
    });
    if (path && mine !== undefined && !smokeOutputDir) void quickSave.remember(dirname(path));
    return path;
  };

  return {
    askShortSavePath,

    /**
     * Chooses a place and returns its ticket: the clip's earlier file, the folder for saving without a dialog, or the
     * user's choice.
     */
    async pickSavePath({
      title,
      replace,
      quick,
      first,
      ...clip
    }: { readonly [Field in keyof PickSavePathPayload]?: unknown }): Promise<PickedPlace> {
      if (typeof replace === 'string') {
        const made = replaceTarget(await readExports(), { path: replace, ...clip });
        return made && (await isAsMade(made))
          ? { ...(await ticketFor(made.path)), replace: true }
          : { canceled: true, replace: false };
      }
      if (quick === true) {
        const name = textOf(title);
        const path = await quickSave.pathFor(name, { first: first === true });
        return path ? { ...(await ticketFor(path)), quick: true } : { canceled: true, quick: false };
      }
      const path = await askShortSavePath(title, clipOf(clip));
      return path ? ticketFor(path) : { canceled: true };
    },

    /** Returns the place of a ticket, which can't be used again. Null for an unknown or outdated one. */
    takeTicket(ticket: string): FilmPlace | null {
      const place = tickets.get(ticket) ?? null;
      tickets.delete(ticket);
      return place;
    },
  };
}
