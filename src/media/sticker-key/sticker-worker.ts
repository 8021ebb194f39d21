// Runs as a separate process that the core starts. Pixels are exchanged as files.
import { readFileSync, writeFileSync } from 'node:fs';
import { serveJobs } from '#kit/process/worker-job.ts';
import { keySticker } from './key-sticker.ts';
import type { KeyJob, StickerAnswer } from './sticker-file.ts';

serveJobs({
  key({ rawPath, keyedPath, width, height }: KeyJob): StickerAnswer {
    const keyed = keySticker({ rgba: readFileSync(rawPath), width, height });
    if (!keyed.ok) return keyed;
    const { rgba, ...answer } = keyed;
    writeFileSync(keyedPath, rgba);
    return answer;
  },
});
