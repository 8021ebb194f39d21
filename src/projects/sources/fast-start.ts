import { stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { flushFile } from '#kit/atomic-file.ts';
import { rename, rm } from '#kit/patient-files.ts';
import { runProcess } from '#kit/process/run-process.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { isFastStartMp4 } from '#media/mp4-boxes.ts';

const REWRITTEN = ['.mp4', '.m4v', '.mov'];
/**
 * Broadcast formats, which some downloads and recordings have under another name. They have no index. ffmpeg therefore
 * seeks to a place between two key frames and skips everything up to the next one, which may be many seconds later.
 */
const WITHOUT_INDEX = /^mpeg(ts)?$/;
const TIMEOUT_MS = 10 * 60_000;
/**
 * The streams to keep: the first picture and the first sound. By default ffmpeg would choose the sound with the most
 * channels, which for some phones only the phone can play.
 */
const PLAYED = ['-map', '0:V:0?', '-map', '0:a:0?'];

/** Seconds. Most files begin earlier than this. */
const LATE_START = 0.1;

async function readHead(path: string, resolveMediaBinary: ResolveMediaBinary, signal?: AbortSignal) {
  const asLines = ['-of', 'default=nw=1:nk=1'];
  const args = ['-v', 'error', '-show_entries', 'format=format_name,start_time', ...asLines, path];
  const { stdout } = await runProcess(resolveMediaBinary('ffprobe'), args, { timeoutMs: TIMEOUT_MS, signal });
  const [format, start] = stdout.split('\n');
  return { lacksIndex: WITHOUT_INDEX.test(format!), startsLate: Number(start) > LATE_START };
}

/**
 * Gives a stored video an index at its beginning, so that the page can play it immediately and every program finds its
 * pictures. It also lets the video begin at 0, because ffmpeg counts from the first picture or sound, but the page from
 * 0. Nothing is encoded again. Never throws: if this fails, the video stays as it is.
 */
export async function ensureFastStartMp4(
  copyPath: string,
  resolveMediaBinary: ResolveMediaBinary,
  signal?: AbortSignal,
): Promise<void> {
  const extension = extname(copyPath).toLowerCase();
  const rewritten = `${copyPath}.faststart${extension}`;
  try {
    const isMp4 = REWRITTEN.includes(extension);
    const { lacksIndex, startsLate } = await readHead(copyPath, resolveMediaBinary, signal);
    if (!lacksIndex && !startsLate && (!isMp4 || (await isFastStartMp4(copyPath)))) return;
    const format = isMp4 && !lacksIndex ? [] : ['-f', 'mp4'];
    await runProcess(
      resolveMediaBinary('ffmpeg'),
      ['-y', '-i', copyPath, ...PLAYED, '-c', 'copy', '-movflags', '+faststart', ...format, rewritten],
      { timeoutMs: TIMEOUT_MS, signal, killSignal: 'SIGTERM' },
    );
    const result = await stat(rewritten);
    if (result.isFile() && result.size > 0 && (await isFastStartMp4(rewritten))) {
      await flushFile(rewritten);
      await rename(rewritten, copyPath);
      console.log(`faststart 로 고침: ${basename(copyPath)}`);
    }
  } catch {
    // The error is ignored, because the video can still be used. It only starts to play later.
  } finally {
    await rm(rewritten, { force: true }).catch(() => {});
  }
}
