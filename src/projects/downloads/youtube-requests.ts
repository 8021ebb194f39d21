/** Answers the two requests for a YouTube link: the page first asks for its facts, and then for the video. */
import { dirname } from 'node:path';
import type { AskerEvent } from '#bridge/contract.ts';
import { pushToAsker } from '#bridge/push.ts';
import { failed } from '#shared/answer.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { youtubeFailCode, youtubeLiveCode } from '#shared/fail-codes.ts';
import { asRecord } from '#shared/record.ts';
import type { DownloadAnswer, PeekAnswer } from '../download-requests.ts';
import type { DownloadProgress } from '../requests.ts';
import { sectionCacheKey } from '../sources/source-section.ts';
import { normalizeYouTubeVideoUrl } from '../youtube-link.ts';
import { youtubeOrigin } from '../youtube-origin.ts';
import { failCodeOf } from './download-failure.ts';
import { checkDownload, type DownloadServices, describeDownload, fileSpeed } from './download-services.ts';
import type { DownloadedSound, Hearing } from './early-hearing.ts';
import { qualityCacheKey } from './formats.ts';
import { youtubeThumbnailDataUrl } from './thumbnail.ts';
import { createWorkFolders, type WorkFolders } from './work-folders.ts';
import { downloadYouTubeVideo, durationOf } from './youtube-download.ts';

/**
 * An empty progress. Downloading a section reports no progress, but the page should know that its speech is already
 * being transcribed.
 */
const NOTHING_YET: DownloadProgress = {
  phase: 'download',
  percent: null,
  receivedBytes: null,
  totalBytes: null,
  etaSeconds: null,
};

/**
 * Looks in the library first, so a video stored under this link is answered without running
 * yt-dlp, but also without a duration or thumbnail. When the stored entry has no origin, its
 * original name serves as the title and the channel stays empty.
 */
async function lookAt(services: DownloadServices, link: string): Promise<PeekAnswer> {
  const stored = await services.library.readCachedShortsSourceVideo(link);
  if (stored) {
    const { originalTitle = stored.originalName, channelName = '' } = stored.origin ?? {};
    return { ok: true, cached: true, title: originalTitle, channel: channelName };
  }
  const info = await services.readYouTubeMetadata(link);
  if (youtubeLiveCode(info)) return { ok: false, reason: 'live', code: 'live' };
  const { originalTitle = '', channelName = '' } = youtubeOrigin(info);
  // Kept for the request that follows: `downloadYouTubeVideo` takes these facts with
  // `takePeekInfo` and then skips its own metadata run. A live video has already been turned away
  // above, so its facts aren't kept.
  await services.rememberPeekInfo(link, info);
  return {
    ok: true,
    cached: false,
    title: originalTitle,
    channel: channelName,
    durationSeconds: durationOf(info),
    thumbnail: await youtubeThumbnailDataUrl(info.thumbnail, services.fetchImpl),
  };
}

/**
 * An invalid link is refused before the clock starts and leaves no log line. After that, an error
 * in `lookAt` becomes an answer with a code, so failed looks are timed and logged like successful
 * ones.
 */
export async function answerPeek(services: DownloadServices, url: unknown): Promise<PeekAnswer> {
  const link = normalizeYouTubeVideoUrl(url);
  if (!link) return failed('invalid-url');
  const startedAt = Date.now();
  const answer = await lookAt(services, link).catch(
    (error): PeekAnswer => ({ ok: false, reason: 'failed', code: failCodeOf(error, youtubeFailCode) }),
  );
  const cached = answer.ok && answer.cached;
  services.speed.writeSpeed('peek', { ok: answer.ok, cached, ms: Date.now() - startedAt });
  services.speed.notePeek(link);
  return answer;
}

/** Reports the download's progress to the page, and whether its speech is being transcribed at the same time. */
function createCompanion({ hearSound }: DownloadServices, asker: AskerEvent, folders: WorkFolders) {
  // Resolves to null when no transcription was begun or when beginning it failed. It doesn't
  // reject, so `adopt`, `drop` and `end` can await it without a catch.
  let hearing: Promise<Hearing | null> = Promise.resolve(null);
  let soundDir: string | null = null;
  let early = false;
  let latest: DownloadProgress | null = NOTHING_YET;

  const tell = () => latest && pushToAsker(asker, 'qx:shorts:youtube:progress', { ...latest, early });
  const setEarly = (isOn: boolean) => {
    early = isOn;
    tell();
  };

  return {
    onProgress(progress: DownloadProgress): void {
      latest = progress;
      tell();
    },

    hear(sound: DownloadedSound): void {
      soundDir = dirname(sound.audioPath);
      hearing = hearSound(sound).catch(() => null);
      // Not awaited, so the download goes on meanwhile. The page is told "early" once
      // transcription has begun, and told the opposite if `done` rejects or ends without `ok`.
      void hearing.then(async (begun) => {
        if (!begun) return;
        setEarly(true);
        if (!(await begun.done.catch(() => null))?.ok) setEarly(false);
      });
    },

    // `early` is read after both awaits, so a transcription that failed in the meantime gives
    // false even when the hearing adopted the video.
    adopt: async (videoPath: string | null) => ((await (await hearing)?.adopt(videoPath)) ?? false) && early,
    drop: async () => (await hearing)?.drop(),

    /** The sound file remains after the request until its transcription has ended. */
    async end(): Promise<void> {
      // Silences `tell`, so a transcription that fails after the request has ended can't push
      // progress for it any more.
      latest = null;
      const [begun, dir] = [await hearing, soundDir];
      if (!begun || !dir) return;
      // Must come before the caller's `dropAll`, which would otherwise delete the sound while it
      // is still being transcribed. If no transcription began, the folder stays in the set and
      // `dropAll` deletes it.
      folders.release(dir);
      void Promise.allSettled([begun.done]).then(() => folders.drop(dir));
    },
  };
}

/**
 * Answers from the library if it can. Otherwise it downloads, checks and stores the video while
 * `companion` has the sound transcribed. Failures inside the `try`, a missing link included,
 * become an answer with a code and a log line.
 */
export async function answerYouTubeDownload(
  services: DownloadServices,
  asker: AskerEvent,
  payload: unknown,
): Promise<DownloadAnswer> {
  // Registered before anything waits, so that the user can stop the request at any time.
  const { signal, end } = services.beginDownloadStop();
  const { library, speed } = services;
  const startedAt = Date.now();
  const request = asRecord(payload) ?? {};
  const link = normalizeYouTubeVideoUrl(request.url);
  const wanted = asRecord(request.section);
  const quality = services.allows1080p && request.quality === '1080p' ? '1080p' : '720p';
  const waitMs = link ? speed.waitSincePeek(link) : undefined;

  const facts = {};
  // `facts` is filled in by `downloadYouTubeVideo` and read only when the line is written, so a
  // failed download is logged with whatever was known by then.
  const writeSpeed = (fields: object) =>
    speed.writeSpeed('download', { ...fields, ...facts, totalMs: Date.now() - startedAt, waitMs });
  const folders = createWorkFolders(services.tempDirs);
  const companion = createCompanion(services, asker, folders);
  try {
    if (!link) throw new Error('no link to a video');
    const about = { sourceType: 'youtube-url', sourceUrl: link } as const;
    // A section isn't looked up, because its cache key needs the cleaned section, which is known
    // only after the video's length has been read.
    const known = wanted ? null : await library.readCachedShortsSourceVideo(qualityCacheKey(link, quality));
    signal.throwIfAborted();
    if (known) {
      const file = await describeDownload(services, known, { ...about, origin: known.origin }, startedAt);
      writeSpeed({ ok: true, cacheHit: true });
      return { file };
    }

    const result = await downloadYouTubeVideo(services, link, {
      section: wanted && { from: wanted.from, to: wanted.to },
      quality,
      signal,
      folders,
      facts,
      onProgress: companion.onProgress,
      onAudio: (audioPath, { duration }) => companion.hear({ audioPath, duration, request, asker }),
    });
    const { filePath, origin, split } = result;
    await checkDownload(services, filePath);
    // From here on the request can't be stopped any more.
    signal.throwIfAborted();
    // Built from the section that was really downloaded, not from the one the page asked for.
    // `move` takes the file out of its temporary folder before `dropAll` deletes that folder.
    const sourceUrl = qualityCacheKey(sectionCacheKey(link, result.section), quality);
    const stored = await library.persistShortsSourceVideo(filePath, { move: true, origin, sourceUrl });
    // After a download in one pass `split` is false, so null is passed: a sound received from an
    // earlier attempt isn't the one in this video.
    const early = await companion.adopt(split ? stored.filePath : null);
    const section = (result.section as Record<'from' | 'to', SourceSeconds> | null) ?? undefined;
    const file = await describeDownload(services, stored, { ...about, origin, section }, startedAt, result);
    writeSpeed({ ok: true, split, early, ...fileSpeed(file) });
    return { file };
  } catch (error) {
    await companion.drop();
    writeSpeed({ ok: false, cancelled: signal.aborted || undefined });
    if (signal.aborted) return failed('cancelled');
    return { ok: false, reason: 'failed', code: failCodeOf(error, youtubeFailCode) };
  } finally {
    // The order matters: `end` first takes the sound's folder out of `folders`, and then `dropAll`
    // deletes the rest.
    await companion.end();
    await folders.dropAll();
    end();
  }
}
