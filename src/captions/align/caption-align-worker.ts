// Aligns the words of one job. The process ends after it, which returns the model's memory to the system. It writes no
// files.
import { availableParallelism } from 'node:os';
import { loadModel, type Model, serveModel } from '#kit/models/serve-model.ts';
import { captureProcessOutput } from '#kit/process/run-process.ts';
import { clamp, decimalText, roundTo } from '#shared/numbers.ts';
import type { SourceSpan } from '#shared/project/project-types.ts';
import type { AlignJob, AlignResult, JobWord, PrecisionWord, Vocabulary } from './align-types.ts';
import {
  buildTargets,
  forcedAlign,
  logSoftmax,
  mergeTokens,
  normalizeWaveform,
  wordsFromSpans,
} from './caption-align-core.ts';

/**
 * Used for ffmpeg's output, the sample count and the conversion back to seconds, so all three have
 * to agree.
 */
const SAMPLE_RATE = 16_000;
const MAX_THREADS = 8;
/** A word belongs to a range when its estimated start lies in the range or at most this far outside. */
const REACH_SECONDS = 1;

async function extractPcm({ ffmpegPath, mediaPath }: AlignJob, { start, end }: SourceSpan) {
  // The minimum keeps the length positive even for an empty or reversed span.
  const seconds = Math.max(0.1, roundTo(end - start, 3));
  const bytes = await captureProcessOutput(ffmpegPath, [
    ...['-hide_banner', '-loglevel', 'error', '-ss', decimalText(start), '-t', decimalText(seconds)],
    // Sound that starts later than the picture is filled up with silence, since all words would be too early otherwise.
    ...['-i', mediaPath, '-map', '0:a:0', '-af', 'aresample=async=1:first_pts=0'],
    ...['-ac', '1', '-ar', String(SAMPLE_RATE), '-f', 'f32le', '-'],
  ]);
  // Four bytes make one sample, and an incomplete last one is dropped. A span of 2.5 s gives at
  // most 40000 samples, fewer if the source ends earlier.
  const length = Math.min(bytes.length >> 2, Math.round(seconds * SAMPLE_RATE));
  return Float32Array.from({ length }, (_, place) => bytes.readFloatLE(place * 4));
}

/**
 * Returns one entry per spoken word in the same order, which the caller relies on to pair them by
 * position.
 */
async function alignRange(
  model: Model,
  samples: Float32Array,
  rangeStart: number,
  spoken: readonly JobWord[],
  vocab: Vocabulary,
) {
  const { logits } = await model.run({
    input_values: { data: normalizeWaveform(samples), dims: [1, samples.length] },
  });
  const [, frames = 0, classes = 0] = logits!.dims;
  const needed = Math.max(...Object.values(vocab)) + 1;
  // The output is one flat array, so an id beyond the classes would silently read a value of the
  // next frame.
  if (classes < needed) throw new Error(`the model has ${classes} classes, its vocabulary ${needed}`);
  const { tokens, owner, words } = buildTargets(
    spoken.map(({ text }) => text),
    vocab,
  );
  // forcedAlign throws on empty targets. Without spans every word gets null times, and the stride
  // of 0 is never used.
  if (tokens.length === 0) return wordsFromSpans([], owner, words, 0);
  const blank = vocab['[PAD]']!;
  const logProbs = logSoftmax(logits!.data, frames, classes);
  const { path, scores } = forcedAlign(logProbs, frames, classes, tokens, blank);
  // Turns log probabilities into plain ones, so a word's confidence lies between 0 and 1.
  const spans = mergeTokens(path, scores.map(Math.exp), blank);
  // The stride comes from the samples really read. For example, 40000 samples in 125 frames give
  // 0.02 s per frame, so frame 50 of a range starting at 4 lies at 5 s.
  return wordsFromSpans(spans, owner, words, samples.length / SAMPLE_RATE / frames, rangeStart);
}

async function run(job: AlignJob): Promise<AlignResult> {
  const threads = clamp(availableParallelism(), 1, MAX_THREADS);
  const model = await loadModel(job.modelPath, threads, { reservesMemory: false });
  const words: PrecisionWord[] = [];
  for (const [rangeIndex, range] of job.ranges.entries()) {
    // A word near two ranges is aligned in both and appears twice in the result, told apart by
    // `rangeIndex`.
    const spoken = job.words.filter(
      ({ start }) => start >= range.start - REACH_SECONDS && start <= range.end + REACH_SECONDS,
    );
    // Skips the range before any sound is decoded for it.
    if (spoken.length === 0) continue;
    const aligned = await alignRange(model, await extractPcm(job, range), range.start, spoken, job.vocab);
    for (const [place, { text, captionId, wordIndex, start: sourceStart }] of spoken.entries()) {
      const { start, end, confidence, unknownChars, alignedChars } = aligned[place]!;
      words.push({
        text,
        captionId,
        wordIndex,
        sourceStart,
        start,
        end,
        confidence,
        unknownChars,
        alignedChars,
        rangeIndex,
      });
    }
  }
  // Node reports maxRSS in kilobytes.
  return { words, peakRssMb: Math.round(process.resourceUsage().maxRSS / 1024) };
}

const calls = { run };
/**
 * Importers should take only this type, because loading the module as a value would start serving.
 */
export type AlignCalls = typeof calls;

serveModel(calls);
