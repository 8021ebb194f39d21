/**
 * Computes facts from statistics, small grey pictures and the results of detectors. Invalid input gives neutral values.
 */
import type { Box } from '#geometry/crop-framing.ts';
import { clamp, median, roundTo } from '#shared/numbers.ts';
import type { Point } from '#shared/render/caption-types.ts';
import type { FaceSample } from '#vision/detect/face-sample.ts';
import { type PhotoLook, ZERO_HASH } from '../../photo-stage/plan/photo-look.ts';

/** Length of the vector (128, 128), which is the largest saturation. */
const SAT_FULL = 181;
const NO_TONE = { u: 0, v: 0, sat: 0.3 };
export const SHARP_SIDE = 64;
/** Variance of the Laplacian at which a picture counts as fully sharp. */
const SHARP_FULL = 1500;
const PERSON_ON = 128;
const PERSON_MIN_SHARE = 0.01;
/** Difference in brightness between two frames that counts as the strongest motion. */
const MOTION_FULL = 64;
const CUT_SPAN = 8;
const CUT_RATIO = 4;
/** Smaller changes are camera shake in an almost still clip and no scene changes. */
const CUT_FLOOR = 0.1;

const share = (value: number, decimals = 4) => roundTo(clamp(value, 0, 1), decimals);

function statistics(log: string, name: string): number[] {
  const found = log.matchAll(new RegExp(`lavfi\\.signalstats\\.${name}=([\\d.]+(?:e-\\d+)?)`, 'g'));
  return Array.from(found, ([, value]) => Number(value)).filter(Number.isFinite);
}

export function lumaOf(log: string): number {
  const [luma] = statistics(log, 'YAVG');
  return luma === undefined ? 0.5 : share(luma / 255);
}

export function toneOf(log: string): PhotoLook['tone'] {
  const [u, v, sat] = ['UAVG', 'VAVG', 'SATAVG'].map((name) => statistics(log, name)[0]);
  if (u === undefined || v === undefined || sat === undefined) return { ...NO_TONE };
  const chroma = (value: number) => roundTo(clamp((value - 128) / 255, -0.5, 0.5), 3);
  return { u: chroma(u), v: chroma(v), sat: share(sat / SAT_FULL, 3) };
}

export const motionSeries = (log: string) =>
  statistics(log, 'YDIF').map((value) => share(value / MOTION_FULL));

/** Returns the seconds at which a value differs strongly from its neighbours. */
export function sceneCuts(series: readonly number[], fps: number): number[] {
  return series.flatMap((value, at) => {
    const around = [
      ...series.slice(Math.max(0, at - CUT_SPAN), at),
      ...series.slice(at + 1, at + 1 + CUT_SPAN),
    ];
    const isCut = around.length > 0 && value >= CUT_FLOOR && value > CUT_RATIO * median(around);
    return isCut ? [roundTo(at / fps, 3)] : [];
  });
}

export function sharpnessOf(grey: Uint8Array): number {
  if (grey.length < SHARP_SIDE ** 2) return 0;
  let [sum, squares] = [0, 0];
  for (let row = 1; row < SHARP_SIDE - 1; row += 1) {
    for (let at = row * SHARP_SIDE + 1; at < (row + 1) * SHARP_SIDE - 1; at += 1) {
      const edge =
        4 * grey[at]! - grey[at - 1]! - grey[at + 1]! - grey[at - SHARP_SIDE]! - grey[at + SHARP_SIDE]!;
      sum += edge;
      squares += edge ** 2;
    }
  }
  const count = (SHARP_SIDE - 2) ** 2;
  return share((squares / count - (sum / count) ** 2) / SHARP_FULL);
}

/** Computes a hash from a picture of 9×8 pixels: one bit for each pixel that is brighter than the one to its right. */
export function dhashOf(grey: Uint8Array): string {
  if (grey.length < 72) return ZERO_HASH;
  const rows = Buffer.alloc(8).map((_, row) => {
    let bits = 0;
    for (let at = 9 * row; at < 9 * row + 8; at += 1) bits = 2 * bits + Number(grey[at]! > grey[at + 1]!);
    return bits;
  });
  return Buffer.from(rows).toString('hex');
}

/** Returns the parts of the boxes that lie inside the picture. */
export function facesOf(answer: FaceSample | null | undefined): Box[] {
  return (answer?.faces ?? []).flatMap(({ x, y, w, h }) => {
    if (![x, y, w, h].every(Number.isFinite)) return [];
    const [left, top] = [clamp(x, 0, 1), clamp(y, 0, 1)];
    const [width, height] = [clamp(x + w, 0, 1) - left, clamp(y + h, 0, 1) - top];
    return width > 0 && height > 0
      ? [{ x: share(left), y: share(top), w: share(width), h: share(height) }]
      : [];
  });
}

/** Returns the centre of gravity of the person's mask. */
export function personOf(mask: Uint8Array | null, width: number, height: number): Point | null {
  const pixels = width * height;
  if (!mask || !(width > 0 && height > 0) || mask.length < pixels) return null;
  let [count, weight, across, down] = [0, 0, 0, 0];
  for (let at = 0; at < pixels; at += 1) {
    const value = mask[at]!;
    if (value < PERSON_ON) continue;
    count += 1;
    weight += value;
    across += value * ((at % width) + 0.5);
    down += value * (Math.floor(at / width) + 0.5);
  }
  if (count < PERSON_MIN_SHARE * pixels) return null;
  return { x: share(across / weight / width), y: share(down / weight / height) };
}
