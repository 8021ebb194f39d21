/** Writes captions as subtitle files. Times are seconds of the video file that they belong to. */
import { formatSrtSubtitleTime, formatSrtTime } from '#ass/ass-text.ts';
import type { CaptionRow } from '#shared/render/caption-types.ts';

export interface SubtitleCue {
  start: number;
  end: number;
  text?: string | null;
}

/** `offset` is how much later the clip's body begins in the video file. */
export function cuesOfRows(rows: readonly CaptionRow[], offset = 0): SubtitleCue[] {
  return rows.flatMap(({ startSeconds, endSeconds, text }) =>
    text ? { start: startSeconds + offset, end: endSeconds + offset, text } : [],
  );
}

export function serializeSrtSubtitles(cues: readonly SubtitleCue[]): string {
  return cues
    .map(({ start, end, text }, at) => {
      const time = `${formatSrtSubtitleTime(start)} --> ${formatSrtSubtitleTime(end)}`;
      return `${at + 1}\n${time}\n${text ?? ''}\n`;
    })
    .join('\n');
}

export function serializeVttSubtitles(cues: readonly SubtitleCue[]): string {
  const blocks = cues.map(
    ({ start, end, text }) => `${formatSrtTime(start)} --> ${formatSrtTime(end)}\n${escapeVtt(text ?? '')}\n`,
  );
  return `WEBVTT\n\n${blocks.join('\n')}`;
}

/** Players take `<` for the start of a tag and hide the text after it. */
function escapeVtt(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

export function serializeTxtSubtitles(cues: readonly SubtitleCue[]): string {
  return cues
    .map(({ text }) => (text ?? '').replace(/\s+/g, ' ').trim())
    .filter(Boolean)
    .map((line) => `${line}\n`)
    .join('');
}
