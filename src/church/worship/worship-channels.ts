import { createRunCount } from '#kit/run-count.ts';
import { failed } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import type { ChurchStep } from '../hub/church-ipc.ts';
import { prepareFor } from '../sermon/intake/intake-channels.ts';
import { CHURCH_BROADCAST_EXTENSIONS } from '../sermon/intake/intake-kinds.ts';
import { createWorshipSyncHandler } from './lyrics/worship-sync.ts';
import { openWorshipFiles } from './worship-files.ts';

const PICK_TITLE = '찬양 영상 고르기';
const PICK_FILTER_NAME = '영상 파일';

export const registerWorshipFiles: ChurchStep = ({ deps, intake }) => {
  // Each camera must be a video, so sound recordings can't be selected.
  const extensions = [...deps.videoExtensions, ...CHURCH_BROADCAST_EXTENSIONS];
  deps.registerHandle('church:worship-files', async (asker, payload) => {
    const persist = async (path: string) =>
      (await prepareFor(intake, path, asker)) ?? (await deps.persistVideo(path));
    const open = (paths: unknown, dropped: boolean) =>
      openWorshipFiles(paths, { ...deps, extensions, dropped, persist });
    const { paths } = asRecord(payload) ?? {};
    if (paths !== undefined) return open(paths, true);
    const picked = await deps
      .pickVideos({
        title: PICK_TITLE,
        several: true,
        filters: [{ name: PICK_FILTER_NAME, extensions }],
      })
      .catch(() => null);
    if (!picked) return failed('none');
    return picked.canceled || picked.filePaths.length === 0
      ? { canceled: true }
      : open(picked.filePaths, false);
  });
};

export const registerWorshipSync: ChurchStep = ({ deps, client }) => {
  const sync = createWorshipSyncHandler({ ...deps, lyricSync: client.lyricSync });
  const syncing = createRunCount();
  // The ledger knows what would be lost while the server works.
  deps.busyTests.set(syncing.isRunning, null);
  deps.registerHandle('church:worship-lyric-sync', (_asker, payload) => syncing.during(() => sync(payload)));
};
