import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { FIRST_SOUND, runProcess } from '../whisper/whisper-runner.ts';

interface SoundFile {
  ffmpegPath: string;
  videoPath: string;
  tempDir: string;
  signal: AbortSignal;
}

/**
 * Identifies a sound by its stored data. A sound that was downloaded separately keeps it when it is joined with its
 * video, while the decoded sound then begins some samples earlier or later. Returns null when it can't be read.
 */
export async function soundIdOf({
  ffmpegPath,
  videoPath,
  tempDir,
  signal,
}: SoundFile): Promise<string | null> {
  const path = join(tempDir, 'sound.hash');
  const args = ['-y', '-i', videoPath, ...FIRST_SOUND, '-c', 'copy', '-f', 'hash', path];
  return runProcess(ffmpegPath, args, { signal, waitClose: true }).then(
    () => readFile(path, 'utf8').catch(() => null),
    () => null,
  );
}
