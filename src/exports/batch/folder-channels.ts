import { basename, dirname } from 'node:path';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import type { Os } from '#platform/types.ts';
import { failed } from '#shared/answer.ts';
import type { ExportLibrary } from '../library/export-library-store.ts';
import type { MadeFiles } from '../made-files.ts';
import { askOpenPath } from '../open-dialog.ts';
import type { QuickSave } from '../quick-save.ts';
import type { BatchStop } from './batch-render.ts';
import type { ExportFolderStore } from './export-folder-store.ts';
import { type MovedFile, moveMadeFiles, moveSidecarThumbnail } from './move-files.ts';
import type { MovedOutput } from './requests.ts';

const CANCELED = { ok: false, canceled: true } as const;
const BUSY = { ok: false, busy: true } as const;

interface FolderServices {
  exportFolder: ExportFolderStore;
  batchStop: Pick<BatchStop, 'running'>;
  madeFiles: Pick<MadeFiles, 'resolveMovable' | 'moved'>;
  library: Pick<ExportLibrary, 'moved'>;
  quickSave: Pick<QuickSave, 'remember'>;
  os: Pick<Os, 'openDialog'>;
  videosDir(): string;
  smokeOutputDir: string | null;
}

export function registerFolderChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  { exportFolder, batchStop, madeFiles, library, quickSave, os, videosDir, smokeOutputDir }: FolderServices,
): void {
  const mover = { isOurs: madeFiles.resolveMovable };
  const askFolder = (title: string, defaultPath: string) =>
    askOpenPath(os, { title, defaultPath, folder: true });

  const follow = async ({ fromReal, to }: MovedFile) => {
    const toReal = await madeFiles.moved(fromReal, to);
    await library.moved(fromReal, toReal ?? to).catch(() => {});
  };

  handle('qx:shorts:export-folder:ensure', async () => {
    const place = await exportFolder.resolveBatchFolder('remembered');
    if (!place) return CANCELED;
    return place.kept ? { ok: true, folder: place.folder, name: basename(place.folder) } : failed('invalid');
  });

  handle('qx:shorts:export-folder:change', async (_event, payload) => {
    if (smokeOutputDir) return CANCELED;
    if (batchStop.running()) return BUSY;
    const folder = await askFolder('폴더 바꾸기', (await exportFolder.get()) ?? videosDir());
    if (!folder) return CANCELED;
    if (batchStop.running()) return BUSY;
    if (!(await exportFolder.set(folder)).ok) return failed('invalid');
    await quickSave.remember(folder, { adopt: true });
    const result = await moveMadeFiles(payload?.move, folder, mover, follow);
    const moved = result.moved.map(({ from, to }) => ({ from, to, url: createMediaProtocolUrl(to) }));
    return { ok: true, folder, name: basename(folder), moved, failed: result.failed };
  });

  handle('qx:shorts:move-output', async (_event, payload) => {
    const filePath = payload?.filePath;
    if (smokeOutputDir) return CANCELED;
    if (typeof filePath !== 'string' || !filePath) return failed('unknown');
    const folder = await askFolder('옮길 폴더 고르기', dirname(filePath));
    if (!folder) return CANCELED;
    const result = await moveMadeFiles([filePath], folder, mover);
    const [film] = result.moved;
    if (!film) return failed(result.failed[0]?.reason ?? 'failed');

    const { fromReal, to } = film;
    const answer: MovedOutput = {
      filePath: to,
      url: createMediaProtocolUrl(to),
      folder: basename(dirname(to)),
    };
    if (to === fromReal) answer.same = true;
    else {
      await follow(film);
      const still = await moveSidecarThumbnail(fromReal, to, mover);
      if (still.status !== 'none') answer.thumbnail = still.status;
      if (still.status === 'moved') {
        await madeFiles.moved(still.fromReal, still.to);
        answer.thumbnailPath = still.to;
      }
    }
    await quickSave.remember(dirname(to), { adopt: true });
    // If batches have their own remembered folder, it changes, too.
    if (await exportFolder.get()) await exportFolder.set(dirname(to));
    return { ok: true, ...answer };
  });
}
