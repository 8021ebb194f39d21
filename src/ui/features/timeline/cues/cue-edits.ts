/*
 * Checks and computes how a caption's pieces are split and joined, without changing its inputs.
 * Splitting and joining turn frames into pieces that still carry source times, and `cuesOf` then
 * converts those into cues that count from the caption's start. The edits don't check their
 * indexes or whether a join is allowed, so callers must do that first.
 */
import type { Caption, Cue, Segment } from '#shared/project/project-types.ts';
import { roundSeconds } from '#shared/project/project-types.ts';
import type { CaptionFrame, CaptionFrameSet } from '#ui/editor/looks/caption-frames.ts';

/**
 * `index` counts the pieces of the caption from 0.
 */
export interface CueRef {
  captionId: string;
  index: number;
}

/**
 * The first three concern where the two pieces lie. The rest, including `failed`, are the frame's
 * own reasons.
 */
export type CueBlock = 'cut' | 'not-next' | 'other-line' | NonNullable<CaptionFrame['join']>;

/** If `block` is null, the piece at `cueIndex` can join the previous one. */
type CueMerge = { captionId: string; cueIndex: number; block: null } | { block: CueBlock };

export function cueMergeCheck(
  cuts: readonly Pick<Segment, 'captions'>[],
  frames: ReadonlyMap<string, CaptionFrameSet>,
  one: CueRef,
  other: CueRef,
): CueMerge {
  const cutOf = ({ captionId }: CueRef) =>
    cuts.findIndex(({ captions }) => captions.some((caption) => caption.captionId === captionId));
  // Has to come first: two different unknown ids would both give -1 and pass for lines of the same
  // cut.
  if (cutOf(one) < 0 || cutOf(other) < 0) return { block: 'failed' };
  if (one.captionId !== other.captionId) return { block: cutOf(one) === cutOf(other) ? 'other-line' : 'cut' };
  if (Math.abs(one.index - other.index) !== 1) return { block: 'not-next' };
  // A frame's `join` concerns the piece before it, so the later one is asked. The order of the
  // arguments doesn't matter: 0 and 1 give 1 either way.
  const cueIndex = Math.max(one.index, other.index);
  const frame = frames.get(one.captionId)?.frames[cueIndex];
  if (!frame) return { block: 'failed' };
  return frame.join ? { block: frame.join } : { captionId: one.captionId, cueIndex, block: null };
}

type Piece = Pick<CaptionFrame, 'words' | 'start' | 'end'>;

/** `gap` is the index of the gap between two words, from 0. */
export function splitFrame(frames: readonly CaptionFrame[], index: number, gap: number): Piece[] {
  const { words, wordAt, start, end } = frames[index]!;
  // The start of the word after the gap. For gap 1 that is word 2, so words 0 and 1 go to the
  // first half. Both halves share this time and leave no pause between them.
  const at = wordAt[gap + 1]!;
  const halves = [
    { words: words.slice(0, gap + 1), start, end: at },
    { words: words.slice(gap + 1), start: at, end },
  ];
  return [...frames.slice(0, index), ...halves, ...frames.slice(index + 1)];
}

export function joinFrames(frames: readonly CaptionFrame[], index: number): Piece[] {
  // `index` is the later of the two pieces and must be at least 1.
  const [before, frame] = [frames[index - 1]!, frames[index]!];
  const both = { words: [...before.words, ...frame.words], start: before.start, end: frame.end };
  return [...frames.slice(0, index - 1), both, ...frames.slice(index + 1)];
}

export function cuesOf(
  pieces: readonly Piece[],
  { fromSeconds, toSeconds }: Caption,
  { sourceStart }: Segment,
): Cue[] {
  // Limited to the caption's length. With a cut at 10 and a caption from 2 to 4.5, source time 14
  // becomes 2, and 15 becomes 2.5 instead of 3.
  const own = (time: number) =>
    roundSeconds(Math.min(toSeconds - fromSeconds, Math.max(0, time - sourceStart - fromSeconds)));
  return pieces.map(({ words, start, end }) => ({ text: words.join(' '), from: own(start), to: own(end) }));
}
