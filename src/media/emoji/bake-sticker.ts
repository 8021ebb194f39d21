import { mkdir, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { ANIM_FPS } from '../animated-picture.ts';
import { SOLID_COLOURS } from '../ffmpeg/solid-colours.ts';
import type { RunProgram } from '../pictures/apng-pack.ts';
import { FRAMES, SIZE } from './own-stickers.ts';

interface Bake {
  ffmpegPath: string;
  run: RunProgram;
  /** The sticker's subtitle document. */
  ass: string;
  /** The caller removes it. */
  workDir: string;
  outPath: string;
}

/** ffmpeg runs in the work folder, so that no path has to stand in the graph. */
const drawnOn = (ground: string) =>
  `color=c=${ground}:s=${SIZE}x${SIZE}:r=${ANIM_FPS},format=rgb24,ass=filename=s.ass,format=gbrp`;

/**
 * On a clear canvas ffmpeg draws half-clear parts too dark and too faint. So the sticker is drawn twice: what shines
 * through is the difference between white and black, and on black stands its colour times its alpha.
 */
const GRAPH = [
  `${drawnOn('black')},split[colour][black]`,
  `${drawnOn('white')}[white]`,
  '[white][black]blend=all_mode=subtract,negate,split[share],extractplanes=g[alpha]',
  `[colour][share]${SOLID_COLOURS}[solid]`,
  '[solid][alpha]alphamerge,format=rgba',
].join(';');

/** Writes an APNG that loops for ever. */
export async function bakeSticker({ ffmpegPath, run, ass, workDir, outPath }: Bake): Promise<void> {
  await mkdir(workDir, { recursive: true });
  await writeFile(join(workDir, 's.ass'), ass);
  const output = ['-frames:v', `${FRAMES}`, '-plays', '0', '-f', 'apng', resolve(outPath)];
  await run(ffmpegPath, ['-v', 'error', '-y', '-filter_complex', GRAPH, ...output], { cwd: workDir });
}
