import { existsSync } from 'node:fs';
import { isAbsolute, join, resolve } from 'node:path';
import { claimPrivateFolder } from '#kit/private-folder.ts';
import type { Shell } from '#platform/types.ts';
import type { Variables } from '#shared/variables.ts';

interface FolderSources {
  shell: Pick<Shell, 'isPackaged' | 'appDir' | 'resourcesDir' | 'getPath'>;
  /** Of the running edition, so that two editions never tidy up each other's work. */
  tempDirName: string;
  env: Variables;
}

/**
 * Where things lie. Only temporary folders are created here, and each call asks anew: the user-data folder is fixed
 * late.
 */
export function createFolders({ shell, tempDirName, env }: FolderSources) {
  const inUserData = (name: string) => () => join(shell.getPath('userData'), name);
  const inAssets = (name: string) => () => {
    const shipped = join(shell.resourcesDir, 'assets', name);
    return shell.isPackaged && existsSync(shipped) ? shipped : join(shell.appDir, 'assets', name);
  };
  /** Checked at every call: the system may clear the folder away, and another account then put its own there. */
  const ownTempDir = (name: string) => {
    // On Linux all accounts share one temporary folder.
    const dir = resolve(
      shell.getPath('temp'),
      process.platform === 'linux' ? `${name}-${process.getuid!()}` : name,
    );
    return claimPrivateFolder(dir) ? dir : resolve(shell.getPath('userData'), 'temp', name);
  };

  return {
    /** A temporary folder that only this account can enter; in the user-data folder when its place is taken. */
    ownTempDir,
    /** The only way to the folder of all temporary work. */
    shortsTempRoot: () => ownTempDir(tempDirName),
    getProjectsRootDir: inUserData('projects'),
    getSourceMediaDir: inUserData('shorts-source-media'),
    getEmojiDir: inUserData('emoji'),
    /** Fonts that the user added. */
    getUserFontsDir: inUserData('fonts'),
    /** Pictures, videos and brand marks that the user added. */
    getAssetsRootDir: inUserData('assets'),
    getUserBgmDir: inUserData('bgm'),
    /** Spoken narrations. */
    getTtsDir: inUserData('tts'),
    /** One folder for each video that is made without footage. */
    scratchRoot: inUserData('scratch'),
    getBgmAssetsDir: inAssets('bgm'),
    getShortsSfxDir: inAssets('sfx'),
    getSampleAssetsDir: inAssets('sample'),
    /** Where the built-in caption fonts should be; `media/font-folders` tells whether they are. */
    getBuiltInFontsDir: inAssets('fonts'),
    getPersonSegmentDir: inAssets('person-segment'),
    getTextModelDir: inAssets('text-model'),
    getBackgroundsDir: inAssets('backgrounds'),
    getStickersDir: inAssets('stickers'),
    /** Only the church edition's build carries them. A checkout runs as either edition, and reads them where they are kept. */
    getChurchAssetsDir: () =>
      shell.isPackaged ? inAssets('church')() : resolve(shell.appDir, '..', 'assets', 'church'),
    /** Apart from the caption fonts: one family name stands for other weights here. */
    getEbookFontsDir: inAssets('ebook-fonts'),
    /** Where a development run puts e-book files without asking; empty when it asks. */
    ebookPdfDevDir: () => {
      const dir = env.QX_DEV_EBOOK_PDF_DIR?.trim() ?? '';
      return isAbsolute(dir) ? dir : '';
    },
  };
}
