/**
 * Aligns a second camera by its sound. Microphones record a sound differently, but speech and claps begin at the same
 * moments on all of them. So the moments at which the sound gets louder are compared, and the shift at which most of
 * them match is used.
 *
 * Sounds are 16-bit mono with 8000 samples per second. Frames are 10 ms long. A lag of k frames means that frame n of
 * the source matches frame n + k of the camera.
 */
import { setImmediate as letOthersRun } from 'node:timers/promises';
import { roundTo } from '#shared/numbers.ts';
import { MIN_CONFIDENCE } from '#shared/project/editor-limits.ts';
import { createFft } from './fourier.ts';

const SAMPLE_RATE = 8000;
const FRAME_SAMPLES = 80;
const FRAME_SECONDS = FRAME_SAMPLES / SAMPLE_RATE;
const MAX_ANALYSIS_SECONDS = 600;
const MIN_FRAMES = 100;

/** If a second peak is at least this high relative to the first, as with a steady beat, the result is uncertain. */
const SECOND_PEAK_MAX_RATIO = 0.95;
/** Everything within this distance of a peak belongs to it. */
const PEAK_FRAMES = 20;

/** The smoothed loudness decides between peaks of similar height. */
const LEVEL_SMOOTH_FRAMES = 10;
const MIN_OVERLAP_FRAMES = 1000;
const LEVEL_RIVAL_SHARE = 0.7;
const LEVEL_RIVAL_SHARE_PER_FRAME = 0.9;
const LEVEL_MIN_R = 0.5;
const LEVEL_MIN_MARGIN = 0.03;
const LEVEL_MIN_ERROR_RATIO = 1.25;
const OVERLAP_RIVAL_SHARE = 0.9;
const OVERLAP_LEVEL_MARGIN = 0.025;

export interface MulticamOffset {
  /** Whether the offset can be used. */
  ok: boolean;
  /** Time in the camera's recording minus time in the source, in seconds. */
  offset: number;
  confidence: number;
  /** Set when there is a clear match but another one is as good. */
  unsure?: true;
}

/** Returns the arguments with which ffmpeg writes the sound for the comparison to standard output. */
export function buildPcmArgs(path: string): string[] {
  return [
    ...['-v', 'error', '-t', String(MAX_ANALYSIS_SECONDS), '-i', path, '-map', '0:a:0'],
    // A sound track that starts after its picture stays in sync.
    ...['-af', `aresample=${SAMPLE_RATE}:async=1:first_pts=0`, '-ac', '1', '-f', 's16le', 'pipe:1'],
  ];
}

/** The work is done in steps, because ten minutes of sound take a tenth of a second. */
export async function estimateOffset(
  sourceSound: Uint8Array,
  cameraSound: Uint8Array,
): Promise<MulticamOffset> {
  const source = levelsOf(sourceSound);
  await letOthersRun();
  const camera = levelsOf(cameraSound);
  await letOthersRun();
  if (Math.min(source.length, camera.length) < MIN_FRAMES) return { ok: false, offset: 0, confidence: 0 };

  const match = await correlate(onsetsOf(source), onsetsOf(camera));
  const offset = roundTo(match.refined * FRAME_SECONDS, 3);
  const confidence = roundTo(match.confidence, 1);
  if (match.confidence < MIN_CONFIDENCE) return { ok: false, offset, confidence };

  const levels: Levels = { source: smooth(source), camera: smooth(camera) };
  const isSure =
    match.second.ratio >= SECOND_PEAK_MAX_RATIO
      ? levelsFavourBest(match, levels)
      : !overlapFavouredBest(match, levels);
  if (isSure) return { ok: true, offset, confidence };
  return { ok: false, unsure: true, offset, confidence };
}

// ---- Curves -----------------------------------------------------------------------------------------------

/** Returns decibels. */
function levelsOf(sound: Uint8Array): Float64Array {
  const aligned = sound.byteOffset % 2 === 0 ? sound : new Uint8Array(sound);
  const samples = new Int16Array(aligned.buffer, aligned.byteOffset, sound.length >> 1);
  return Float64Array.from({ length: Math.floor(samples.length / FRAME_SAMPLES) }, (_, frame) => {
    let squares = 0;
    for (let at = frame * FRAME_SAMPLES, end = at + FRAME_SAMPLES; at < end; at++)
      squares += samples[at]! ** 2;
    return 10 * Math.log10(squares / FRAME_SAMPLES / 32768 ** 2 + 1e-9);
  });
}

/** Returns how much louder each frame is than the previous one, shifted to a mean of 0. */
function onsetsOf(levels: Float64Array): Float64Array {
  const rises = levels.map((level, frame) => (frame > 0 ? Math.max(0, level - levels[frame - 1]!) : 0));
  const mean = rises.reduce((sum, rise) => sum + rise, 0) / rises.length;
  return rises.map((rise) => rise - mean);
}

/** Each frame becomes the mean of itself and the frames directly before it. */
function smooth(levels: Float64Array): Float64Array {
  return levels.map((_, frame) => {
    const from = Math.max(0, frame - LEVEL_SMOOTH_FRAMES + 1);
    let sum = 0;
    for (let at = from; at <= frame; at++) sum += levels[at]!;
    return sum / (frame - from + 1);
  });
}

// ---- The best lag -----------------------------------------------------------------------------------------

interface Match {
  /** Returns the height at a lag, or 0 outside the range. */
  at(lag: number): number;
  lowest: number;
  highest: number;
  mean: number;
  best: number;
  /** The best lag with fractions of a frame. */
  refined: number;
  confidence: number;
  /** The highest peak away from the best one, and its height relative to the best. */
  second: { lag: number | null; ratio: number };
  /** Returns how many frames both sounds share. */
  overlap(lag: number): number;
}

async function correlate(source: Float64Array, camera: Float64Array): Promise<Match> {
  const lowest = 1 - source.length;
  const highest = camera.length - 1;
  const heights = await correlation(source, camera);
  await letOthersRun();
  const at = (lag: number) => heights[lag < 0 ? lag + heights.length : lag]!;

  let best = lowest;
  let sum = 0;
  let squares = 0;
  for (let lag = lowest; lag <= highest; lag++) {
    const height = at(lag);
    if (height > at(best)) best = lag;
    sum += height;
    squares += height * height;
  }
  const count = highest - lowest + 1;
  const mean = sum / count;
  const deviation = Math.sqrt(Math.max(1e-12, squares / count - mean * mean));
  const top = at(best) - mean;

  let second: number | null = null;
  for (let lag = lowest; lag <= highest; lag++) {
    if (isApart(lag, best) && (second === null || at(lag) > at(second))) second = lag;
  }
  const ratio = top <= 0 ? 1 : second === null ? 0 : (at(second) - mean) / top;
  return {
    at,
    lowest,
    highest,
    mean,
    best,
    refined: best + summitShift(at(best - 1), at(best), at(best + 1)),
    confidence: top / deviation,
    second: { lag: second, ratio },
    overlap: (lag) => Math.min(source.length, camera.length - lag) - Math.max(0, -lag),
  };
}

const isApart = (lag: number, other: number) => Math.abs(lag - other) > PEAK_FRAMES;

/** Returns where the peak of the parabola through three neighbours lies, relative to the middle one. */
function summitShift(left: number, middle: number, right: number): number {
  const bend = left - 2 * middle + right;
  return bend < 0 ? Math.min(0.5, Math.max(-0.5, (0.5 * (left - right)) / bend)) : 0;
}

/** Computes the sum of source[n] × camera[n + lag] for every lag. Negative lags are at the end of the array. */
async function correlation(source: Float64Array, camera: Float64Array): Promise<Float64Array> {
  const size = 2 ** Math.ceil(Math.log2(source.length + camera.length));
  const re = new Float64Array(size);
  const im = new Float64Array(size);
  re.set(source);
  im.set(camera);
  const transform = createFft(re.length);
  transform(re, im);
  await letOthersRun();
  // Both curves are real, so a single transform is enough for both. Each is recovered from a value and its mirror
  // image.
  const productRe = new Float64Array(size);
  const productIm = new Float64Array(size);
  for (let at = 0; at < size; at++) {
    const mirror = (size - at) % size;
    const sourceRe = re[at]! + re[mirror]!;
    const sourceIm = im[at]! - im[mirror]!;
    const cameraRe = im[at]! + im[mirror]!;
    const cameraIm = re[mirror]! - re[at]!;
    productRe[at] = sourceRe * cameraRe + sourceIm * cameraIm;
    productIm[at] = sourceRe * cameraIm - sourceIm * cameraRe;
  }
  transform(productRe, productIm, true);
  return productRe.map((value) => value / size / 4);
}

// ---- Doubts -----------------------------------------------------------------------------------------------

interface Levels {
  source: Float64Array;
  camera: Float64Array;
}

/**
 * Returns lags that are at least as high as the floor and not exceeded by a neighbour. Of equal neighbours, the first
 * is returned.
 */
function peaksAbove({ lowest, highest }: Match, heightOf: (lag: number) => number, floor: number): number[] {
  const peaks: number[] = [];
  for (let lag = lowest; lag <= highest; lag++) {
    const height = heightOf(lag);
    if (!(height >= floor) || height === Number.NEGATIVE_INFINITY) continue;
    let isBeaten = false;
    const end = Math.min(highest, lag + PEAK_FRAMES);
    for (let near = Math.max(lowest, lag - PEAK_FRAMES); near <= end && !isBeaten; near++) {
      const other = heightOf(near);
      isBeaten = other > height || (other === height && near < lag);
    }
    if (!isBeaten) peaks.push(lag);
  }
  return peaks;
}

/**
 * Returns how similarly both sounds get louder and quieter at a lag, from -1 to 1, over the source frames from `first`
 * to `end`.
 */
function levelMatch(
  { source, camera }: Levels,
  lag: number,
  first = 0,
  end = source.length,
): { r: number; frames: number } {
  const from = Math.max(0, -lag, first);
  const to = Math.min(source.length, camera.length - lag, end);
  const frames = Math.max(0, to - from);
  if (frames < 2) return { r: Number.NaN, frames };
  let [x, y, xx, yy, xy] = [0, 0, 0, 0, 0];
  for (let at = from; at < to; at++) {
    const one = source[at]!;
    const other = camera[at + lag]!;
    x += one;
    y += other;
    xx += one * one;
    yy += other * other;
    xy += one * other;
  }
  const spread = (xx - (x * x) / frames) * (yy - (y * y) / frames);
  return { r: (xy - (x * y) / frames) / Math.sqrt(Math.max(1e-12, spread)), frames };
}

/** Whether the loudness clearly prefers the best lag to all others of similar height. */
function levelsFavourBest(match: Match, levels: Levels): boolean {
  const { at, best, mean, overlap, second } = match;
  const perFrame = (lag: number) =>
    overlap(lag) >= MIN_OVERLAP_FRAMES ? at(lag) / overlap(lag) : Number.NEGATIVE_INFINITY;
  const rivals = new Set([
    ...peaksAbove(match, at, mean + LEVEL_RIVAL_SHARE * (at(best) - mean)),
    ...(overlap(best) >= MIN_OVERLAP_FRAMES
      ? peaksAbove(match, perFrame, LEVEL_RIVAL_SHARE_PER_FRAME * perFrame(best))
      : []),
    ...(second.lag === null ? [] : [second.lag]),
  ]);
  const { r, frames } = levelMatch(levels, best);
  if (frames < MIN_OVERLAP_FRAMES || !(r >= LEVEL_MIN_R)) return false;

  return [...rivals].every((lag) => {
    if (!isApart(lag, best)) return true;
    const rival = levelMatch(levels, lag).r;
    return r - rival >= LEVEL_MIN_MARGIN && (1 - rival) / Math.max(1e-9, 1 - r) >= LEVEL_MIN_ERROR_RATIO;
  });
}

/** Whether the best lag may only have won because the sounds overlap more there than at a lag that fits better. */
function overlapFavouredBest(match: Match, levels: Levels): boolean {
  const { at, best, overlap } = match;
  const top = at(best) / overlap(best);
  if (!(top > 0)) return false;
  const perFrame = (lag: number) =>
    overlap(lag) >= MIN_OVERLAP_FRAMES && overlap(lag) < overlap(best)
      ? at(lag) / overlap(lag)
      : Number.NEGATIVE_INFINITY;
  return peaksAbove(match, perFrame, OVERLAP_RIVAL_SHARE * top).some((lag) => {
    if (!isApart(lag, best)) return false;
    // Uses the same part of the camera's sound as at the best lag.
    const first = Math.max(0, lag) - best;
    const end = Math.min(levels.camera.length, levels.source.length + lag) - best;
    const there = levelMatch(levels, best, first, end);
    if (there.frames < MIN_OVERLAP_FRAMES) return false;
    const lead = levelMatch(levels, lag).r - there.r;
    return Number.isNaN(lead) || lead >= OVERLAP_LEVEL_MARGIN;
  });
}
