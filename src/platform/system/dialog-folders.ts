import type { Dirent } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { createJsonStore } from '#kit/json-store.ts';
import type { PathName } from '../types.ts';
import type { DialogRequest } from './dialog-programs.ts';

type UserFolder = Extract<PathName, 'videos' | 'pictures' | 'music' | 'documents' | 'downloads'>;

const ENDINGS: Partial<Record<UserFolder, readonly string[]>> = {
  videos: ['mp4', 'mov', 'm4v', 'webm', 'mkv', 'avi'],
  pictures: ['jpg', 'jpeg', 'png', 'webp', 'gif', 'heic', 'heif'],
  music: ['mp3', 'wav', 'm4a', 'aac', 'ogg', 'flac'],
};
const OTHER_FOLDERS: readonly UserFolder[] = ['downloads', 'documents', 'pictures', 'videos'];
/** The most subfolders in which files are searched for. */
const MAX_LOOKS = 40;

const isFolder = (path: string) =>
  stat(path).then(
    (entry) => entry.isDirectory(),
    () => false,
  );

/** Whether the folder or one of its subfolders contains files of this type. */
async function holdsFiles(folder: string, extensions: readonly string[]): Promise<boolean> {
  const read = (path: string) => readdir(path, { withFileTypes: true }).catch((): Dirent[] => []);
  const isSuch = (entry: Dirent) =>
    !entry.isDirectory() && extensions.some((each) => entry.name.toLowerCase().endsWith(`.${each}`));
  const entries = await read(folder);
  if (entries.some(isSuch)) return true;
  const inner = entries.filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'));
  for (const { name } of inner.slice(0, MAX_LOOKS)) {
    if ((await read(join(folder, name))).some(isSuch)) return true;
  }
  return false;
}

/** The folder at this path, or the closest parent folder that exists. */
async function nearestFolder(path: string): Promise<string> {
  if (path === dirname(path) || (await isFolder(path))) return path;
  return nearestFolder(dirname(path));
}

/**
 * Chooses the folder in which a dialog opens: the requested one, or else one that contains files of the wanted type.
 */
export function createDialogFolders(filePath: string, getPath: (name: PathName) => string) {
  /** The last used folder for each type of files. */
  const used = createJsonStore<Record<string, unknown>>({
    filePath,
    parse: (root) => root,
    empty: () => ({}),
  });

  /** The type of files that the dialog asks for; null when it accepts any. */
  function kindOf({ filters }: DialogRequest) {
    const extensions = filters?.[0]?.extensions ?? [];
    const [first] = extensions;
    if (!first || first === '*') return null;
    const folder = (Object.keys(ENDINGS) as UserFolder[]).find((each) => ENDINGS[each]!.includes(first));
    return { name: folder ?? first, folder: folder ?? ('documents' as const), extensions };
  }

  async function folderFor(request: DialogRequest): Promise<string> {
    const kind = kindOf(request);
    if (!kind) return getPath('home');
    const { state } = await used.read().catch(() => ({ state: {} as Record<string, unknown> }));
    const last = state[kind.name];
    if (typeof last === 'string' && (await isFolder(last))) return last;
    const own = getPath(kind.folder);
    // macOS would ask the user whether the application may read these folders, before anything was chosen.
    if (process.platform === 'darwin') return nearestFolder(own);
    for (const folder of new Set([own, ...OTHER_FOLDERS.map(getPath)])) {
      if (await holdsFiles(folder, kind.extensions)) return folder;
    }
    return nearestFolder(own);
  }

  return {
    /** The request with a folder that exists. */
    async placed(request: DialogRequest): Promise<DialogRequest> {
      const { defaultPath, save } = request;
      if (!defaultPath) return { ...request, defaultPath: await folderFor(request) };
      if (!save) return { ...request, defaultPath: await nearestFolder(defaultPath) };
      return {
        ...request,
        defaultPath: join(await nearestFolder(dirname(defaultPath)), basename(defaultPath)),
      };
    },
    /** Remembers the folder only for opening files. Where a file was saved says nothing about where others are. */
    async remember(request: DialogRequest, chosen: string): Promise<void> {
      const kind = !request.save && kindOf(request);
      if (!kind) return;
      await used
        .change((state) => ({ answer: null, state: { ...state, [kind.name]: dirname(chosen) } }))
        .catch(() => {});
    },
  };
}
