/**
 * Saves films without a dialog. It starts when the user has chosen the same folder twice in a row. If nothing was ever
 * saved, it can also begin immediately with a default folder.
 */
import { mkdir, readFile, stat } from 'node:fs/promises';
import { basename, isAbsolute } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { fileExists } from '#kit/file-facts.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { chooseExportPath } from '#media/export-name.ts';
import { sanitizeFileName } from '#shared/file-name.ts';
import { asRecord } from '#shared/record.ts';

/** How many times in a row a folder must be chosen before it is used without asking. */
const QUICK_STREAK = 2;

interface LastFolder {
  dir: string | null;
  streak: number;
}

export interface QuickPlace {
  ready: boolean;
  /** The folder's name. The page never gets its path. */
  folder: string;
  /** Nothing was saved yet. `folder` is the default folder, which will be created. */
  first?: true;
}

export type QuickSave = ReturnType<typeof createQuickSave>;

/** `defaultDir` returns an empty text when there is no default folder. */
export function createQuickSave({ file, defaultDir }: { file: string; defaultDir: () => string }) {
  /** The last chosen folder. The file is read only once. */
  let last: Promise<LastFolder> | null = null;
  let held = false;
  /** Paths that were already assigned. Their files may not exist yet. */
  const handedOut = new Set<string>();
  const choosing = createSerialQueue();
  const remembering = createSerialQueue();

  const read = () => {
    last ??= readFile(file, 'utf8').then(parseLastFolder, () => parseLastFolder(''));
    return last;
  };

  const remember = (dir: string, { adopt = false } = {}): Promise<void> => {
    const skipped = held && !adopt;
    held = false;
    return remembering(async () => {
      if (skipped || !isAbsolute(dir)) return;
      const before = await read();
      const streak = before.dir === dir ? before.streak + 1 : 1;
      const next = { dir, streak: adopt ? Math.max(QUICK_STREAK, streak) : streak };
      last = Promise.resolve(next);
      await replaceFile(file, JSON.stringify(next)).catch(() => {});
    });
  };

  const place = async (): Promise<QuickPlace & { dir?: string }> => {
    // Waits until a folder that was just chosen has been recorded.
    const { dir, streak } = await remembering(read);
    const fallback = defaultDir();
    const offer: QuickPlace = isAbsolute(fallback)
      ? { ready: false, folder: basename(fallback), first: true }
      : { ready: false, folder: '' };
    if (!dir) return offer;
    if (streak < QUICK_STREAK) return { ready: false, folder: '' };
    if (await isFolder(dir)) return { ready: true, folder: basename(dir), dir };
    // The remembered folder is missing. The user is asked again, so that files aren't saved in an unexpected place.
    return dir === fallback ? offer : { ready: false, folder: '' };
  };

  const makeDefaultDir = async (): Promise<string | null> => {
    const dir = defaultDir();
    await mkdir(dir, { recursive: true }).catch(() => {});
    if (!(await isFolder(dir))) return null;
    await remember(dir, { adopt: true });
    return dir;
  };

  /** `first` allows creating the default folder. */
  const folder = async ({ first = false } = {}): Promise<string | null> => {
    const offered = await place();
    return offered.dir ?? (first && offered.first ? makeDefaultDir() : null);
  };

  return {
    /** Records that the user chose a folder. With `adopt` it is used from now on, even if others were chosen before. */
    remember,
    place,
    /** The folder for saving without a dialog; null when the user has to be asked. */
    folder: () => choosing(() => folder({ first: true })),

    /** Ignores the next chosen folder, because the user wants it only once. */
    holdNext() {
      held = true;
    },

    /** The path for a new film with this title; null when the user has to be asked. */
    pathFor: (title: string, options?: { first?: boolean }): Promise<string | null> =>
      choosing(async () => {
        const dir = await folder(options);
        if (!dir) return null;
        const path = await chooseExportPath({
          dir,
          fileName: `${sanitizeFileName(title)}.mp4`,
          exists: async (candidate) => handedOut.has(candidate) || fileExists(candidate),
          ownerOf: async () => null,
        });
        handedOut.add(path);
        return path;
      }),

    /** Resolves when the last choice has been written to the disk. */
    idle: () => remembering(() => {}),
  };
}

function parseLastFolder(text: string): LastFolder {
  let record: Record<string, unknown> | null = null;
  try {
    record = asRecord(JSON.parse(text));
  } catch {
    // Invalid content counts as if no folder had been chosen.
  }
  const { dir, streak } = record ?? {};
  return {
    dir: typeof dir === 'string' && isAbsolute(dir) ? dir : null,
    streak: Number.isInteger(streak) && (streak as number) > 0 ? (streak as number) : 0,
  };
}

const isFolder = (path: string) =>
  stat(path).then(
    (info) => info.isDirectory(),
    () => false,
  );
