import { mkdir, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { ANIM_FPS } from '#shared/project/layers/animated-picture.ts';
import { SOLID_COLOURS } from '../ffmpeg/solid-colours.ts';
import type { RunProgram } from '../pictures/apng-pack.ts';
import { FRAMES, SIZE } from './own-stickers.ts';

interface Bake {
  ffmpegPath: string;
  run: RunProgram;
  /** The sticker as a subtitle document. */
  ass: string;
  /** Temporary folder. The caller removes it. */
  workDir: string;
  outPath: string;
}

/** ffmpeg runs inside the work folder, so that the filter graph needs no path. */
const drawnOn = (ground: string) =>
  `color=c=${ground}:s=${SIZE}x${SIZE}:r=${ANIM_FPS},format=rgb24,ass=filename=s.ass,format=gbrp`;

/**
 * On a transparent canvas, ffmpeg draws half-transparent parts too dark and too faint. So the sticker is drawn on white
 * and on black. The difference gives its transparency, and the black version its colour multiplied by its alpha.
 */
const GRAPH = [
  `${drawnOn('black')},split[colour][black]`,
  `${drawnOn('white')}[white]`,
  '[white][black]blend=all_mode=subtract,negate,split[share],extractplanes=g[alpha]',
  `[colour][share]${SOLID_COLOURS}[solid]`,
  '[solid][alpha]alphamerge,format=rgba',
].join(';');

/** Writes an APNG that loops forever. */
export async function bakeSticker({ ffmpegPath, run, ass, workDir, outPath }: Bake): Promise<void> {
  await mkdir(workDir, { recursive: true });
  await writeFile(join(workDir, 's.ass'), ass);
  const output = ['-frames:v', `${FRAMES}`, '-plays', '0', '-f', 'apng', resolve(outPath)];
  await run(ffmpegPath, ['-v', 'error', '-y', '-filter_complex', GRAPH, ...output], { cwd: workDir });
}
