import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { createPhotoTools } from '../tools.ts';

export const tools = createPhotoTools({ ffmpegPath: () => 'ffmpeg', ffprobePath: () => 'ffprobe' });

/** Lives as long as the test. Its name has what ffmpeg could take for a pattern, and a reader of logs for a complaint. */
export function testFolder(): string {
  const dir = mkdtempSync(join(tmpdir(), 'corrupt %d '));
  onTestFinished(() => rmSync(dir, { recursive: true, force: true }));
  return dir;
}
