// Reads the subtitle file that a user brings instead of having the speech recognised.
import type { SourceSeconds } from '#shared/clocks.ts';
import { roundSeconds } from '#shared/project/project-types.ts';

export interface SubtitleCue {
  start: SourceSeconds;
  end: SourceSeconds;
  text: string;
}

const CLOCK = String.raw`(?:(\d+):)?(\d{1,2}):(\d{2})[,.](\d{1,3})`;
const TIMING = new RegExp(String.raw`^\s*${CLOCK}\s*-->\s*${CLOCK}`);
/** With its number. Some programs leave no empty line before it. */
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

/** In order of time, none reaching into the next. What begins together is one cue; shadows repeat their text. */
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

/** YouTube's own captions roll: the upper line of each cue is the lower one of the cue before, or a space. */
function withoutRolledLines(text: string): string {
  return /<[\d:.]+><c>/.test(text) ? text.replace(/(-->.*\n).*\n(?=.)/g, '$1') : text;
}

/** SRT and WebVTT. What is no cue, or has no time or text, is passed over. */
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
