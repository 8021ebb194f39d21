// A clip as the server's writer gets to see it.
import { type CopyLine, MAX_COPY_LINE_CHARS, MAX_COPY_LINES, MAX_COPY_TEXT } from '#shared/copy-types.ts';
import { cutLength, cutRate } from '#shared/project/cuts/cut-times.ts';
import { type Clip, clipSpeed, roundSeconds, type Segment } from '#shared/project/project-types.ts';
import { scriptOf } from '../music/music-choice.ts';

export const copyTextOf = (clip: Clip) => scriptOf(clip).slice(0, MAX_COPY_TEXT);

const linesOf = ({ captions }: Segment, start: number, rate: number): CopyLine[] =>
  captions
    .filter(({ excluded, text }) => !excluded && text.trim() !== '')
    .map(({ text, fromSeconds }) => ({
      at: roundSeconds(start + fromSeconds / rate),
      text: text.slice(0, MAX_COPY_LINE_CHARS),
    }));

/**
 * Cuts a clip's lines down to what one request holds. The lines that are sent are spread evenly over the whole clip.
 */
const thinned = (lines: CopyLine[]) =>
  lines.filter((_, at) => at % Math.ceil(lines.length / MAX_COPY_LINES) === 0);

/** The clip's lines with times in seconds of the source. */
export const sourceLines = ({ segments }: Clip) =>
  thinned(segments.flatMap((cut) => linesOf(cut, cut.sourceStart, 1)));

/** The clip's lines with times in joined seconds, the clock that layers use. */
export function joinedLines(clip: Clip): CopyLine[] {
  const speed = clipSpeed(clip);
  let end = 0;
  return thinned(
    clip.segments.flatMap((cut) => {
      const start = end;
      end += cutLength(cut, speed);
      return linesOf(cut, start, cutRate(cut, speed));
    }),
  );
}
