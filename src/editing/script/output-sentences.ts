// The transcript's sentences where a clip plays them.
import type { TimedLine } from './caption-lines.ts';
import { endsWithMark } from './speech.ts';

/** After so many silent seconds a sentence begins anew, whatever came before. */
const HEAD_PAUSE = 0.6;

interface OutputPiece {
  /** Seconds of the clip. */
  from: number;
  sourceStart: number;
  sourceEnd: number;
  rate: number;
  skip?: boolean;
}

/** `head`: it doesn't carry on the sentence before it. One that two pieces show is listed twice. */
export function outputSentenceLines(
  pieces: readonly OutputPiece[],
  sentences: readonly TimedLine[],
): (TimedLine & { head: boolean })[] {
  return sentences
    .filter(({ start, end }) => Number.isFinite(start) && Number.isFinite(end))
    .flatMap(({ start, end, text }, place, timed) => {
      const before = timed[place - 1];
      const head = !before || endsWithMark(before.text) || start - before.end >= HEAD_PAUSE;
      return pieces
        .filter(({ skip, sourceStart, sourceEnd }) => !skip && sourceStart <= start && start < sourceEnd)
        .map(({ from, sourceStart, sourceEnd, rate }) => ({
          start: from + (start - sourceStart) / rate,
          end: from + (Math.min(end, sourceEnd) - sourceStart) / rate,
          head,
          text,
        }));
    })
    .sort((one, other) => one.start - other.start);
}
