// Reads a subtitle file that the user provides instead of having the speech transcribed.
import type { SourceSeconds } from '#shared/clocks.ts';
import { roundSeconds } from '#shared/project/project-types.ts';
import { plainSubtitle } from '#shared/subtitle-text.ts';

export interface SubtitleCue {
  start: SourceSeconds;
  end: SourceSeconds;
  text: string;
}

const CLOCK = String.raw`(?:(\d+):)?(\d{1,2}):(\d{2})(?:[,.](\d{1,3}))?`;
const TIMING = new RegExp(String.raw`^\s*${CLOCK}\s*-->\s*${CLOCK}`);

function secondsOf([hours = '0', minutes = '0', seconds = '0', fraction = '0']: string[]): SourceSeconds {
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) + Number(`0.${fraction}`);
}

/**
 * Returns what is said in the lines between two timings. Text after an empty line still belongs to the cue, but notes,
 * style sheets and numbered blocks without a time don't.
 */
function textOf(lines: readonly string[]): string {
  const blocks = `\n${lines.join('\n')}`.split(/\n(?:[^\S\n]*\n)+/);
  const said = blocks.filter((block, at) => at === 0 || !/^(?:NOTE|STYLE|REGION)\b|^\d+\s*\n/.test(block));
  return plainSubtitle(said.join('\n'));
}

/**
 * Sorts cues by time and removes overlaps. Cues that start together become one, and repeated texts, which some files
 * use as shadows, are dropped.
 */
function inOrder(cues: readonly SubtitleCue[]): SubtitleCue[] {
  const byStart = new Map<SourceSeconds, { end: SourceSeconds; texts: Set<string> }>();
  for (const { start, end, text } of cues) {
    const together = byStart.get(start) ?? { end, texts: new Set() };
    together.end = Math.max(end, together.end);
    together.texts.add(text);
    byStart.set(start, together);
  }
  const sorted = [...byStart].toSorted(([one], [other]) => one - other);
  return sorted
    .map(([start, { end, texts }], place) => ({
      start,
      end: Math.min(end, sorted[place + 1]?.[0] ?? end),
      text: [...texts].join(' '),
    }))
    .filter((cue) => cue.end > cue.start);
}

/**
 * YouTube's automatic captions roll upwards: the upper line of each cue repeats the lower line of the cue before it, or
 * is blank.
 */
const ROLLING = /<[\d:.]+><c>/;
const withoutRolledLine = (lines: readonly string[]) => (lines[1] ? lines.slice(1) : lines);

/** Reads SRT and WebVTT. Blocks without a time or a text are skipped. */
export function parseSubtitleFile(file: string | null | undefined): {
  cues: SubtitleCue[];
  format: 'srt' | 'vtt';
} {
  const text = (file ?? '').replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n');
  const isRolling = ROLLING.test(text);
  const lines = text.split('\n');
  const timings = lines.flatMap((line, at) => {
    const clock = TIMING.exec(line)?.slice(1);
    return clock ? { clock, at, head: headOf(lines, at) } : [];
  });
  const cues = timings.flatMap(({ clock, at }, place) => {
    const shown = lines.slice(at + 1, timings[place + 1]?.head);
    const said = textOf(isRolling ? withoutRolledLine(shown) : shown);
    if (!said) return [];
    return [
      {
        start: roundSeconds(secondsOf(clock.slice(0, 4))),
        end: roundSeconds(secondsOf(clock.slice(4))),
        text: said,
      },
    ];
  });
  return { cues: inOrder(cues), format: /^\s*WEBVTT/.test(text) ? 'vtt' : 'srt' };
}

/**
 * Returns the first line of a cue: the one before its times if that has the cue's number or, after an empty line, its
 * name. Some programs leave no empty line before the number.
 */
function headOf(lines: readonly string[], timing: number): number {
  const [before = '', above = ''] = [lines[timing - 1], lines[timing - 2]];
  return /^\d+\s*$/.test(before) || (before.trim() && !above.trim()) ? timing - 1 : timing;
}
