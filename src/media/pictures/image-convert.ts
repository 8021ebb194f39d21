/**
 * Converts pictures for the library, which stores only PNG and JPEG. Moving pictures become an APNG with a fixed frame
 * rate. The user's file is never changed.
 */
import { lstat, mkdir, readdir, readFile, stat, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { fileSize } from '#kit/file-facts.ts';
import { rm } from '#kit/patient-files.ts';
import { runProcess } from '#kit/process/run-process.ts';
import { withTimeLimit } from '#kit/time-limit.ts';
import { failed } from '#shared/answer.ts';
import type { AnimatedMeta } from '#shared/project/layers/animated-picture.ts';
import type { Size } from '#shared/render/render-types.ts';
import { MAX_ASSET_BYTES } from '../library/file-kinds.ts';
import type { DecodeFrames } from './anim-decode.ts';
import { apngInfo, apngMeta } from './apng-facts.ts';
import {
  type PackAnswer,
  type PackOptions,
  packAnimatedFile,
  packFrames,
  type RunProgram,
  randomStem,
  shrinkFilter,
} from './apng-pack.ts';
import {
  gifDelaysMs,
  imageDimensions,
  isOpaqueWebp,
  isPng,
  rasterDimensions,
  sniffImage,
} from './picture-heads.ts';
import { CONVERTED_EDGE, inScreenColours } from './upright.ts';

export interface ConvertOptions {
  ffmpegPath: string;
  run: RunProgram;
  tmpDir: string;
  /** Platform name as in Node's `process.platform`. */
  platform: string;
  maxBytes?: number;
  packTimeoutMs?: number;
  decodeFrames: DecodeFrames;
}

export type PreparedImage =
  | {
      ok: true;
      path: string;
      /** True when the file is temporary and the caller must remove it. */
      temp: boolean;
      /** True when a moving picture could only be kept as a still. */
      firstFrame: boolean;
      animated?: AnimatedMeta;
      /** Set when only the beginning could be decoded. */
      trimmed?: true;
    }
  | { ok: false; reason: string };

type Settings = ConvertOptions & { maxBytes: number };

const MAX_IMAGE_PIXELS = 50_000_000;
const RUN_TIMEOUT_MS = 60_000;
const PACK_TIMEOUT_MS = 90_000;
const SIPS = '/usr/bin/sips';
const FFMPEG_DEMUXER = { webp: 'webp_pipe', gif: 'gif' };
const LEFTOVER_NAME = /^[0-9a-f]{12}\.(png|jpg)$/;
const LEFTOVER_DIR = /^[0-9a-f]{12}-frames$/;
const LEFTOVER_AGE_MS = 10 * 60_000;

export const runToClose: RunProgram = (command, args, options) =>
  runProcess(command, args, { ...options, timeoutMs: RUN_TIMEOUT_MS, killSignal: 'SIGINT' });

/** A full disk is reported as such and not as a fault of the picture. */
export const failureOf = (error: unknown) =>
  /No space left/i.test(String(error)) ? 'unwritable' : 'unreadable';

const tooManyPixels = (size: Size | null) => size !== null && size.width * size.height > MAX_IMAGE_PIXELS;

/** Returns null when the conversion fails or takes too long. The picture then becomes a still. */
async function packWithDeadline(
  settings: Settings,
  make: (options: PackOptions) => Promise<PackAnswer>,
): Promise<PreparedImage | null> {
  const { packTimeoutMs = PACK_TIMEOUT_MS } = settings;
  const pack = await withTimeLimit(packTimeoutMs, new AbortController().signal, (signal) =>
    make({ ...settings, signal }),
  ).catch(() => null);
  if (!pack) return null;
  if ('tooLarge' in pack) return failed('too-large-converted');
  return { ok: true, path: pack.path, temp: true, firstFrame: false, animated: pack.animated };
}

/** Returns the whole file, or the reason why it can't be read. */
async function readPicture(path: string, maxBytes: number): Promise<Buffer | 'unreadable' | 'too-large'> {
  const stats = await stat(path).catch(() => null);
  if (!stats?.isFile()) return 'unreadable';
  return stats.size > maxBytes ? 'too-large' : readFile(path).catch(() => 'unreadable' as const);
}

/** Returns null for a PNG that is stored unchanged as a still. */
async function prepareApng(source: string, settings: Settings): Promise<PreparedImage | null> {
  const png = await readPicture(source, settings.maxBytes);
  if (typeof png === 'string') return null;
  const info = apngInfo(png);
  if (!info?.animated) return null;
  const animated = apngMeta(png);
  if (animated) return { ok: true, path: source, temp: false, firstFrame: false, animated };
  return packWithDeadline(settings, (options) =>
    packAnimatedFile({ ...options, source, demuxer: 'apng', delaysMs: info.delaysMs }),
  );
}

async function packWebp(webp: Buffer, settings: Settings): Promise<PreparedImage | null> {
  const decoded = await settings.decodeFrames(webp).catch(() => null);
  if (!decoded) return null;
  const packed = await packWithDeadline(settings, (options) => packFrames({ ...options, ...decoded }));
  return packed?.ok && decoded.truncated ? { ...packed, trimmed: true } : packed;
}

async function sipsSize(source: string, run: RunProgram): Promise<Size | null> {
  const { stdout } = await run(SIPS, ['-g', 'pixelWidth', '-g', 'pixelHeight', source]);
  const [width, height] = [/pixelWidth:\s*(\d+)/, /pixelHeight:\s*(\d+)/].map((line) =>
    Number(line.exec(stdout)?.[1]),
  );
  return width && height ? { width, height } : null;
}

interface Still {
  source: string;
  /** When null, macOS's own converter reads the picture. */
  demuxer: string | null;
  asJpeg: boolean;
  firstFrame: boolean;
}

async function convertStill(
  { source, demuxer, asJpeg, firstFrame }: Still,
  { ffmpegPath, run, tmpDir, maxBytes }: Settings,
): Promise<PreparedImage> {
  const path = join(tmpDir, randomStem() + (asJpeg ? '.jpg' : '.png'));
  let reason = 'unreadable';
  try {
    await mkdir(tmpDir, { recursive: true });
    if (demuxer) {
      await run(ffmpegPath, [
        ...['-v', 'error', '-y', '-f', demuxer, '-i', source, '-frames:v', '1'],
        ...['-vf', shrinkFilter(CONVERTED_EDGE), ...(asJpeg ? ['-q:v', '2'] : []), '-update', '1', path],
      ]);
    } else {
      const size = await sipsSize(source, run);
      if (tooManyPixels(size)) return failed('too-many-pixels');
      const isLarge = size !== null && Math.max(size.width, size.height) > CONVERTED_EDGE;
      await run(SIPS, [
        ...(asJpeg ? ['-s', 'format', 'jpeg', '-s', 'formatOptions', '90'] : ['-s', 'format', 'png']),
        ...(isLarge ? ['-Z', `${CONVERTED_EDGE}`] : []),
        ...[source, '--out', path],
      ]);
    }
    const bytes = await fileSize(path);
    if (bytes > maxBytes) reason = 'too-large-converted';
    else if (bytes > 0) return { ok: true, path, temp: true, firstFrame };
  } catch (error) {
    reason = failureOf(error);
  }
  await rm(path, { force: true }).catch(() => {});
  return failed(reason);
}

/** Stage and film show a still in the same colours only when it needs no colour profile. */
async function withScreenColours(still: PreparedImage, settings: Settings): Promise<PreparedImage> {
  if (!still.ok || still.animated) return still;
  const bytes = await readPicture(still.path, settings.maxBytes);
  const converted = typeof bytes === 'string' ? null : await inScreenColours(bytes).catch(() => null);
  if (!converted) return still;
  const path = join(settings.tmpDir, randomStem() + (isPng(converted) ? '.png' : '.jpg'));
  try {
    await mkdir(settings.tmpDir, { recursive: true });
    await writeFile(path, converted);
    return { ...still, path, temp: true };
  } catch (error) {
    await rm(path, { force: true }).catch(() => {});
    return failed(failureOf(error));
  } finally {
    if (still.temp) await rm(still.path, { force: true }).catch(() => {});
  }
}

/** Never throws. A file of an unknown kind is returned unchanged, and the library refuses it later. */
export async function prepareImageFile(sourcePath: string, options: ConvertOptions): Promise<PreparedImage> {
  const settings = { maxBytes: MAX_ASSET_BYTES, ...options };
  // ffmpeg could read a relative name as an option.
  return withScreenColours(await convertToOwnKind(resolve(sourcePath), settings), settings);
}

async function convertToOwnKind(source: string, settings: Settings): Promise<PreparedImage> {
  const bytes = await readPicture(source, settings.maxBytes);
  if (typeof bytes === 'string') return failed(bytes);
  // Many pictures from the web have another kind's ending.
  const { format, animated } = sniffImage(bytes);
  if (!format) {
    if (tooManyPixels(rasterDimensions(source))) return failed('too-many-pixels');
    const moving = isPng(bytes) ? await prepareApng(source, settings) : null;
    return moving ?? { ok: true, path: source, temp: false, firstFrame: false };
  }

  if (tooManyPixels(imageDimensions(bytes))) return failed('too-many-pixels');
  const isMac = settings.platform === 'darwin';

  if (format === 'heic') {
    const still = { source, demuxer: null, asJpeg: true, firstFrame: false };
    return isMac ? convertStill(still, settings) : failed('needs-mac');
  }
  const still = { source, demuxer: FFMPEG_DEMUXER[format], asJpeg: false, firstFrame: animated };
  if (format === 'gif') {
    const delaysMs = gifDelaysMs(bytes);
    if (delaysMs.length === 0) return failed('unreadable');
    const pack = (each: PackOptions) => packAnimatedFile({ ...each, source, demuxer: 'gif', delaysMs });
    return (animated ? await packWithDeadline(settings, pack) : null) ?? convertStill(still, settings);
  }
  const asJpeg = isOpaqueWebp(bytes);
  if (!animated) return convertStill({ ...still, asJpeg }, settings);
  const packed = await packWebp(bytes, settings);
  return (
    packed ?? (isMac ? convertStill({ ...still, demuxer: null, asJpeg }, settings) : failed('unreadable'))
  );
}

/** Removes files that a crash left in the conversion folder, and returns their names. Never throws. */
export async function sweepConvertLeftovers(dir: string, now = Date.now()): Promise<string[]> {
  const removed: string[] = [];
  for (const name of await readdir(dir).catch(() => [])) {
    try {
      const stats = await lstat(join(dir, name));
      const isOurs = stats.isFile()
        ? LEFTOVER_NAME.test(name)
        : stats.isDirectory() && LEFTOVER_DIR.test(name);
      if (!isOurs || now - stats.mtimeMs <= LEFTOVER_AGE_MS) continue;
      await rm(join(dir, name), { recursive: true });
      removed.push(name);
    } catch {
      // A file that can't be removed is tried again at the next start.
    }
  }
  return removed;
}
