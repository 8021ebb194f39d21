// The caption lines of a clip in playing order, and the line that is spoken at the playhead.

import type { TimelineAxis } from '#editing/cuts/clip-clocks.ts';
import { hasWords } from '#shared/project/captions/caption-builder.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { Caption, Clip, Segment, Transcript } from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import type { Readable } from '#ui/kit/state/store.ts';
import { type PlayheadState, playedAxis } from '../playing/playhead.ts';
import type { EditorState } from '../project/editor-store.ts';

/**
 * A caption fades in during its first frame. When the user jumps to it, the playhead goes this many seconds further, so
 * that the caption is visible.
 */
export const CAPTION_SEEN_SECONDS = 0.08;

interface PlayedLine {
  caption: Caption;
  cut: Segment;
  /** The line's position on the given axis, for example in played seconds. */
  from: number;
  to: number;
}

/** Returns only the lines of cuts in the visible part of the axis, because a long clip has thousands. */
export function linesOn(
  clip: Clip,
  { spans }: TimelineAxis,
  part = { from: Number.NEGATIVE_INFINITY, to: Number.POSITIVE_INFINITY },
): PlayedLine[] {
  return clip.segments.flatMap((cut, place) => {
    const { axisStart, axisEnd, rate } = spans[place]!;
    if (axisEnd < part.from || axisStart > part.to) return [];
    return cut.captions.map((caption) => ({
      caption,
      cut,
      from: axisStart + caption.fromSeconds / rate,
      to: axisStart + caption.toSeconds / rate,
    }));
  });
}

const known = new WeakMap<Clip, PlayedLine[]>();

/** Positions are in played seconds. */
export function playedLines(clip: Clip): PlayedLine[] {
  const lines = known.get(clip) ?? linesOn(clip, playedAxis(clip));
  known.set(clip, lines);
  return lines;
}

// ── What is heard now ───────────────────────────────────────────────────────────────────────────────────

interface Heard {
  captionId: string | null;
  /** Index of the word in the transcript; -1 between lines. */
  word: number;
}

const NOTHING: Heard = { captionId: null, word: -1 };

export function heardAt(clip: Clip, transcript: Transcript | undefined, seconds: number): Heard {
  const lines = linesOn(clip, playedAxis(clip), { from: seconds, to: seconds });
  const line = lines[firstIndex(lines, ({ from }) => from > seconds) - 1];
  if (!line || seconds >= line.to) return NOTHING;
  const { caption, cut, from, to } = line;
  if (!transcript || !hasWords(caption)) return { captionId: caption.captionId, word: -1 };
  const share = (seconds - from) / (to - from);
  const time = cut.sourceStart + caption.fromSeconds + share * (caption.toSeconds - caption.fromSeconds);
  const said = firstIndex(transcript.words, (word) => word.start > time) - 1;
  const word = Math.min(Math.max(said, caption.wordStart), caption.wordEnd);
  return { captionId: caption.captionId, word };
}

/** Notifies only when the spoken word changes, however often the playhead moves. */
export function createHeard(
  editor: Readable<EditorState>,
  playhead: Readable<PlayheadState>,
): Readable<Heard> {
  let seen: unknown[] = [];
  let heard = NOTHING;
  return {
    get() {
      const { clip, project } = editor.get();
      const { seconds } = playhead.get();
      const now = [clip, project.transcript, seconds];
      if (now.some((value, place) => value !== seen[place])) {
        seen = now;
        const next = clip ? heardAt(clip, project.transcript, seconds) : NOTHING;
        if (!same(next, heard)) heard = next;
      }
      return heard;
    },
    subscribe(listener) {
      const ends = [editor.subscribe(listener), playhead.subscribe(listener)];
      return () => {
        for (const end of ends) end();
      };
    },
  };
}
