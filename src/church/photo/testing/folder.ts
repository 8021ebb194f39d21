import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { createPhotoTools } from '../tools.ts';

export const tools = createPhotoTools({ ffmpegPath: () => 'ffmpeg', ffprobePath: () => 'ffprobe' });

/**
 * Creates a folder for the duration of the test. Its name contains characters that ffmpeg could read as a pattern, and
 * words that could look like an error in a log.
 */
export function testFolder(): string {
  const dir = mkdtempSync(join(tmpdir(), 'corrupt %d '));
  onTestFinished(() => rm(dir, { recursive: true, force: true, maxRetries: 9 }));
  return dir;
}
