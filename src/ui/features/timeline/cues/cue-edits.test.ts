/*
 * Tests the piece edits on one caption of the sample project, the first in its second cut. The
 * same caption is described once as a single piece and once as two, and frames are built from
 * either. One test splits, stores the result through the real command and joins again, and the
 * table covers the answers of the merge check.
 */
import { expect, test } from 'vitest';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { captionFramesOf, markFrameJoins } from '#ui/editor/looks/caption-frames.ts';
import { type CueRef, cueMergeCheck, cuesOf, joinFrames, splitFrame } from './cue-edits.ts';

const { segments } = sampleProject.clips[0]!;
const { words } = sampleProject.transcript!;
const cut = segments[1]!;
const caption = cut.captions[0]!;
const { captionId } = caption;
/**
 * Renames the times to those of the core's rows, so that the same literals serve as input and as
 * expected cues.
 */
const framesOf = (cues: { text: string; from: number; to: number }[]) =>
  captionFramesOf(
    caption,
    cut,
    words,
    cues.map(({ text, from, to }) => ({ text, fromSeconds: from, toSeconds: to })),
  );
const whole = [{ text: '다음에 또 올게요', from: 0, to: 2.5 }];
const halves = [
  { text: '다음에 또', from: 0, to: 2 },
  { text: '올게요', from: 2, to: 2.5 },
];

// Gap 1 lies between the second and third word, so the split falls at 2, where the third word
// begins.
test('a caption is split where the next word begins, the project takes that, and joining gives it back', () => {
  const cues = cuesOf(splitFrame(framesOf(whole).frames, 0, 1), caption, cut);
  const project = edited(sampleProject, { type: 'set-caption-cues', clipId: 'clip', captionId, cues });
  expect(project.clips[0]!.segments[1]!.captions[0]!.cues).toEqual(halves);
  expect(cuesOf(joinFrames(framesOf(halves).frames, 1), caption, cut)).toEqual(whole);
});

// Piece 3 isn't next to piece 1. Piece 2 would be, but only pieces 0 and 1 exist, so that row
// fails for lack of a frame.
test.each<[CueRef, number, object]>([
  [{ captionId, index: 0 }, 20, { captionId, cueIndex: 1, block: null }],
  [{ captionId, index: 0 }, 5, { block: 'long' }],
  [{ captionId, index: 3 }, 20, { block: 'not-next' }],
  [{ captionId, index: 2 }, 20, { block: 'failed' }],
  [{ captionId: segments[0]!.captions[0]!.captionId, index: 0 }, 20, { block: 'cut' }],
  [{ captionId: cut.captions[1]!.captionId, index: 0 }, 20, { block: 'other-line' }],
])('joining the second piece with %j on lines of %i letters', (other, lineChars, answer) => {
  // Frames of this caption are enough, because pairs from different captions are answered before
  // any frame is read.
  const frames = new Map([[captionId, markFrameJoins(framesOf(halves), { lineChars })]]);
  expect(cueMergeCheck(segments, frames, { captionId, index: 1 }, other)).toEqual(answer);
});
