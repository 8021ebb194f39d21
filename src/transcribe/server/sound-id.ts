import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ServerRequest } from '../types.ts';
import { FIRST_SOUND, runProcess } from '../whisper/whisper-runner.ts';

interface SoundFile extends Pick<ServerRequest, 'videoPath' | 'cutFrom' | 'tempDir' | 'signal'> {
  ffmpegPath: string;
}

/**
 * Identifies a sound by its stored data. A sound that was downloaded separately keeps it when it is joined with its
 * video, while the decoded sound then begins some samples earlier or later. A part that was cut out was decoded, too, so
 * it is identified by its source (`wholeId`) and the place where it begins there. Returns null when the sound can't be
 * read.
 */
export async function soundIdOf({
  ffmpegPath,
  videoPath,
  cutFrom,
  tempDir,
  signal,
}: SoundFile): Promise<{ soundId: string; wholeId: string } | null> {
  const path = join(tempDir, 'sound.hash');
  const source = cutFrom?.videoPath ?? videoPath;
  const args = ['-y', '-i', source, ...FIRST_SOUND, '-c', 'copy', '-f', 'hash', path];
  try {
    await runProcess(ffmpegPath, args, { signal, waitClose: true });
    const wholeId = await readFile(path, 'utf8');
    return { soundId: cutFrom ? `${wholeId}@${cutFrom.second}` : wholeId, wholeId };
  } catch {
    return null;
  }
}
