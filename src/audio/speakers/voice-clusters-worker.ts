// Separates the two voices in a source's ranges. The process then waits until it is ended.
import { loadModel } from '#kit/models/serve-model.ts';
import { serveOnce } from '#kit/process/ask-worker-once.ts';
import { captureProcessOutput } from '#kit/process/run-process.ts';
import { decimalText, roundTo } from '#shared/numbers.ts';
import { lengthOf, type Range, type TimedWord } from './ranges.ts';
import { localVoices } from './voice-clusters.ts';
import { embedderFrom, SAMPLE_RATE } from './voice-print.ts';

/**
 * Times in `ranges` and `words` are both seconds in the source, because they are subtracted from
 * each other later.
 */
export interface VoiceClustersJob {
  sourcePath: string;
  ranges: Range[];
  words: TimedWord[];
  ffmpegPath: string;
  modelPath: string;
}

serveOnce(async ({ sourcePath, ranges, words, ffmpegPath, modelPath }: VoiceClustersJob) => {
  const model = await loadModel(modelPath).catch(() => {
    // Every failure to load the model ends in this one text, whatever its cause.
    throw new Error('model-open');
  });
  async function soundOf(range: Range): Promise<Float32Array> {
    // With `-ss` before `-i`, the output starts at the range, so sample 0 is `range.from`.
    const bytes = await captureProcessOutput(ffmpegPath, [
      ...['-v', 'error', '-ss', decimalText(range.from), '-t', decimalText(roundTo(lengthOf(range), 3))],
      // A sound that starts late stays in sync.
      ...['-i', sourcePath, '-map', '0:a:0', '-af', 'aresample=async=1:first_pts=0'],
      ...['-ac', '1', '-ar', String(SAMPLE_RATE), '-f', 'f32le', 'pipe:1'],
    ]);
    // The copy starts at offset 0 of its own buffer, as four-byte floats need an aligned start.
    // The shift drops an incomplete last sample: 10 bytes give 2.
    return new Float32Array(new Uint8Array(bytes).buffer, 0, bytes.length >> 2);
  }
  return localVoices({ ranges, words, soundOf, embed: embedderFrom(model) });
});
