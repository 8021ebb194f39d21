import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ServerRequest } from '../types.ts';
import { FIRST_SOUND, runProcess } from '../whisper/whisper-runner.ts';

interface SoundFile extends Pick<ServerRequest, 'videoPath' | 'cutFrom' | 'tempDir' | 'signal'> {
  ffmpegPath: string;
  /** Where a part begins in the whole sound, in milliseconds. */
  startMs: number;
}

/**
 * Identifies a sound by its stored data. A sound that was downloaded separately keeps it when it is joined with its
 * video, while the decoded sound then begins some samples earlier or later. A part that was cut out was decoded, too, so
 * it is identified by the whole sound (`wholeId`) and the place where it begins there. Returns null when the sound can't be
 * read.
 */
export async function soundIdOf({
  ffmpegPath,
  videoPath,
  cutFrom,
  startMs,
  tempDir,
  signal,
}: SoundFile): Promise<{ soundId: string; wholeId: string } | null> {
  const path = join(tempDir, 'sound.hash');
  const source = cutFrom?.videoPath ?? videoPath;
  const args = ['-y', '-i', source, ...FIRST_SOUND, '-c', 'copy', '-f', 'hash', path];
  try {
    await runProcess(ffmpegPath, args, { signal, waitClose: true });
    const wholeId = await readFile(path, 'utf8');
    if (!cutFrom) return { soundId: wholeId, wholeId };
    // Earlier versions named parts by their place in the source. Where that is another one, their answers don't fit.
    const mark = startMs === Math.round(cutFrom.second * 1000) ? '@' : '+';
    return { soundId: `${wholeId}${mark}${startMs / 1000}`, wholeId };
  } catch {
    return null;
  }
}
