// Turns the translated captions of a clip into lines to be spoken.
import { DUB_LIMITS } from '#shared/ai-kinds.ts';
import type { PlayedSeconds } from '#shared/clocks.ts';
import { translatedTogether } from '#shared/project/captions/divided-translations.ts';
import { type Clip, roundSeconds } from '#shared/project/project-types.ts';
import { timelineAxis } from '../cuts/clip-clocks.ts';
import { lackingTranslation, translationLanguageOf } from './translate-captions.ts';
import { splitLongLine } from './translate-lines.ts';

interface DubLine {
  start: PlayedSeconds;
  end: PlayedSeconds;
  text: string;
}

/** Times are computed for each cut separately, because a stretch of the source may play twice. */
function allDubLines(clip: Clip, language: string): DubLine[] {
  const { spans } = timelineAxis(clip, 'output');
  const lines = clip.segments.flatMap(({ captions }, place) => {
    const { axisStart, axisEnd, rate } = spans[place]!;
    const played = (seconds: number) => Math.min(axisStart + seconds / rate, axisEnd);
    return captions
      .filter(({ excluded }) => !excluded)
      .map((line) => ({ ...line, start: played(line.fromSeconds), end: played(line.toSeconds) }));
  });
  return translatedTogether(lines)
    .flatMap((parts) => {
      const [{ translation, start }] = parts as [(typeof parts)[0]];
      if (translation?.language !== language) return [];
      const text = translation.text.replace(/\s+/g, ' ').trim();
      const seconds = (parts.at(-1)!.end - start) / text.length;
      let at = 0;
      // Each piece of a long line gets the time that its length takes up in the whole.
      return splitLongLine(text, DUB_LIMITS.characters).map((piece) => {
        const from = roundSeconds(start + at * seconds);
        at += piece.length;
        return { start: from, end: roundSeconds(start + at * seconds), text: piece.trim() };
      });
    })
    .filter(({ start, end, text }) => text && end > start)
    .sort((one, other) => one.start - other.start);
}

export const dubLines = (clip: Clip, language: string) =>
  allDubLines(clip, language).slice(0, DUB_LIMITS.lines);

/** Counts the lines at the clip's end that the dubbing leaves out, so that the user can be told. */
export const dubLinesLeftOut = (clip: Clip, language: string) =>
  Math.max(0, allDubLines(clip, language).length - DUB_LIMITS.lines);

/** Whether a dub lacks some of what the subtitles say in its language, since they were corrected or got more lines. */
export function isDubOld(clip: Clip): boolean {
  const { recording } = clip.design.narration ?? {};
  // Subtitles in another language don't tell.
  if (!recording || !('lang' in recording) || translationLanguageOf(clip) !== recording.lang) return false;
  const said = new Set(recording.lines.map(({ text }) => text));
  return (
    lackingTranslation(clip, recording.lang).length > 0 ||
    dubLines(clip, recording.lang).some(({ text }) => !said.has(text))
  );
}
