/**
 * Converts the frames of any moving picture to the fixed frame rate of `animated-picture`, and writes them as one APNG.
 */
import { randomBytes } from 'node:crypto';
import { constants, copyFile, link, mkdir, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileSize } from '#kit/file-facts.ts';
import { rm } from '#kit/patient-files.ts';
import { clamp } from '#shared/numbers.ts';
import {
  ANIM_FPS,
  ANIM_MAX_FRAMES,
  ANIM_MAX_SIDE,
  type AnimatedMeta,
} from '#shared/project/layers/animated-picture.ts';
import { readAnimatedMeta } from './apng-facts.ts';
import { isPng } from './picture-heads.ts';

export const ANIM_MAX_SECONDS = ANIM_MAX_FRAMES / ANIM_FPS;
export const MAX_SOURCE_FRAMES = 1000;

/** Rejects when the program fails. After a cancellation or timeout it rejects only once the program has ended. */
export type RunProgram = (
  command: string,
  args: readonly string[],
  options?: { signal?: AbortSignal; cwd?: string },
) => Promise<{ stdout: string }>;

export interface PackOptions {
  ffmpegPath: string;
  run: RunProgram;
  tmpDir: string;
  maxBytes: number;
  signal?: AbortSignal;
}

/** The caller owns the file. A failed conversion throws and leaves no files behind. */
export type PackAnswer = { path: string; animated: AnimatedMeta } | { tooLarge: true };

/** The clean-up at the start recognises temporary files by names of this form. */
export const randomStem = () => randomBytes(6).toString('hex');

/** Only makes pictures smaller, never larger. */
export const shrinkFilter = (side: number) =>
  `scale='min(${side},iw)':'min(${side},ih)':force_original_aspect_ratio=decrease`;

/** Browsers ignore very short delays and use 100 ms, and pictures are designed to look right in browsers. */
const frameDelayMs = (delay: number) => (Number.isFinite(delay) && delay > 10 ? delay : 100);

/** Returns how many frames begin within the time that is kept. */
function framesWithin(delaysMs: readonly number[]): number {
  let count = 0;
  for (let time = 0; count < Math.min(delaysMs.length, MAX_SOURCE_FRAMES); count += 1) {
    if (time >= ANIM_MAX_SECONDS * 1000) break;
    time += frameDelayMs(delaysMs[count]!);
  }
  return Math.max(1, count);
}

/** Returns for each tick the frame that shows in its middle. */
export function resampleTicks(delaysMs: readonly number[]): number[] {
  let total = 0;
  const ends = delaysMs.map((delay) => {
    total += frameDelayMs(delay);
    return total;
  });
  if (ends.length === 0) return [];
  const tickMs = 1000 / ANIM_FPS;
  let frame = 0;
  return Array.from({ length: clamp(Math.round(total / tickMs), 1, ANIM_MAX_FRAMES) }, (_, tick) => {
    while (frame < ends.length - 1 && (tick + 0.5) * tickMs >= ends[frame]!) frame += 1;
    return frame;
  });
}

const numbered = (letter: string, index: number) => `${letter}${String(index).padStart(5, '0')}.png`;
/** A "%" in the folder's name is doubled, so that ffmpeg doesn't read it as a pattern. */
const sequencePattern = (dir: string, letter: string) => join(dir.replaceAll('%', '%%'), `${letter}%05d.png`);

/** `fill` writes the source's frames into a folder and returns their delays. */
async function packWith(
  { ffmpegPath, run, tmpDir, maxBytes, signal }: PackOptions,
  fill: (rawDir: string) => Promise<readonly number[]>,
): Promise<PackAnswer> {
  const stem = join(tmpDir, randomStem());
  const [path, workDir] = [`${stem}.png`, `${stem}-frames`];
  const [rawDir, ticksDir] = [join(workDir, 'raw'), join(workDir, 'ticks')];
  let answer: PackAnswer = { tooLarge: true };
  try {
    await mkdir(rawDir, { recursive: true });
    await mkdir(ticksDir);
    const ticks = resampleTicks(await fill(rawDir));
    if (ticks.length === 0) throw new Error('no frames');
    for (const [tick, frame] of ticks.entries()) {
      const [from, to] = [join(rawDir, numbered('f', frame)), join(ticksDir, numbered('t', tick))];
      await link(from, to).catch(() => copyFile(from, to, constants.COPYFILE_FICLONE));
    }
    for (const side of [ANIM_MAX_SIDE, ANIM_MAX_SIDE / 2]) {
      if (signal?.aborted) throw new Error('aborted');
      const args = [
        ...['-v', 'error', '-y', '-f', 'image2', '-framerate', `${ANIM_FPS}`, '-start_number', '0'],
        ...['-i', sequencePattern(ticksDir, 't'), '-vf', `${shrinkFilter(side)},format=rgba`],
        ...['-pred', 'mixed', '-plays', '0', '-f', 'apng', path],
      ];
      await run(ffmpegPath, args, { signal });
      const animated = readAnimatedMeta(path);
      if (!animated) throw new Error('not uniform');
      if ((await fileSize(path)) > maxBytes) continue;
      answer = { path, animated };
      break;
    }
    return answer;
  } finally {
    if ('tooLarge' in answer) await rm(path, { force: true }).catch(() => {});
    await rm(workDir, { recursive: true, force: true }).catch(() => {});
  }
}

/** For formats whose frames ffmpeg can read. `source` must be an absolute path. */
export function packAnimatedFile(
  options: PackOptions & { source: string; demuxer: 'gif' | 'apng'; delaysMs: readonly number[] },
): Promise<PackAnswer> {
  const { ffmpegPath, run, source, demuxer, delaysMs, signal } = options;
  return packWith(options, async (rawDir) => {
    const args = [
      ...['-v', 'error', '-y', '-f', demuxer, '-i', source, '-fps_mode', 'passthrough'],
      ...['-frames:v', `${framesWithin(delaysMs)}`, '-vf', `${shrinkFilter(ANIM_MAX_SIDE)},format=rgba`],
      ...['-start_number', '0', sequencePattern(rawDir, 'f')],
    ];
    await run(ffmpegPath, args, { signal });
    return delaysMs.slice(0, (await readdir(rawDir)).length);
  });
}

/** For frames that were decoded already. Each is a complete PNG. */
export function packFrames(
  options: PackOptions & { frames: readonly Buffer[]; durationsMs: readonly number[] },
): Promise<PackAnswer> {
  const { frames, durationsMs } = options;
  return packWith(options, async (rawDir) => {
    const count = Math.min(frames.length, durationsMs.length, framesWithin(durationsMs));
    for (const [index, frame] of frames.slice(0, count).entries()) {
      if (!isPng(frame)) throw new Error('not png');
      await writeFile(join(rawDir, numbered('f', index)), frame);
    }
    return durationsMs.slice(0, count);
  });
}
