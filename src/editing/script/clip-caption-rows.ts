import type { PlayedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { type Caption, type Clip, clipSpeed, roundSeconds } from '#shared/project/project-types.ts';
import { tidy } from './speech.ts';

interface ClipCaptionRow {
  captionId: string;
  text: string;
  start: SourceSeconds;
  end: SourceSeconds;
  outStart: PlayedSeconds;
  outEnd: PlayedSeconds;
  hidden: boolean;
}

interface ClipCaptionOptions {
  /** The texts as they appear on the screen, for each caption. */
  chunksByCaption?: ReadonlyMap<string, readonly { text: string }[]>;
  /** Returns whether a caption is hidden, or the text under which a hidden caption is listed. */
  hiddenRule?: (caption: Caption) => boolean | string;
  useChunks?: boolean;
}

/**
 * Returns every caption of a clip with its times in the source and in the clip. A caption that two cuts show is listed
 * once.
 */
export function clipCaptionRows(
  clip: Clip,
  {
    chunksByCaption,
    hiddenRule = ({ hidden }) => hidden === true,
    useChunks = true,
  }: ClipCaptionOptions = {},
): ClipCaptionRow[] {
  const rows = new Map<string, ClipCaptionRow | null>();
  let cutStart: PlayedSeconds = 0;
  for (const { sourceStart, sourceEnd, captions, speed = clipSpeed(clip) } of clip.segments) {
    for (const caption of captions) {
      const { captionId, fromSeconds, toSeconds } = caption;
      if (caption.excluded || rows.has(captionId)) continue;
      const hides = hiddenRule(caption);
      const hidden = hides !== false;
      const chunks = useChunks && !hidden ? chunksByCaption?.get(captionId) : undefined;
      const shown = tidy((chunks ?? []).map(({ text }) => text).join(' '));
      const text = (typeof hides === 'string' && hides) || shown || tidy(caption.text);
      const row = {
        captionId,
        text,
        hidden,
        start: roundSeconds(sourceStart + fromSeconds),
        end: roundSeconds(sourceStart + toSeconds),
        outStart: roundSeconds(cutStart + fromSeconds / speed),
        outEnd: roundSeconds(cutStart + toSeconds / speed),
      };
      rows.set(captionId, text ? row : null);
    }
    cutStart += Math.max(0, sourceEnd - sourceStart) / speed;
  }
  return [...rows.values()].filter((row) => row !== null);
}
