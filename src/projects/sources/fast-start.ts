import { rename, rm, stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { runProcess } from '#kit/process/run-process.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { isFastStartMp4 } from '#media/mp4-boxes.ts';

const REWRITTEN = ['.mp4', '.m4v', '.mov'];
const TIMEOUT_MS = 10 * 60_000;
/** By itself ffmpeg keeps the sound with the most channels: of a phone's two, the one that only the phone can play. */
const PLAYED = ['-map', '0:V:0?', '-map', '0:a:0?'];

/**
 * Puts the index of a stored copy in front, so that the page can play it from the first bytes. Nothing is encoded anew.
 * Never fails: a copy that can't be rewritten stays as it is.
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
    // Only playing from the first bytes suffers.
  } finally {
    await rm(rewritten, { force: true }).catch(() => {});
  }
}
