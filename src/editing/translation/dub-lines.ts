// Turns the translated captions of a clip into lines to be spoken.
import type { PlayedSeconds } from '#shared/clocks.ts';
import { type Clip, roundSeconds } from '#shared/project/project-types.ts';
import { timelineAxis } from '../cuts/clip-clocks.ts';

const MAX_DUB_LINES = 80;
const MAX_DUB_CHARS = 200;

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
    const played = (seconds: number) => roundSeconds(Math.min(axisStart + seconds / rate, axisEnd));
    return captions.flatMap(({ excluded, translation, fromSeconds, toSeconds }) => {
      if (excluded || translation?.language !== language) return [];
      const text = translation.text.replace(/\s+/g, ' ').trim().slice(0, MAX_DUB_CHARS);
      return { start: played(fromSeconds), end: played(toSeconds), text };
    });
  });
  return lines
    .filter(({ start, end, text }) => text && end > start)
    .sort((one, other) => one.start - other.start);
}

export const dubLines = (clip: Clip, language: string) => allDubLines(clip, language).slice(0, MAX_DUB_LINES);

/** Counts the lines at the clip's end that the dubbing leaves out, so that the user can be told. */
export const dubLinesLeftOut = (clip: Clip, language: string) =>
  Math.max(0, allDubLines(clip, language).length - MAX_DUB_LINES);
