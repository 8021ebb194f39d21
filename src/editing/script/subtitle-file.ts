// Reads a subtitle file that the user provides instead of having the speech transcribed.
import type { SourceSeconds } from '#shared/clocks.ts';
import { roundSeconds } from '#shared/project/project-types.ts';

export interface SubtitleCue {
  start: SourceSeconds;
  end: SourceSeconds;
  text: string;
}

const CLOCK = String.raw`(?:(\d+):)?(\d{1,2}):(\d{2})[,.](\d{1,3})`;
const TIMING = new RegExp(String.raw`^\s*${CLOCK}\s*-->\s*${CLOCK}`);
/** Matches the first line of a cue with its number. Some programs leave no empty line before it. */
const CUE_HEAD = new RegExp(String.raw`\n(?=(?:\d+[^\S\n]*\n)?[^\S\n]*${CLOCK}\s*-->)`, 'g');
const MARKUP = /<[^>]*>|\{\\[^}]*\}/g;
const ENTITIES: Record<string, string> = {
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&nbsp;': ' ',
  '&lrm;': '',
  '&rlm;': '',
  '&amp;': '&',
};

function secondsOf([hours = '0', minutes = '0', seconds = '0', fraction = '0']: string[]): SourceSeconds {
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) + Number(`0.${fraction}`);
}

function textOf(lines: readonly string[]): string {
  return lines
    .join(' ')
    .replace(MARKUP, '')
    .replace(/&[a-z]+;/g, (entity) => ENTITIES[entity] ?? entity)
    .replace(/\s+/g, ' ')
    .trim();
}

/**
 * Sorts cues by time and removes overlaps. Cues that start together become one, and repeated texts, which some files
 * use as shadows, are dropped.
 */
function inOrder(cues: readonly SubtitleCue[]): SubtitleCue[] {
  const byStart = new Map<SourceSeconds, SubtitleCue>();
  for (const { start, end, text } of cues) {
    const other = byStart.get(start) ?? { end, text };
    const texts = new Set([other.text, text]);
    byStart.set(start, { start, end: Math.max(end, other.end), text: [...texts].join(' ') });
  }
  const sorted = [...byStart.values()].toSorted((one, other) => one.start - other.start);
  return sorted
    .map((cue, place) => ({ ...cue, end: Math.min(cue.end, sorted[place + 1]?.start ?? cue.end) }))
    .filter((cue) => cue.end > cue.start);
}

/**
 * YouTube's automatic captions roll upwards: the upper line of each cue repeats the lower line of the cue before it, or
 * is blank.
 */
function withoutRolledLines(text: string): string {
  return /<[\d:.]+><c>/.test(text) ? text.replace(/(-->.*\n).*\n(?=.)/g, '$1') : text;
}

/** Reads SRT and WebVTT. Blocks without a time or a text are skipped. */
export function parseSubtitleFile(file: string | null | undefined): {
  cues: SubtitleCue[];
  format: 'srt' | 'vtt';
} {
  const text = withoutRolledLines((file ?? '').replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n'));
  const blocks = text.replace(CUE_HEAD, '\n\n').split(/\n[^\S\n]*\n\s*/);
  const cues = blocks.flatMap((block) => {
    const lines = block.split('\n').filter((line) => line.trim());
    const at = lines.findIndex((line) => TIMING.test(line));
    const [, ...clock] = TIMING.exec(lines[at] ?? '') ?? [];
    const said = textOf(lines.slice(at + 1));
    if (clock.length === 0 || !said) return [];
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
