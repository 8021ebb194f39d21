/**
 * Where a finished film goes. The page never names a path: it gets a ticket that serves for one render, and the bare
 * name to show. The place is settled before the render, which may have to wait for the captions' exact times.
 */
import { randomUUID } from 'node:crypto';
import { realpath } from 'node:fs/promises';
import { basename, dirname, resolve } from 'node:path';
import { fileExists, fileSize } from '#kit/file-facts.ts';
import {
  type ClipReference,
  chooseExportPath,
  clipOf,
  type ExportRecord,
  ownerOfPath,
  sanitizeFileName,
} from '#media/export-name.ts';
import { replaceTarget } from '#media/replace-export.ts';
import type { Win } from '#platform/types.ts';
import type { QuickSave } from './quick-save.ts';
import type { PickedPlace, PickSavePathPayload } from './requests.ts';
import type { AskSavePath } from './save-dialog.ts';

/** The page drops tickets of renders that were given up, so the oldest go by themselves. */
const MAX_TICKETS = 20;

interface SavePlaceServices {
  askSavePath: AskSavePath;
  quickSave: QuickSave;
  /** The system's folder of videos. */
  videosDir(): string;
  /** In a check's run nothing is remembered. */
  smokeOutputDir: string | null;
  /** The finished exports. While they can't be read no name is owned, and none is replaced. */
  readExports: () => Promise<readonly ExportRecord[]>;
}

export type SavePlaces = ReturnType<typeof createSavePlaces>;

export function createSavePlaces(services: SavePlaceServices) {
  const { askSavePath, quickSave, videosDir, smokeOutputDir } = services;
  const tickets = new Map<string, string>();

  const readExports = async () => (await services.readExports().catch(() => null)) ?? [];

  const ticketFor = (path: string) => {
    const ticket = randomUUID();
    tickets.set(ticket, path);
    for (const oldest of tickets.keys()) {
      if (tickets.size <= MAX_TICKETS) break;
      tickets.delete(oldest);
    }
    return { canceled: false as const, ticket, name: basename(path) };
  };

  /** Numbers the name unless it is free or this clip's own. */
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

  /** Without `mine` the dialog offers the title as it is; null is a clip that nobody knows. */
  const askShortSavePath = async (
    window: Win | undefined,
    title: unknown,
    mine?: ClipReference | null,
  ): Promise<string | null> => {
    const fileName = `${sanitizeFileName(title)}.mp4`;
    const path = await askSavePath(window, {
      title: '영상 저장',
      dir: videosDir(),
      nameIn: async (dir) =>
        mine === undefined ? fileName : basename(await exportPathFor(dir, fileName, mine)),
      kind: 'MP4 영상',
      extension: 'mp4',
    });
    if (path && !smokeOutputDir) void quickSave.remember(dirname(path));
    return path;
  };

  return {
    askShortSavePath,

    /** Gives a ticket for the clip's earlier file, for the folder of quick saves, or for what the user chooses. */
    async pickSavePath(
      window: Win | undefined,
      { title, replace, quick, first, ...clip }: { readonly [Field in keyof PickSavePathPayload]?: unknown },
    ): Promise<PickedPlace> {
      if (typeof replace === 'string') {
        const target = replaceTarget(await readExports(), { path: replace, ...clip });
        const isThere = target !== null && (await fileSize(target)) > 0;
        return isThere ? { ...ticketFor(target), replace: true } : { canceled: true, replace: false };
      }
      if (quick === true) {
        const name = typeof title === 'string' ? title : '';
        const path = await quickSave.pathFor(name, { first: first === true });
        return path ? { ...ticketFor(path), quick: true } : { canceled: true, quick: false };
      }
      const path = await askShortSavePath(window, title, clipOf(clip));
      return path ? ticketFor(path) : { canceled: true };
    },

    /** The path behind a ticket, which is then used up; null for one that was never given or is too old. */
    takeTicket(ticket: string): string | null {
      const path = tickets.get(ticket) ?? null;
      tickets.delete(ticket);
      return path;
    },
  };
}
