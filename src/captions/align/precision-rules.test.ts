/*
 * Checks when an aligned word may move a cue's start or the edges of a cut, and when both must
 * stay. The `word` helper builds entries whose own fields pass the checks, so a case only states
 * the times and fields that matter to it. Cue cases look at a single decision with its reason,
 * while cut cases send one shared segment through the adjustment and compare its edges, its
 * reported changes and its captions.
 */
import { expect, test } from 'vitest';
import type { PlanSegment } from '#shared/render/render-types.ts';
import { adjustSegmentBoundariesWithPrecision, applyPrecisionToCue } from './precision-rules.ts';

const word = (captionId: string, wordIndex: number, text: string, start: number, more = {}) => ({
  captionId,
  wordIndex,
  text,
  start,
  end: start + 0.4,
  confidence: 0.6,
  unknownChars: '',
  alignedChars: '1/1',
  ...more,
});

test.each([
  [101.5, {}, 'applied'],
  [101.49, {}, 'small-shift'],
  [100.9, {}, 'earlier-than-a'],
  [101.6, {}, 'too-little-remaining'],
  [101.5, { confidence: undefined }, 'low-confidence'],
  [101.5, { unknownChars: '3' }, 'unknown-chars'],
  [101.5, { alignedChars: '1/2' }, 'partial-alignment'],
  [101.5, { text: '다' }, 'no-alignment'],
])('a cue from 1 to 2 whose word is at %s with %j: %s', (start, more, reason) => {
  // Words 0 and 2 carry the same text as word 1, so a lookup that ignored the position would take
  // the wrong time. The source runs 100 seconds ahead of the film here: 101.5 becomes 1.5, exactly
  // half a second after the start and before the end, and both limits still accept it.
  const decision = applyPrecisionToCue({
    cueStart: 1,
    cueEnd: 2,
    cueText: '가, 나',
    caption: { id: 'a', startSeconds: 0, sourceStartSeconds: 100 },
    precisionWords: [word('a', 0, '가', 100), word('a', 1, '가', start, more), word('a', 2, '가', 101.5)],
    firstWordIndex: 1,
  });
  expect(decision).toMatchObject({ reason, start: reason === 'applied' ? 1.5 : 1 });
});

const cut = {
  id: 'cut',
  startSeconds: 10,
  endSeconds: 20,
  durationSeconds: 10,
  captions: [
    {
      id: 'out',
      text: '빠진 줄',
      startSeconds: 0.3,
      endSeconds: 0.9,
      words: [{ text: '줄', from: 0, to: 0.6 }],
    },
    { id: 'a', text: '가 나', startSeconds: 0.5, endSeconds: 10 },
  ],
  excludedCaptionIndexes: [0],
} as PlanSegment;

// In the first row the start becomes 10.65 - 0.15 = 10.5 and the end 19.4 + 0.25 = 19.65. The
// second row moves the start by exactly the allowed 3 seconds, but its end would gain only 0.05.
test.each([
  [10.65, 19, {}, [10.5, 19.65]],
  [13.15, 19.3, {}, [13, 20]],
  [10.3, 16, {}, [10, 20]],
  [13.8, 17, { end: 18.6 }, [10, 20]],
  [10.65, 19, { confidence: 0.5 }, [10.5, 20]],
])(
  'a cut from 10 to 20 with words at %s and %s, the last with %j, becomes %j',
  (first, last, more, edges) => {
    const words = [word('a', 0, '가', first), word('a', 1, '나', last, more)];
    const { segments, changes } = adjustSegmentBoundariesWithPrecision(
      [cut, { ...cut, boundaryEditedByUser: true }],
      words,
    );
    expect(segments.map(({ startSeconds, endSeconds }) => [startSeconds, endSeconds])).toEqual([
      edges,
      [10, 20],
    ]);
    expect(changes).toHaveLength(edges.join() === '10,20' ? 0 : 1);
  },
);

test('captions stay on their sound when the cut starts later', () => {
  // The new start is 10.95 - 0.15 = 10.8, so everything slides back by 0.8. The second word has no
  // alignment, which leaves the end at 20.
  const [moved] = adjustSegmentBoundariesWithPrecision([cut], [word('a', 0, '가', 10.95)]).segments;
  expect(moved).toMatchObject({
    durationSeconds: 9.2,
    captions: [
      { startSeconds: 0, endSeconds: 0.1, words: [{ from: -0.5, to: 0.1 }] },
      { startSeconds: 0.15, endSeconds: 9.2 },
    ],
  });
});
