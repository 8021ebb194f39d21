/**
 * Finds black bars inside a source's picture. Only areas that stay black throughout count, since a dark scene is no
 * bar.
 */

import type { Box } from '#geometry/crop-framing.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp, decimalText, roundTo } from '#shared/numbers.ts';
import type { SourceCrop } from '#shared/project/project-types.ts';
import type { Size } from '#shared/render/render-types.ts';

const BAR_MIN = 0.03;
const STABLE_SHARE = 0.8;
const MIN_AREA = 0.35;
const MIN_SAMPLES = 5;
const MIN_KEY_SAMPLES = 12;
export const BARS_MAX_SECONDS = 180;

/** The limit for black is a share, because its absolute value differs in 10-bit video. */
const CROPDETECT = 'cropdetect=limit=0.095:round=2:skip=0:reset=1,metadata=print:file=-';

interface BarsScan {
  sourcePath: string;
  from: SourceSeconds;
  to: SourceSeconds;
}

function cropdetectArgs({ sourcePath, from, to }: BarsScan, keyframes: boolean): string[] {
  const length = clamp(to - from, 1, BARS_MAX_SECONDS);
  // A short clip needs a higher sampling rate. Otherwise it would have too few samples to detect bars.
  const rate = Math.ceil((MIN_SAMPLES + 1) / length);
  return [
    ...['-v', 'error', '-ss', decimalText(roundTo(from, 3)), '-t', decimalText(roundTo(length, 3))],
    ...(keyframes ? ['-skip_frame', 'nokey'] : []),
    ...['-i', sourcePath, '-map', '0:v:0', '-vf', keyframes ? CROPDETECT : `fps=${rate},${CROPDETECT}`],
    ...['-f', 'null', '-'],
  ];
}

/** Returns pixels. A very dark frame is reported with negative sizes and skipped. */
function parseCropdetect(text: string): Box[] {
  const boxes: Box[] = [];
  let box: Partial<Box> = {};
  for (const [, key, value] of text.matchAll(/lavfi\.cropdetect\.([whxy])=(-?\d+)/g)) {
    box[key as keyof Box] = Number(value);
    if (Object.keys(box).length < 4) continue;
    boxes.push(box as Box);
    box = {};
  }
  return boxes.filter(({ x, y, w, h }) => w > 0 && h > 0 && x >= 0 && y >= 0);
}

type Extent = [offset: number, size: number];

/** Converts pixels to shares of the side. */
function stableAxis(extents: readonly Extent[], side: number): Extent {
  const names = extents.map(String);
  const holdsIn = (name: string, part: string[]) =>
    part.filter((each) => each === name).length > STABLE_SHARE * part.length;
  const thirds = [0, 1, 2].map((third) =>
    names.slice(Math.floor((names.length * third) / 3), Math.floor((names.length * (third + 1)) / 3)),
  );
  const stable = [...new Set(names)].find((name) => thirds.every((part) => holdsIn(name, part)));
  const [offset, size] = extents[names.indexOf(stable ?? '')] ?? [0, side];
  const hasBars = offset + size <= side && Math.max(offset, side - offset - size) / side > BAR_MIN;
  return hasBars ? [roundTo(offset / side, 6), roundTo(size / side, 6)] : [0, 1];
}

export function stableCrop(boxes: readonly Box[], { width, height }: Size): SourceCrop | null {
  if (boxes.length < MIN_SAMPLES) return null;
  const [x, w] = stableAxis(
    boxes.map((box) => [box.x, box.w]),
    width,
  );
  const [y, h] = stableAxis(
    boxes.map((box) => [box.y, box.h]),
    height,
  );
  return (w === 1 && h === 1) || w * h < MIN_AREA ? null : { x, y, w, h };
}

/**
 * `run` returns ffmpeg's standard output. Only key frames are read first, which is fast and enough unless they are
 * rare.
 */
export async function detectBars(
  scan: BarsScan,
  size: Size,
  run: (args: string[]) => Promise<string>,
): Promise<SourceCrop | null> {
  const boxesOf = async (keyframes: boolean) => parseCropdetect(await run(cropdetectArgs(scan, keyframes)));
  const keyBoxes = await boxesOf(true);
  return stableCrop(keyBoxes.length >= MIN_KEY_SAMPLES ? keyBoxes : await boxesOf(false), size);
}
