/** What the requests for a link need, and the steps that YouTube and Drive have in common. */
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

/** What a site sends needn't be a video. */
export async function checkDownload({ probe }: DownloadServices, path: string): Promise<void> {
  await checkVideo(path, probe).catch((cause) => {
    throw new DownloadFailure('file', { cause });
  });
}

/** Without `timings` the library had the video already. */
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

/** What a speed line tells of a video that was downloaded. */
export function fileSpeed({ preparationTimings, sizeBytes, mediaInfo }: QxVideoFile) {
  return { ...preparationTimings, bytes: sizeBytes, mediaSeconds: mediaInfo?.durationSeconds };
}
