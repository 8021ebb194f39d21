// A lyric sheet and its captions. A line that is sung across several cuts has a caption in each.

import type { Caption, Clip, LyricLine, Segment } from '../project-types.ts';
import { handSpan, joinedCaptions } from './hand-captions.ts';

/** Compares only a part of the id, because copying a clip puts a prefix before it. */
const isOf = ({ id }: LyricLine, { captionId }: Caption) => captionId.includes(`lyric-${id}-`);

/** Whether a caption shows this lyric line or a part that was split off from it. */
export function showsLyricLine(caption: Caption, line: LyricLine): boolean {
  const { lyric, hand, captionId } = caption;
  if (!lyric || !hand || !line.time) return false;
  const isSplitOff =
    captionId.endsWith('-lyric') && hand.from >= line.time.start && hand.from < line.time.end;
  return isSplitOff || isOf(line, caption);
}

/** The lines of the lyric sheet, updated with what the user changed in their captions on the stage or the timeline. */
export function lyricLinesOf(clip: Clip): LyricLine[] {
  const captions = clip.segments.flatMap((cut) => cut.captions);
  return (clip.lyrics?.lines ?? []).map((line) => {
    const parts = line.time ? joinedCaptions(clip, (caption) => isOf(line, caption)) : [];
    const [first, last] = [parts[0], parts.at(-1)];
    const isWhole =
      line.time && first && first.cut.sourceStart <= line.time.start && line.time.end <= last!.cut.sourceEnd;
    const [start, end] = [first?.caption.hand?.from, last?.caption.hand?.to];
    if (isWhole && start !== undefined && end !== undefined)
      return { ...line, text: first.caption.text, time: { start, end } };
    // Around what was cut out of a line, each caption may say its own part of the words.
    const [text, ...others] = new Set(
      captions.flatMap((caption) => (showsLyricLine(caption, line) ? caption.text : [])),
    );
    return text && others.length === 0 ? { ...line, text } : line;
  });
}

/** New captions for the lyric lines that are sung in a cut, where its other captions leave room. */
export function lyricCaptionsIn(cut: Segment, place: number, lines: readonly LyricLine[]): Caption[] {
  return lines.flatMap(({ id, text, time }) => {
    const hand = time && {
      from: Math.max(time.start, cut.sourceStart),
      to: Math.min(time.end, cut.sourceEnd),
    };
    const span = hand && handSpan(hand, cut, cut.captions);
    if (!span) return [];
    const captionId = `lyric-${id}-${place}`;
    return {
      captionId,
      text,
      ...span,
      hand,
      lyric: true,
      editedByUser: true,
      wordStart: null,
      wordEnd: null,
    };
  });
}
