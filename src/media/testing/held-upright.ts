import { readFileSync, writeFileSync } from 'node:fs';

/** Marks an MP4, whose first track is its picture, as filmed with a phone that was held upright. */
export function heldUpright(path: string): void {
  const mp4 = readFileSync(path);
  const matrix = mp4.indexOf('tkhd') + 44;
  for (const [index, value] of [0, 1, 0, -1, 0].entries())
    mp4.writeInt32BE(value * 65536, matrix + 4 * index);
  writeFileSync(path, mp4);
}
