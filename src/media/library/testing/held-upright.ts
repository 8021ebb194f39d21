import { readFileSync, writeFileSync } from 'node:fs';

/** Gives an MP4 of one track the mark by which a phone says that it was held upright. */
export function heldUpright(path: string): void {
  const mp4 = readFileSync(path);
  const matrix = mp4.lastIndexOf('tkhd') + 44;
  for (const [index, value] of [0, 1, 0, -1, 0].entries())
    mp4.writeInt32BE(value * 65536, matrix + 4 * index);
  writeFileSync(path, mp4);
}
