import { existsSync } from 'node:fs';
import { isAbsolute, join, resolve } from 'node:path';
import { claimPrivateFolder } from '#kit/private-folder.ts';
import type { Shell } from '#platform/types.ts';
import type { Variables } from '#shared/variables.ts';

interface FolderSources {
  shell: Pick<Shell, 'isPackaged' | 'appDir' | 'resourcesDir' | 'getPath'>;
  /** Name of the running edition's temporary folder, so that editions never remove each other's files. */
  tempDirName: string;
  env: Variables;
}

/**
 * Returns the paths of the application's folders. Only temporary folders are created here. Every call computes its path
 * again, because the user-data folder is set late.
 */
export function createFolders({ shell, tempDirName, env }: FolderSources) {
  const inUserData = (name: string) => () => join(shell.getPath('userData'), name);
  const inAssets = (name: string) => () => {
    const shipped = join(shell.resourcesDir, 'assets', name);
    return shell.isPackaged && existsSync(shipped) ? shipped : join(shell.appDir, 'assets', name);
  };
  /**
   * Checked at every call, because the system may delete the folder and another account may then create one with the
   * same name.
   */
  const ownTempDir = (name: string) => {
    // On Linux, all accounts share one temporary folder, so the name contains the user's id.
    const dir = resolve(
      shell.getPath('temp'),
      process.platform === 'linux' ? `${name}-${process.getuid!()}` : name,
    );
    return claimPrivateFolder(dir) ? dir : resolve(shell.getPath('userData'), 'temp', name);
  };

  return {
    /**
     * Returns a temporary folder that only this account can open. If another account has taken the name, the folder is
     * in the user-data folder.
     */
    ownTempDir,
    /** The folder of all temporary work. Its path must always come from this function. */
    shortsTempRoot: () => ownTempDir(tempDirName),
    getProjectsRootDir: inUserData('projects'),
    getSourceMediaDir: inUserData('shorts-source-media'),
    getEmojiDir: inUserData('emoji'),
    /** Fonts added by the user. */
    getUserFontsDir: inUserData('fonts'),
    /** Pictures, videos and brand marks added by the user. */
    getAssetsRootDir: inUserData('assets'),
    getUserBgmDir: inUserData('bgm'),
    /** Spoken narrations. */
    getTtsDir: inUserData('tts'),
    /** Contains one folder for each video made without footage. */
    scratchRoot: inUserData('scratch'),
    getBgmAssetsDir: inAssets('bgm'),
    getShortsSfxDir: inAssets('sfx'),
    getSampleAssetsDir: inAssets('sample'),
    /** Expected folder of the built-in caption fonts. `media/font-folders` tells whether they exist. */
    getBuiltInFontsDir: inAssets('fonts'),
    getPersonSegmentDir: inAssets('person-segment'),
    getTextModelDir: inAssets('text-model'),
    getBackgroundsDir: inAssets('backgrounds'),
    getStickersDir: inAssets('stickers'),
    /**
     * Only the church edition's build contains these files. A checkout can run as either edition and reads them from
     * the source folder.
     */
    getChurchAssetsDir: () =>
      shell.isPackaged ? inAssets('church')() : resolve(shell.appDir, '..', 'assets', 'church'),
    /** Separate from the caption fonts, because the same family name stands for other weights here. */
    getEbookFontsDir: inAssets('ebook-fonts'),
    /** Folder into which a development run saves e-book files without asking. Empty when it asks. */
    ebookPdfDevDir: () => {
      const dir = env.QX_DEV_EBOOK_PDF_DIR?.trim() ?? '';
      return isAbsolute(dir) ? dir : '';
    },
  };
}
