import { mkdir } from 'node:fs/promises';
import type { AskerEvent } from '#bridge/contract.ts';
import { pushToAsker } from '#bridge/push.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import type { LibraryWrites } from '#media/library-writes.ts';
import type { FileFilter, Os } from '#platform/types.ts';
import { failed } from '#shared/answer.ts';
import { MAX_SOURCE_NAMES, VIDEO_EXTENSIONS } from '#shared/limits.ts';
import type { DownloadProgress } from '../requests.ts';
import type { SourceActivity } from './source-activity.ts';
import { type SourceStore, trashSources } from './source-store.ts';
import type { SourceTake } from './source-take.ts';
import { checkVideo, inPlainWords, type VideoProbe } from './video-check.ts';
import type { QxVideoFile, StoredVideo, VideoFiles } from './video-file.ts';

/** The edition's own import, for files that have to be converted first. */
export interface VideoIntake {
  pickFilters(extensions: readonly string[]): FileFilter[];
  /** Converts a file; null when it needs no conversion. */
  prepare(path: string, asker: AskerEvent): Promise<StoredVideo | null>;
}

export interface SourceServices {
  sourceMediaDir: string;
  sources: SourceStore;
  activity: SourceActivity;
  writes: Pick<LibraryWrites, 'watchWrites'>;
  persistShortsSourceVideo: SourceTake['persistShortsSourceVideo'];
  createVideoFilePayload: VideoFiles['createVideoFilePayload'];
  probe: VideoProbe;
  os: Pick<Os, 'openDialog' | 'openPath' | 'trash'>;
  /** Makes running imports and downloads stoppable by the user. */
  downloadStops: {
    beginDownloadStop(): { signal: AbortSignal; end(): void };
    stopDownloads(): number;
  };
  /** Null in an edition that imports all videos unchanged. */
  intake(): VideoIntake | null;
  platform?: NodeJS.Platform;
}

export function registerSourceChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: SourceServices,
): void {
  const { sourceMediaDir, sources, activity, writes, os, intake, platform = process.platform } = services;
  const { beginDownloadStop, stopDownloads } = services.downloadStops;

  async function takeVideo(path: string, asker: AskerEvent): Promise<QxVideoFile> {
    const { signal, end } = beginDownloadStop();
    try {
      let video = (await intake()?.prepare(path, asker)) ?? null;
      if (!video) {
        await checkVideo(path, services.probe);
        const onRead = wholePercents((progress) =>
          pushToAsker(asker, 'qx:shorts:youtube:progress', progress),
        );
        video = await services.persistShortsSourceVideo(path, { signal, onRead });
      }
      const { persistMs = 0 } = video;
      return await services.createVideoFilePayload(video.filePath, {
        name: video.originalName,
        sourceType: 'local-file',
        preparationTimings: {
          cacheHit: video.reused,
          metadataMs: 0,
          downloadMs: 0,
          persistMs,
          totalMs: persistMs,
        },
      });
    } catch (error) {
      throw inPlainWords(error);
    } finally {
      end();
    }
  }

  handle('qx:shorts:download:stop', () => ({ ok: true, stopped: stopDownloads() }));

  handle('qx:shorts:select-video', async (event) => {
    const { canceled, filePaths } = await os.openDialog({
      title: '영상 고르기',
      filters: intake()?.pickFilters(VIDEO_EXTENSIONS) ?? [
        { name: '영상 파일', extensions: [...VIDEO_EXTENSIONS] },
        { name: '모든 파일', extensions: ['*'] },
      ],
    });
    const [path] = filePaths;
    return canceled || !path ? { canceled: true } : { canceled: false, file: await takeVideo(path, event) };
  });

  handle('qx:shorts:inspect-video', async (event, payload) => {
    const path = payload?.videoPath;
    if (typeof path !== 'string' || !path) throw new Error('Video path is required');
    return takeVideo(path, event);
  });

  handle('qx:shorts:sources:summary', () => {
    try {
      return sources.summary();
    } catch {
      return failed('failed');
    }
  });

  handle('qx:shorts:sources:location', () => ({
    ok: true,
    path: sourceMediaDir,
    folderLabel: platform === 'darwin' ? 'Finder에서 보기' : '폴더 열기',
  }));

  handle('qx:shorts:sources:open-folder', async () => {
    try {
      await mkdir(sourceMediaDir, { recursive: true });
      return { ok: (await os.openPath(sourceMediaDir)) === '' };
    } catch {
      return { ok: false };
    }
  });

  handle('qx:shorts:sources:list', async (_event, payload) => {
    const files = Array.isArray(payload?.files) ? payload.files : null;
    if (files && files.length > MAX_SOURCE_NAMES) return failed('invalid');
    return sources.list(files && textsOf(files), textsOf(payload?.held)).catch(() => failed('failed'));
  });

  handle('qx:shorts:sources:clean', async (_event, payload) => {
    const files = textsOf(payload?.files);
    const isTooLong = Array.isArray(payload?.files) && payload.files.length > MAX_SOURCE_NAMES;
    if (files.length === 0 || isTooLong) return failed('invalid');
    const held = textsOf(payload?.held);
    const run = () => {
      const hasNewSources = activity.watchSources();
      const hasNewUsers = writes.watchWrites();
      const isBusy = () => hasNewSources() || hasNewUsers();
      return trashSources((remove) => sources.clean(files, held, isBusy, remove), sourceMediaDir, os.trash);
    };
    return activity.inSourcesQueue(run).catch(() => failed('failed'));
  });
}

/** Reports progress only when the whole percentage changes, because a file is read in thousands of steps. */
function wholePercents(report: (progress: DownloadProgress) => void) {
  let last = -1;
  return (receivedBytes: number, totalBytes: number) => {
    const percent = totalBytes > 0 ? Math.floor((100 * receivedBytes) / totalBytes) : 0;
    if (percent !== last) report({ phase: 'copy', percent, receivedBytes, totalBytes, etaSeconds: null });
    last = percent;
  };
}

/** The texts in a list. Other values can't name a file. */
function textsOf(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string') : [];
}
