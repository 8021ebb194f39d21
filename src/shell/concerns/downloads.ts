import { runProcess } from '#kit/process/run-process.ts';
import { binaryNameOf, testYtDlpBin } from '#media/media-binaries.ts';
import { registerDownloadChannels } from '#projects/downloads/download-channels.ts';
import { type HearSound, hearEarly } from '#projects/downloads/early-hearing.ts';
import { createPeekCache, type PeekCache } from '#projects/downloads/peek-cache.ts';
import { createSelfUpdate } from '#projects/downloads/update/self-update.ts';
import { createYtDlp, type YtDlp } from '#projects/downloads/yt-dlp.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/**
 * For other concerns that read a video behind a link. A download for an automatic draft goes through
 * `core.downloadStops`.
 */
export interface Downloads
  extends Pick<YtDlp, 'readYouTubeMetadata' | 'runYtDlp'>,
    Pick<PeekCache, 'peekMetadata'> {
  /** Receives the sound of a download while its picture is still loading. The church edition replaces this function. */
  hearSound: HearSound | null;
  checkedYtDlp(): string | null;
}

/** Downloads videos from YouTube and Google Drive, and keeps yt-dlp up to date. Needs the source library. */
export function buildDownloads(core: Core): Concern {
  const { slots, os, brand, resolveMediaBinary, tempFolders, downloadStops } = core;
  const library = slots.sourceLibrary;
  const isChurch = brand.flavor === 'church';

  const peeks = createPeekCache(tempFolders);
  const ytDlp: YtDlp = createYtDlp({
    run: runProcess,
    resolveMediaBinary,
    updateEnded: () => update.updateEnded(),
  });
  const { runYtDlp, readYouTubeMetadata } = ytDlp;
  const update = createSelfUpdate({
    targetPath: core.inUserData('bin', binaryNameOf('yt-dlp')),
    resolveMediaBinary,
    readBinaryVersion: ytDlp.readBinaryVersion,
    noteVersion: ytDlp.noteVersion,
    fetchImpl: os.fetch,
    userAgent: brand.userAgent,
    log: console,
  });
  const downloads: Downloads = {
    runYtDlp,
    readYouTubeMetadata,
    peekMetadata: peeks.peekMetadata,
    hearSound: isChurch ? null : hearEarly(slots.earlyRuns),
    checkedYtDlp: update.checkedYtDlp,
  };
  slots.downloads = downloads;

  return {
    register(frame) {
      registerDownloadChannels(frame, {
        library,
        runYtDlp,
        readYouTubeMetadata,
        ffmpegDir: ytDlp.ffmpegDir,
        runFfmpeg: (args, options) => runProcess(resolveMediaBinary('ffmpeg'), args, options),
        rememberPeekInfo: peeks.rememberPeekInfo,
        takePeekInfo: peeks.takePeekInfo,
        tempDirs: tempFolders,
        speed: core.speed,
        beginDownloadStop: downloadStops.beginDownloadStop,
        probe: core.mediaProbe,
        fetchImpl: os.fetch,
        hearSound: async (sound) => downloads.hearSound?.(sound) ?? null,
        allows1080p: isChurch,
      });
    },
    start() {
      // When a test copy of yt-dlp is set, no other version is downloaded.
      if (!testYtDlpBin(core.shell.isPackaged, core.env)) void update.ensureLatestYtDlp();
    },
    stop() {
      // Downloads are stopped first. Otherwise they would take the end of their programs for a failure and start again.
      downloadStops.stopDownloads();
      downloadStops.stopAutomaticDownloads();
    },
    end: peeks.dropPeekInfosSync,
  };
}
