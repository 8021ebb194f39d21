import { readFileSync, writeFileSync } from 'node:fs';

/** Marks an MP4 as filmed with an upright phone. Its first track must be the picture. */
export function heldUpright(path: string): void {
  const mp4 = readFileSync(path);
  const matrix = mp4.indexOf('tkhd') + 44;
  for (const [index, value] of [0, 1, 0, -1, 0].entries())
    mp4.writeInt32BE(value * 65536, matrix + 4 * index);
  writeFileSync(path, mp4);
}
