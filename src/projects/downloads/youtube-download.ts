/**
 * Downloads a YouTube video into a temporary folder. This module decides which way is tried, and what is tried again.
 */
import { dirname } from 'node:path';
import { youtubeFailCode, youtubeLiveCode } from '#shared/fail-codes.ts';
import type { TranscribeSection } from '#transcribe/types.ts';
import { cleanSection, sectionArgs, sectionSpeed } from '../sources/source-section.ts';
import { type YouTubeOrigin, youtubeOrigin } from '../youtube-origin.ts';
import { DownloadFailure, failCodeOf, isFormatMissing, retryFresh } from './download-failure.ts';
import { nameAfterTitle, youtubeFileTitle } from './downloaded-files.ts';
import type { PeekCache } from './peek-cache.ts';
import { formatSizes } from './progress.ts';
import { type Attempt, downloadInOnePass, downloadStreams, type Programs } from './streams.ts';
import type { WorkFolders } from './work-folders.ts';
import type { VideoInfo, YtDlp } from './yt-dlp.ts';

export interface YouTubeServices extends Programs, Pick<YtDlp, 'readYouTubeMetadata' | 'ffmpegDir'> {
  takePeekInfo: PeekCache['takePeekInfo'];
}

interface YouTubeDownload extends Pick<Attempt, 'quality' | 'signal' | 'onProgress'> {
  /** The section that the page asked for. It is checked when the video's length is known. */
  section: unknown;
  folders: WorkFolders;
  /** Called at most once, when the sound is complete. The file is alone in its folder. */
  onAudio(path: string, info: { duration: number | null }): void;
  /**
   * Facts for the log line on speed. They are added during the download, so that a failed one is logged with them, too.
   */
  facts: Record<string, number | boolean>;
}

interface DownloadResult {
  filePath: string;
  origin: YouTubeOrigin;
  /** Whether the video contains the sound that `onAudio` received. */
  split: boolean;
  section: TranscribeSection | null;
  metadataMs: number;
  downloadMs: number;
}

export function durationOf(info: VideoInfo | null): number | null {
  return (typeof info?.duration === 'number' && info.duration) || null;
}

/** `link` must be normalised. */
export async function downloadYouTubeVideo(
  services: YouTubeServices,
  link: string,
  { section: asked, folders, onAudio, facts, quality, signal, onProgress }: YouTubeDownload,
): Promise<DownloadResult> {
  const startedAt = Date.now();
  const peeked = services.takePeekInfo(link);
  if (peeked) folders.own(dirname(peeked.infoPath));
  const info = peeked?.metadata ?? (await services.readYouTubeMetadata(link, signal).catch(() => null));
  const metadataMs = Date.now() - startedAt;
  signal.throwIfAborted();
  // A stream that is still running could use up the time limit and then fail.
  if (youtubeLiveCode(info)) throw new DownloadFailure('live');

  const section = cleanSection(asked, info?.duration);
  let infoJsonPath = peeked?.infoPath ?? null;
  Object.assign(
    facts,
    { infoReused: peeked !== null, retried: false, retryBlocked: false },
    sectionSpeed(section),
  );

  /**
   * Tries to download with the facts from the first look at the link. They may be outdated, so after a failure the link
   * itself is tried once.
   */
  async function tryWay<Result>(way: (attempt: Attempt) => Promise<Result>): Promise<Result> {
    const videoDir = await folders.make();
    const [ffmpegDir, sections] = [services.ffmpegDir(), sectionArgs(section)];
    try {
      return await way({
        source: link,
        infoJsonPath,
        ffmpegDir,
        sections,
        videoDir,
        quality,
        signal,
        onProgress,
      });
    } catch (error) {
      await folders.drop(videoDir);
      const code = failCodeOf(error, youtubeFailCode);
      if (!infoJsonPath || signal.aborted || isFormatMissing(error) || !retryFresh(code)) throw error;
      infoJsonPath = null;
      Object.assign(facts, { infoReused: false, retried: true, retryBlocked: code === 'blocked' });
      return tryWay(way);
    }
  }

  const audioDir = await folders.make();
  let audioPath: string | null = null;
  const takeAudio = (path: string) => {
    audioPath = path;
    facts.audioMs = Date.now() - startedAt;
    onAudio(path, { duration: durationOf(info) });
  };

  const joined = await tryWay((attempt) =>
    downloadStreams(services, { ...attempt, audioDir, audioPath, onAudio: takeAudio }),
  ).catch((error) => {
    if (signal.aborted || !isFormatMissing(error)) throw error;
    return null;
  });
  if (joined) facts.mergeMs = joined.mergeMs;
  // The sizes belong to the whole video, so the progress of a section would stop halfway.
  const sizes = section ? undefined : formatSizes(info);
  const path = joined?.filePath ?? (await tryWay((attempt) => downloadInOnePass(services, attempt, sizes)));

  return {
    filePath: await nameAfterTitle(path, youtubeFileTitle(info)),
    origin: youtubeOrigin(info, { fresh: true }),
    split: joined !== null,
    section,
    metadataMs,
    downloadMs: Date.now() - startedAt - metadataMs,
  };
}
