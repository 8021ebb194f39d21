// Finds the pictures that ship with the church edition, and tells which paths from the page belong to them.

import { realpathSync, statSync } from 'node:fs';
import { basename, dirname, isAbsolute, join, resolve } from 'node:path';
import { DRAMA_FOLDER } from '../../drama/drama-types.ts';
import { DECOR_FILES } from '../../photo-stage/decor/decor-files.ts';
import type { ChurchDeps } from '../church-deps.ts';
import type { ChurchPictures } from '../requests.ts';
import { MARK_FOLDER } from '../server/mark-cache.ts';
import { MARK_FILE_RE } from '../server/records.ts';
import { SAMPLE_FOLDER } from '../template-sample.ts';
import { copyOut } from './copy-out.ts';
import {
  listChurchBackdrops,
  listDenominationMarks,
  listThumbStickers,
  STICKER_ID_RE,
} from './picture-lists.ts';

const PNG = { files: /\.(png|json)$/i, isPicture: (name: string) => /\.png$/i.test(name) };
const WEBP = {
  files: /\.(webp|json)$/i,
  isPicture: (name: string) => name.endsWith('.webp') && STICKER_ID_RE.test(basename(name, '.webp')),
};

const KINDS = {
  backdrops: { folder: 'canvas-backgrounds', ...PNG },
  marks: { folder: 'denomination-marks', ...PNG },
  stickers: { folder: 'thumb-stickers', ...WEBP },
  art: { folder: 'thumb-art', ...WEBP },
};

type Kind = keyof typeof KINDS;
const ALL_KINDS = Object.keys(KINDS) as Kind[];

/** Returns the file's real name if it lies directly in the folder and isn't a link to another place. */
function nameIn(dir: string, path: string): string | null {
  if (!isAbsolute(path) || path.split(/[/\\]/).includes('..') || dirname(resolve(path)) !== resolve(dir))
    return null;
  try {
    const real = realpathSync(path);
    return statSync(real).isFile() && dirname(real) === realpathSync(dir) ? basename(real) : null;
  } catch {
    return null;
  }
}

export type ChurchAssets = ReturnType<typeof createChurchAssets>;

/**
 * In an installed application, copying the pictures starts immediately. Lists wait for it, but checks of paths don't.
 */
export function createChurchAssets({
  userDataDir,
  isPackaged,
  shippedAssetsDir,
  mediaUrl,
}: Pick<ChurchDeps, 'userDataDir' | 'isPackaged' | 'shippedAssetsDir' | 'mediaUrl'>) {
  const root = isPackaged ? join(userDataDir, 'church-assets') : shippedAssetsDir;
  const dirOf = (kind: Kind) => join(root, KINDS[kind].folder);
  const markDir = join(userDataDir, MARK_FOLDER);
  const copying = new Map(
    (isPackaged ? ALL_KINDS : []).map((kind) => [
      kind,
      copyOut(join(shippedAssetsDir, KINDS[kind].folder), dirOf(kind), KINDS[kind].files),
    ]),
  );

  async function listed<Row extends { path: string }>(kind: Kind, list: (dir: string) => Promise<Row[]>) {
    await copying.get(kind);
    return (await list(dirOf(kind))).map((row) => ({ ...row, url: mediaUrl(row.path) }));
  }
  const extraBackgrounds = () => listed('backdrops', listChurchBackdrops);

  const isAllowedPath = (path: string) =>
    ALL_KINDS.some((kind) => KINDS[kind].isPicture(basename(path)) && nameIn(dirOf(kind), path) !== null);

  return {
    extraBackgrounds,
    assetsAnswer: async (): Promise<ChurchPictures> => ({
      backdrops: await extraBackgrounds(),
      marks: await listed('marks', listDenominationMarks),
      stickers: await listed('stickers', listThumbStickers),
      art: await listed('art', listThumbStickers),
    }),

    isAllowedPath,
    /** A church's own mark can't be used as a background. */
    isAllowedMarkPath: (path: string) =>
      isAllowedPath(path) ||
      (MARK_FILE_RE.test(basename(path)) && MARK_FILE_RE.test(nameIn(markDir, path) ?? '')),
    decorPath: (file: string) =>
      DECOR_FILES.includes(file) ? join(shippedAssetsDir, 'photo-decor', file) : null,
    mediaRoots: () => [
      ...ALL_KINDS.map(dirOf),
      markDir,
      join(userDataDir, 'church-library', 'previews'),
      join(userDataDir, SAMPLE_FOLDER),
      join(userDataDir, DRAMA_FOLDER),
    ],
  };
}
