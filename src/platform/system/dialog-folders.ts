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
/** So many folders of a user's folder are looked into. */
const MAX_LOOKS = 40;

const isFolder = (path: string) =>
  stat(path).then(
    (entry) => entry.isDirectory(),
    () => false,
  );

/** Whether such a file lies in the folder, or in one of its folders. */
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

/** The folder itself, or what is left of its path. */
async function nearestFolder(path: string): Promise<string> {
  if (path === dirname(path) || (await isFolder(path))) return path;
  return nearestFolder(dirname(path));
}

/** Finds where a dialog opens: at the place that is asked for, else where files of its kind lie. */
export function createDialogFolders(filePath: string, getPath: (name: PathName) => string) {
  /** The folder that was used last, by the kind of the files. */
  const used = createJsonStore<Record<string, unknown>>({
    filePath,
    parse: (root) => root,
    empty: () => ({}),
  });

  /** Null for a dialog that asks for no files of a kind. */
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
    for (const folder of new Set([own, ...OTHER_FOLDERS.map(getPath)])) {
      if (await holdsFiles(folder, kind.extensions)) return folder;
    }
    return nearestFolder(own);
  }

  return {
    /** The same request with a place that exists. */
    async placed(request: DialogRequest): Promise<DialogRequest> {
      const { defaultPath, save } = request;
      if (!defaultPath) return { ...request, defaultPath: await folderFor(request) };
      if (!save) return { ...request, defaultPath: await nearestFolder(defaultPath) };
      return {
        ...request,
        defaultPath: join(await nearestFolder(dirname(defaultPath)), basename(defaultPath)),
      };
    },
    /** Where files were saved says nothing of where others lie. */
    async remember(request: DialogRequest, chosen: string): Promise<void> {
      const kind = !request.save && kindOf(request);
      if (!kind) return;
      await used
        .change((state) => ({ answer: null, state: { ...state, [kind.name]: dirname(chosen) } }))
        .catch(() => {});
    },
  };
}
