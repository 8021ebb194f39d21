/** The services for requests about a link, and the steps that YouTube and Google Drive downloads share. */
import { isUnstarted } from '#shared/fail-codes.ts';
import type { SpeedLines } from '#shell/stores/speed-lines.ts';
import type { SourceServices } from '../sources/source-channels.ts';
import type { SourceLibrary } from '../sources/source-library.ts';
import { checkVideo, type VideoProbe } from '../sources/video-check.ts';
import type { QxVideoFile, StoredVideo } from '../sources/video-file.ts';
import { DownloadFailure } from './download-failure.ts';
import type { HearSound } from './early-hearing.ts';
import type { PeekCache } from './peek-cache.ts';
import type { TempDirs } from './work-folders.ts';
import type { YouTubeServices } from './youtube-download.ts';

export interface DownloadServices extends YouTubeServices, Pick<PeekCache, 'rememberPeekInfo'> {
  library: Pick<
    SourceLibrary,
    'readCachedShortsSourceVideo' | 'persistShortsSourceVideo' | 'createVideoFilePayload'
  >;
  tempDirs: TempDirs;
  speed: Pick<SpeedLines, 'writeSpeed' | 'notePeek' | 'waitSincePeek'>;
  beginDownloadStop: SourceServices['downloadStops']['beginDownloadStop'];
  probe: VideoProbe;
  fetchImpl: typeof fetch;
  hearSound: HearSound;
  allows1080p: boolean;
}

/** Checks that the downloaded file is a video, since a site may send anything. */
export async function checkDownload({ probe }: DownloadServices, path: string): Promise<void> {
  await checkVideo(path, probe).catch((cause) => {
    throw new DownloadFailure(isUnstarted(cause.cause) ? 'tool' : 'file', { cause });
  });
}

/** Describes a download for the page. `timings` is absent when the video was already in the library. */
export function describeDownload(
  { library }: DownloadServices,
  { filePath, originalName, persistMs = 0 }: StoredVideo,
  about: Pick<QxVideoFile, 'sourceType' | 'sourceUrl' | 'origin' | 'section'>,
  startedAt: number,
  timings?: { metadataMs: number; downloadMs: number },
): Promise<QxVideoFile> {
  const { metadataMs = 0, downloadMs = 0 } = timings ?? {};
  const totalMs = Date.now() - startedAt;
  return library.createVideoFilePayload(filePath, {
    ...about,
    name: originalName,
    preparationTimings: { cacheHit: !timings, metadataMs, downloadMs, persistMs, totalMs },
  });
}

/** The facts about a downloaded video for the log line on speed. */
export function fileSpeed({ preparationTimings, sizeBytes, mediaInfo }: QxVideoFile) {
  return { ...preparationTimings, bytes: sizeBytes, mediaSeconds: mediaInfo?.durationSeconds };
}
