/** The folder for batches: the one for saving without a dialog, or one that the user is asked for once. */
import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import type { Os } from '#platform/types.ts';
import { askOpenPath } from '../open-dialog.ts';
import type { QuickSave } from '../quick-save.ts';
import { isUsableFolder } from '../save-failure.ts';

interface ExportFolderOptions {
  filePath: string;
  os: Pick<Os, 'openDialog'>;
  videosDir(): string;
  smokeOutputDir: string | null;
  quickSave: Pick<QuickSave, 'folder'>;
}

export type ExportFolderStore = ReturnType<typeof createExportFolderStore>;

export function createExportFolderStore(options: ExportFolderOptions) {
  const { filePath, os, videosDir, smokeOutputDir, quickSave } = options;
  /** The remembered folder. Null while it can't be used, for example because its disk isn't connected. */
  const get = async (): Promise<string | null> => {
    try {
      const { folder } = JSON.parse(await readFile(filePath, 'utf8'));
      return (await isUsableFolder(folder)) ? folder : null;
    } catch {
      return null;
    }
  };

  const set = async (folder: string): Promise<{ ok: boolean }> => {
    if (!(await isUsableFolder(folder))) return { ok: false };
    try {
      await mkdir(dirname(filePath), { recursive: true });
      await replaceFile(filePath, `${JSON.stringify({ version: 1, folder }, null, 2)}\n`);
      return { ok: true };
    } catch {
      return { ok: false };
    }
  };

  return {
    get,
    set,

    /** Null when the user closed the dialog. `kept` tells that the chosen folder is remembered from now on. */
    async resolveBatchFolder(
      mode: 'remembered' | 'ask',
      title = '영상 저장',
    ): Promise<{ folder: string; kept: boolean } | null> {
      if (smokeOutputDir) {
        await mkdir(smokeOutputDir, { recursive: true });
        return { folder: smokeOutputDir, kept: true };
      }
      const remembers = mode === 'remembered';
      const known = remembers && ((await get()) ?? (await quickSave.folder()));
      if (known) return { folder: known, kept: true };
      const folder = await askOpenPath(os, {
        title,
        defaultPath: videosDir(),
        folder: true,
        ...(remembers && { message: '다음부터는 이 폴더에 바로 만들어요' }),
      });
      return folder ? { folder, kept: remembers && (await set(folder)).ok } : null;
    },
  };
}
