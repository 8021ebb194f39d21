// Divides speech into short chunks that probably belong to one person, and keeps those that are loud and voiced.
import { roundTo } from '#shared/numbers.ts';
import { inMilliseconds, lengthOf, mergeRanges, type Range, SLACK } from './ranges.ts';
import { quantile } from './vectors.ts';
import { SAMPLE_RATE } from './voice-print.ts';

/** The reference level is the one below which this share of the frames lies. */
const LOUD_SHARE = 0.9;
const PAUSE_BELOW_DB = 25;
const LOUD_RANGE_DB = 20;

// Seconds.
const PAUSE_MIN = 0.15;
const MIN_WORD = 0.05;
const JOIN_GAP = 0.2;
const MIN_CHUNK = 0.6;
const MAX_FOLD_GAP = 1;
const MAX_CHUNK = 2.5;

// Samples.
const PAUSE_FRAME = 320;
const FRAME = 512;
const HOP = 160;
const PITCH_LAGS = { least: Math.floor(SAMPLE_RATE / 400), most: Math.floor(SAMPLE_RATE / 60) };

const MIN_FRAMES = 6;
const VOICED_MIN = 0.3;
const PITCH_MIN_SHARE = 0.45;

export const samplesOf = (samples: Float32Array, { from, to }: Range) =>
  samples.subarray(Math.max(0, roundTo(from * SAMPLE_RATE)), roundTo(to * SAMPLE_RATE));

function correlation(frame: Float32Array, lag: number): number {
  let sum = 0;
  for (let at = lag; at < frame.length; at++) sum += frame[at]! * frame[at - lag]!;
  return sum;
}

const levelOf = (frame: Float32Array) => 10 * Math.log10(correlation(frame, 0) / frame.length + 1e-12);

function framesOf(samples: Float32Array, size: number): Float32Array[] {
  const frames: Float32Array[] = [];
  for (let at = 0; at + size <= samples.length; at += HOP) frames.push(samples.subarray(at, at + size));
  return frames;
}

function hasPitch(frame: Float32Array): boolean {
  const least = PITCH_MIN_SHARE * correlation(frame, 0);
  for (let lag = PITCH_LAGS.least; lag <= PITCH_LAGS.most; lag++)
    if (correlation(frame, lag) > least) return true;
  return false;
}

function quietRuns(samples: Float32Array): Range[] {
  const levels = framesOf(samples, PAUSE_FRAME).map(levelOf);
  const threshold = (quantile(levels, LOUD_SHARE) ?? 0) - PAUSE_BELOW_DB;
  const runs: Range[] = [];
  for (const [index, level] of levels.entries()) {
    if (level >= threshold) continue;
    const centre = (index * HOP + PAUSE_FRAME / 2) / SAMPLE_RATE;
    if (levels[index - 1]! < threshold) runs.at(-1)!.to = centre;
    else runs.push({ from: centre, to: centre });
  }
  return runs.filter((run) => lengthOf(run) >= PAUSE_MIN - SLACK).map(inMilliseconds);
}

/** Splits words at pauses, because a word's times may include a pause after which somebody else speaks. */
function wordsBetweenPauses(words: readonly Range[], runs: readonly Range[]): Range[] {
  return words
    .flatMap(({ from, to }) => {
      const inside = runs.filter((run) => run.to > from && run.from < to);
      const ends = [...inside.map((run) => run.from), to];
      return [from, ...inside.map((run) => run.to)].map((start, index) => ({
        from: start,
        to: ends[index]!,
      }));
    })
    .filter((part) => lengthOf(part) >= MIN_WORD - SLACK);
}

export function chunksOf(words: readonly Range[]): Range[] {
  const chunks = mergeRanges(words, JOIN_GAP + SLACK);
  const isShort = (chunk: Range) => lengthOf(chunk) < MIN_CHUNK - SLACK;
  for (let at = chunks.findIndex(isShort); at >= 0; at = chunks.findIndex(isShort)) {
    const [before, short, after] = [chunks[at - 1], chunks[at]!, chunks[at + 1]];
    const gapBefore = before ? short.from - before.to : Number.POSITIVE_INFINITY;
    const gapAfter = after ? after.from - short.to : Number.POSITIVE_INFINITY;
    chunks.splice(at, 1);
    if (Math.min(gapBefore, gapAfter) > MAX_FOLD_GAP + SLACK) continue;
    if (gapBefore <= gapAfter) before!.to = short.to;
    else after!.from = short.from;
  }
  return chunks.flatMap((chunk) => {
    const count = Math.max(1, roundTo(lengthOf(chunk) / MAX_CHUNK));
    const edge = (index: number) => chunk.from + (index * lengthOf(chunk)) / count;
    return Array.from({ length: count }, (_, index) =>
      inMilliseconds({ from: edge(index), to: edge(index + 1) }),
    );
  });
}

/** The times of words and chunks count from the first sample. */
export function voicedChunks(words: readonly Range[], samples: Float32Array): Range[] {
  const chunks = chunksOf(wordsBetweenPauses(words, quietRuns(samples)));
  const frames = chunks.map((chunk) => framesOf(samplesOf(samples, chunk), FRAME));
  const threshold = (quantile(frames.flat().map(levelOf), LOUD_SHARE) ?? 0) - LOUD_RANGE_DB;
  return chunks.filter((_, index) => {
    const loud = frames[index]!.filter((frame) => levelOf(frame) > threshold);
    // Measuring the pitch is slow, so only every third frame is tested.
    const tried = loud.filter((_, at) => at % 3 === 0);
    return loud.length >= MIN_FRAMES && tried.filter(hasPitch).length >= VOICED_MIN * tried.length;
  });
}
