/** Downloads files from Google Drive in their original form. yt-dlp makes all requests. */
import { failed } from '#shared/answer.ts';
import { driveFailCode } from '#shared/fail-codes.ts';
import { extensionOf } from '#shared/limits.ts';
import type { DownloadAnswer } from '../download-requests.ts';
import { normalizeDriveFileUrl } from '../drive-link.ts';
import { DownloadFailure, failCodeOf } from './download-failure.ts';
import { checkDownload, type DownloadServices, describeDownload, fileSpeed } from './download-services.ts';
import {
  driveFileTitle,
  findDownloadedVideoFile,
  nameAfterTitle,
  namesIn,
  unsupportedDriveFormat,
} from './downloaded-files.ts';
import { DOWNLOAD_LIMIT, ffmpegArgs, outputTemplateOf, QUIET_ARGS } from './formats.ts';
import { createWorkFolders } from './work-folders.ts';

/** Enough for the error messages at the end. A large file has thousands of lines of progress before them. */
const KEPT_OUTPUT = 20_000;

async function downloadDriveVideo(
  services: DownloadServices,
  link: string,
  dir: string,
  signal: AbortSignal,
) {
  const startedAt = Date.now();
  const info = await services.readYouTubeMetadata(link, signal);
  const metadataMs = Date.now() - startedAt;
  if (unsupportedDriveFormat(info.ext)) throw new DownloadFailure('file');

  const output = ['-o', outputTemplateOf(dir, 'video')];
  // The lines of progress show that the download goes on.
  const args = [...QUIET_ARGS, '--newline', ...ffmpegArgs(services.ffmpegDir()), ...output, link];
  await services.runYtDlp(args, { signal, ...DOWNLOAD_LIMIT, keepLast: KEPT_OUTPUT });
  const downloadMs = Date.now() - startedAt - metadataMs;

  const path = await findDownloadedVideoFile(dir);
  if (path) return { filePath: await nameAfterTitle(path, driveFileTitle(info)), metadataMs, downloadMs };
  const isOtherFormat = (await namesIn(dir)).some((name) => unsupportedDriveFormat(extensionOf(name)));
  throw new DownloadFailure(isOtherFormat ? 'file' : 'failed');
}

export async function answerDriveDownload(services: DownloadServices, url: unknown): Promise<DownloadAnswer> {
  const link = normalizeDriveFileUrl(url);
  // Registered before anything waits, so that the user can stop the request at any time.
  const { signal, end } = services.beginDownloadStop();
  const { library, speed } = services;
  const startedAt = Date.now();
  const writeSpeed = (fields: object) =>
    speed.writeSpeed('drive', { ...fields, totalMs: Date.now() - startedAt });
  const folders = createWorkFolders(services.tempDirs);
  try {
    if (!link) return { ok: false, reason: 'invalid-url', code: 'failed' };
    const about = { sourceType: 'drive-url', sourceUrl: link } as const;
    const known = await library.readCachedShortsSourceVideo(link);
    signal.throwIfAborted();
    if (known) {
      const file = await describeDownload(services, known, about, startedAt);
      writeSpeed({ ok: true, cacheHit: true });
      return { file };
    }

    const result = await downloadDriveVideo(services, link, await folders.make(), signal);
    await checkDownload(services, result.filePath);
    signal.throwIfAborted();
    // Copying a large file takes long, so the user can stop it, too.
    const stored = await library.persistShortsSourceVideo(result.filePath, { sourceUrl: link, signal });
    const file = await describeDownload(services, stored, about, startedAt, result);
    writeSpeed({ ok: true, ...fileSpeed(file), bytesPerSecond: (1000 * file.sizeBytes) / result.downloadMs });
    return { file };
  } catch (error) {
    writeSpeed({ ok: false, cancelled: signal.aborted || undefined });
    if (signal.aborted) return failed('cancelled');
    return { ok: false, reason: 'failed', code: failCodeOf(error, driveFailCode) };
  } finally {
    await folders.dropAll();
    end();
  }
}
