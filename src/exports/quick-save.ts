/**
 * Saving without a dialog: on as soon as the user has chosen the same folder twice in a row, or at once in a folder of
 * the application's own when nothing was ever saved.
 */
import { mkdir, readFile, stat } from 'node:fs/promises';
import { basename, isAbsolute } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { fileExists } from '#kit/file-facts.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { chooseExportPath, sanitizeFileName } from '#media/export-name.ts';
import { asRecord } from '#shared/record.ts';

/** So often in a row a folder was chosen before it is used without asking. */
const QUICK_STREAK = 2;

interface LastFolder {
  dir: string | null;
  streak: number;
}

export interface QuickPlace {
  ready: boolean;
  /** The folder's name; its path stays in the core. */
  folder: string;
  /** Nothing was saved yet: `folder` is the one that a first quick save makes. */
  first?: true;
}

export type QuickSave = ReturnType<typeof createQuickSave>;

/** `defaultDir` is empty where there is none. */
export function createQuickSave({ file, defaultDir }: { file: string; defaultDir: () => string }) {
  /** Read once. */
  let last: Promise<LastFolder> | null = null;
  let held = false;
  /** Their files may not be there yet. */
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
    // Behind a folder that was chosen just now.
    const { dir, streak } = await remembering(read);
    const fallback = defaultDir();
    const offer: QuickPlace = isAbsolute(fallback)
      ? { ready: false, folder: basename(fallback), first: true }
      : { ready: false, folder: '' };
    if (!dir) return offer;
    if (streak < QUICK_STREAK) return { ready: false, folder: '' };
    if (await isFolder(dir)) return { ready: true, folder: basename(dir), dir };
    // Rather than saving anywhere unexpected the user is asked again.
    return dir === fallback ? offer : { ready: false, folder: '' };
  };

  const makeDefaultDir = async (): Promise<string | null> => {
    const dir = defaultDir();
    await mkdir(dir, { recursive: true }).catch(() => {});
    if (!(await isFolder(dir))) return null;
    await remember(dir, { adopt: true });
    return dir;
  };

  /** `first`: the default folder may be made. */
  const folder = async ({ first = false } = {}): Promise<string | null> => {
    const offered = await place();
    return offered.dir ?? (first && offered.first ? makeDefaultDir() : null);
  };

  return {
    /** A folder was chosen. With `adopt` it is used from now on, whatever was chosen before. */
    remember,
    place,
    /** The folder that films go to without a question; null when the user has to be asked. */
    folder: () => choosing(() => folder({ first: true })),

    /** The next chosen folder is an exception and changes nothing. */
    holdNext() {
      held = true;
    },

    /** Where a title is saved; null when the user has to be asked. */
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

    /** Resolves when the last choice is on the disk. */
    idle: () => remembering(() => {}),
  };
}

function parseLastFolder(text: string): LastFolder {
  let record: Record<string, unknown> | null = null;
  try {
    record = asRecord(JSON.parse(text));
  } catch {
    // Nothing readable is the same as nothing chosen.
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
