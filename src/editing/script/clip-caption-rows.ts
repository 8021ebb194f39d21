import type { PlayedSeconds } from '#shared/clocks.ts';
import { type Clip, clipSpeed, roundSeconds } from '#shared/project/project-types.ts';
import { tidy } from './speech.ts';

interface ClipCaptionRow {
  text: string;
  outStart: PlayedSeconds;
  outEnd: PlayedSeconds;
}

/** Returns the captions that a clip shows, with their times in it. A caption that two cuts show is listed once. */
export function clipCaptionRows(clip: Clip): ClipCaptionRow[] {
  const rows = new Map<string, ClipCaptionRow | null>();
  let cutStart: PlayedSeconds = 0;
  for (const { sourceStart, sourceEnd, captions, speed = clipSpeed(clip) } of clip.segments) {
    for (const caption of captions) {
      const { captionId, fromSeconds, toSeconds } = caption;
      if (caption.excluded || rows.has(captionId)) continue;
      const text = tidy(caption.text);
      const row = {
        text,
        outStart: roundSeconds(cutStart + fromSeconds / speed),
        outEnd: roundSeconds(cutStart + toSeconds / speed),
      };
      rows.set(captionId, text && !caption.hidden ? row : null);
    }
    cutStart += Math.max(0, sourceEnd - sourceStart) / speed;
  }
  return [...rows.values()].filter((row) => row !== null);
}
