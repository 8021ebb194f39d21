// Finds the times of known words in a speech model's output, by CTC forced alignment.
import { roundTo } from '#shared/numbers.ts';
import type { PrecisionWord, Vocabulary } from './align-types.ts';

const PUNCTUATION = /[.,!?…"'“”‘’()[\]:;]/g;
const SEPARATOR_OWNER = -1;
const NEVER = Number.NEGATIVE_INFINITY;

type TargetWord = Pick<PrecisionWord, 'text' | 'unknownChars' | 'alignedChars'>;

/** Consecutive frames with the same token. `end` is the first frame after them. */
interface TokenSpan {
  start: number;
  end: number;
  score: number;
}

export const normalizeWord = (value: unknown) =>
  String(value ?? '')
    .replace(PUNCTUATION, '')
    .trim();

/**
 * The tokens to align. `owner` gives each token's word. A word without any known character has no tokens, not even a
 * separator.
 */
export function buildTargets(wordTexts: readonly string[], vocab: Vocabulary) {
  const tokens: number[] = [];
  const owner: number[] = [];
  const words = wordTexts.map((text, index): TargetWord => {
    const chars = [...normalizeWord(text)];
    const known = chars.filter((char) => Object.hasOwn(vocab, char));
    if (known.length > 0 && tokens.length > 0 && Object.hasOwn(vocab, '|')) {
      tokens.push(vocab['|']!);
      owner.push(SEPARATOR_OWNER);
    }
    for (const char of known) {
      tokens.push(vocab[char]!);
      owner.push(index);
    }
    const unknownChars = chars.filter((char) => !Object.hasOwn(vocab, char)).join('');
    return { text, unknownChars, alignedChars: `${known.length}/${chars.length}` };
  });
  return { tokens, owner, words };
}

/** Scales the sound to a mean of 0 and a variance of 1, as the model expects. */
export function normalizeWaveform(samples: Float32Array): Float32Array {
  const mean = samples.reduce((sum, sample) => sum + sample, 0) / samples.length;
  const variance = samples.reduce((sum, sample) => sum + (sample - mean) ** 2, 0) / samples.length;
  const deviation = Math.sqrt(variance + 1e-7);
  return samples.map((sample) => (sample - mean) / deviation);
}

export function logSoftmax(logits: Float32Array, frames: number, classes: number): Float32Array {
  const logProbs = new Float32Array(frames * classes);
  for (let from = 0; from < logProbs.length; from += classes) {
    const to = from + classes;
    let largest = NEVER;
    for (let at = from; at < to; at++) largest = Math.max(largest, logits[at]!);
    let sum = 0;
    for (let at = from; at < to; at++) sum += Math.exp(logits[at]! - largest);
    const total = Math.log(sum) + largest;
    for (let at = from; at < to; at++) logProbs[at] = logits[at]! - total;
  }
  return logProbs;
}

/** The most likely token of each frame, of all sequences that spell the targets, with its log probability. */
export function forcedAlign(
  logProbs: Float32Array,
  frames: number,
  classes: number,
  targets: readonly number[],
  blank: number,
): { path: Int32Array; scores: Float32Array } {
  if (targets.length === 0) throw new Error('targets is empty');
  if (frames < targets.length) throw new Error(`frames (${frames}) < targets (${targets.length})`);
  // There is a blank before, between and after the targets.
  const states = 2 * targets.length + 1;
  const tokens = Int32Array.from({ length: states }, (_, state) =>
    state % 2 ? targets[state >> 1]! : blank,
  );
  /** For each frame and state: how many states back the best path came from. */
  const steps = new Uint8Array(frames * states);
  let last = new Float64Array(states).fill(NEVER);
  let next = new Float64Array(states);
  last[0] = logProbs[blank]!;
  last[1] = logProbs[targets[0]!]!;
  for (let frame = 1; frame < frames; frame++) {
    for (let state = 0; state < states; state++) {
      let step = state >= 1 && last[state - 1]! > last[state]! ? 1 : 0;
      // The blank between two equal targets can't be skipped, or they would merge into one.
      const maySkip = state >= 2 && state % 2 === 1 && tokens[state] !== tokens[state - 2];
      if (maySkip && last[state - 2]! > last[state - step]!) step = 2;
      next[state] = last[state - step]! + logProbs[frame * classes + tokens[state]!]!;
      steps[frame * states + state] = step;
    }
    [last, next] = [next, last];
  }

  let state = last[states - 1]! >= last[states - 2]! ? states - 1 : states - 2;
  if (!(last[state]! > NEVER)) throw new Error('alignment impossible');
  const path = new Int32Array(frames);
  const scores = new Float32Array(frames);
  for (let frame = frames - 1; frame >= 0; frame--) {
    path[frame] = tokens[state]!;
    scores[frame] = logProbs[frame * classes + tokens[state]!]!;
    state -= steps[frame * states + state]!;
  }
  return { path, scores };
}

/** Returns one span for each target, in the same order. */
export function mergeTokens(path: Int32Array, probs: Float32Array, blank: number): TokenSpan[] {
  const spans: TokenSpan[] = [];
  for (let start = 0, end = 0; start < path.length; start = end) {
    let sum = 0;
    while (path[end] === path[start]) sum += probs[end++]!;
    if (path[start] !== blank) spans.push({ start, end, score: sum / (end - start) });
  }
  return spans;
}

/** Averages over characters, so that each counts the same in a word's confidence, however many frames it covers. */
export function wordsFromSpans(
  spans: readonly TokenSpan[],
  owner: readonly number[],
  words: readonly TargetWord[],
  strideSeconds: number,
  offsetSeconds = 0,
): (TargetWord & Pick<PrecisionWord, 'start' | 'end' | 'confidence'>)[] {
  const secondsAt = (frame: number) => roundTo(frame * strideSeconds + offsetSeconds, 3);
  return words.map((word, index) => {
    const own = spans.filter((_, place) => owner[place] === index);
    if (own.length === 0) return { ...word, start: null, end: null, confidence: null };
    const confidence = roundTo(own.reduce((sum, { score }) => sum + score, 0) / own.length, 3);
    return { ...word, start: secondsAt(own[0]!.start), end: secondsAt(own.at(-1)!.end), confidence };
  });
}
