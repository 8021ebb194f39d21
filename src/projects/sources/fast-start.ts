import { stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { rename, rm } from '#kit/patient-files.ts';
import { runProcess } from '#kit/process/run-process.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { isFastStartMp4 } from '#media/mp4-boxes.ts';

const REWRITTEN = ['.mp4', '.m4v', '.mov'];
const TIMEOUT_MS = 10 * 60_000;
/**
 * The streams to keep: the first picture and the first sound. By default ffmpeg would choose the sound with the most
 * channels, which for some phones only the phone can play.
 */
const PLAYED = ['-map', '0:V:0?', '-map', '0:a:0?'];

/**
 * Moves the index of a stored video to its beginning, so that the page can play it immediately. Nothing is encoded
 * again. Never throws: if this fails, the video stays as it is.
 */
export async function ensureFastStartMp4(
  copyPath: string,
  resolveMediaBinary: ResolveMediaBinary,
  signal?: AbortSignal,
): Promise<void> {
  const extension = extname(copyPath).toLowerCase();
  if (!REWRITTEN.includes(extension) || (await isFastStartMp4(copyPath))) return;
  const rewritten = `${copyPath}.faststart${extension}`;
  try {
    await runProcess(
      resolveMediaBinary('ffmpeg'),
      ['-y', '-i', copyPath, ...PLAYED, '-c', 'copy', '-movflags', '+faststart', rewritten],
      { timeoutMs: TIMEOUT_MS, signal, killSignal: 'SIGTERM' },
    );
    const result = await stat(rewritten);
    if (result.isFile() && result.size > 0 && (await isFastStartMp4(rewritten))) {
      await rename(rewritten, copyPath);
      console.log(`faststart 로 고침: ${basename(copyPath)}`);
    }
  } catch {
    // The error is ignored, because the video can still be used. It only starts to play later.
  } finally {
    await rm(rewritten, { force: true }).catch(() => {});
  }
}
