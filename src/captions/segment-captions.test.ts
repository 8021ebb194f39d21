import { expect, test } from 'vitest';
import type { CaptionedCut } from '#shared/render/caption-types.ts';
import type { PayloadCaption } from '#shared/render/render-payload.ts';
import {
  buildRenderCandidate,
  buildRenderCaptionsFromSegments,
  expandSegmentByIncludedCaptions,
  getRenderableSegmentCaptions,
  hasCaptionLines,
  linesWithin,
  markExcludedCaptions,
} from './segment-captions.ts';

const line = (startSeconds: number, endSeconds: number, text: string, more: PayloadCaption = {}) => ({
  startSeconds,
  endSeconds,
  text,
  ...more,
});

const cut = (durationSeconds: number, lines: PayloadCaption[], more: Partial<CaptionedCut> = {}) => ({
  id: 'cut',
  startSeconds: 100,
  endSeconds: 100 + durationSeconds,
  durationSeconds,
  captions: linesWithin(lines, durationSeconds),
  ...more,
});

test('a line is pressed into its cut while its words stay on the sound', () => {
  const words = [{ text: '안녕', from: 0, to: 0.2 }];
  expect(linesWithin([line(9.8, 12, ' 안녕 ', { words, id: 'a' })], 10)).toEqual([
    {
      startSeconds: 9.5,
      endSeconds: 10,
      text: '안녕',
      id: 'a',
      words: [{ text: '안녕', from: 0.3, to: 0.5 }],
      sourceIndex: 0,
    },
  ]);
  const ends = [line(2, 2.1, '가'), { startSeconds: 4, text: '나' }, { text: '다', words }];
  expect(linesWithin(ends, 10)).toEqual([
    { startSeconds: 2, endSeconds: 2.45, text: '가', sourceIndex: 0 },
    { startSeconds: 4, endSeconds: 5, text: '나', sourceIndex: 1 },
    { startSeconds: 0, endSeconds: 1, text: '다', sourceIndex: 2 },
  ]);
});

test('hidden and empty lines stay as silent speech and keep the cut from using its own text', () => {
  const silent = cut(5, [line(0, 1, '숨김', { hidden: true }), line(1, 2, ' ')], { text: '옛 문장' });
  expect(silent.captions).toEqual([
    { startSeconds: 0, endSeconds: 1, text: '', silent: true, sourceIndex: 0 },
    { startSeconds: 1, endSeconds: 2, text: '', silent: true, sourceIndex: 1 },
  ]);
  expect(getRenderableSegmentCaptions(silent)).toEqual([]);
  expect(getRenderableSegmentCaptions({ ...silent, captions: [] })).toEqual([
    { startSeconds: 0, endSeconds: 5, text: '옛 문장' },
  ]);
  expect(hasCaptionLines({ segments: [silent] })).toBe(true);
  expect(hasCaptionLines({ segments: [{ captions: [] }] })).toBe(true);
  expect(hasCaptionLines({ segments: [{}], captions: [] })).toBe(false);
});

test('an excluded line takes its time out of the cut', () => {
  const lines = [line(0.5, 2, '가', { id: 'a' }), line(2, 4, '나'), line(4.5, 6, '다'), line(6, 6.3, '라')];
  const whole = cut(6.3, lines, { captionsExcludedMarked: true });
  whole.captions = markExcludedCaptions(whole.captions, [1]);
  const pieces = expandSegmentByIncludedCaptions(whole, []);
  expect(
    pieces.map(({ id, startSeconds, endSeconds, text }) => [id, startSeconds, endSeconds, text]),
  ).toEqual([
    ['cut-cue-1', 100.5, 102, '가'],
    ['cut-cue-3', 104.5, 106, '다'],
    ['cut-cue-4', 105.8, 106.3, '라'],
  ]);
  expect(pieces[0]!.captions).toEqual([
    { startSeconds: 0, endSeconds: 1.5, text: '가', id: 'a', sourceIndex: 0 },
  ]);

  // The excluded line had no sound and was dropped earlier, so the cut stays whole.
  const dropped = { ...whole, captions: whole.captions.filter(({ excluded }) => !excluded) };
  expect(expandSegmentByIncludedCaptions(dropped, [])).toEqual([dropped]);
  const all = { ...whole, captions: markExcludedCaptions(whole.captions, [0, 1, 2, 3]) };
  expect(expandSegmentByIncludedCaptions(all, [])).toEqual([]);

  // Each part starts in the pause before its sentence.
  const pulled = expandSegmentByIncludedCaptions(whole, [{ startSeconds: 103.8, endSeconds: 104.2 }]);
  expect(pulled[1]!.startSeconds).toBeCloseTo(104.2, 9);
});

test('a last line that would only flash joins the one before it, unless its words would show long before they are said', () => {
  const words = (text: string) => [{ text, from: 0, to: 0.4 }];
  const drawn = (lastEnd: number, more: PayloadCaption = {}, previousStart = 1.2, previous = '가') =>
    getRenderableSegmentCaptions(
      cut(4, [
        line(previousStart, 2, previous, { id: 'a', words: words(previous) }),
        line(2.1, lastEnd, '나', { id: 'b', words: words('나'), ...more }),
      ]),
    );
  expect(drawn(2.6)).toEqual([
    {
      startSeconds: 1.2,
      endSeconds: 2.6,
      text: '가 나',
      id: 'a',
      words: [...words('가'), { text: '나', from: expect.closeTo(0.9), to: expect.closeTo(1.3) }],
      mergedCaptionIds: ['a', 'b'],
      sourceIndex: 0,
    },
  ]);
  expect(drawn(2.6, {}, 0)).toHaveLength(2);
  expect(drawn(2.6, {}, 1.2, '가요.')).toHaveLength(2);
  expect(drawn(2.75)).toHaveLength(2);
  expect(drawn(2.6, { cues: ['나'] })).toHaveLength(2);
  expect(drawn(2.6, { hidden: true })).toHaveLength(1);
});

test('the lines of all cuts become one list on the body', () => {
  const cuts = [
    cut(1.5, [line(1, 1.3, '가')]),
    cut(4, [
      line(0.5, 2, '노래', { id: 'b' }),
      line(2, 4, '노래 둘', { words: [{ text: '노래', from: 0, to: 1 }] }),
    ]),
    cut(3, [line(0.03, 2, '노래 둘', { continues: true }), line(2, 3, '끝')], { startSeconds: 200, rate: 2 }),
    cut(3, [line(0.06, 2, '끝', { continues: true })]),
  ];
  const captions = buildRenderCaptionsFromSegments(cuts, { withSourceTimes: true });
  expect(
    captions.map(({ startSeconds, endSeconds, text, id }) => [startSeconds, endSeconds, text, id]),
  ).toEqual([
    [1, 1.5, '가', '0:0'],
    [2, 3.5, '노래', 'b'],
    [3.5, 7.5, '노래 둘', '1:1'],
    [7.5, 8.5, '끝', '2:1'],
    [8.56, 10.5, '끝', '3:0'],
  ]);
  expect(captions[2]).toMatchObject({ sourceStartSeconds: 102, sourceEndSeconds: 204 });
  expect(captions[2]).not.toHaveProperty('words');
});

test('the candidate keeps its own fields and learns the body', () => {
  const sent = { id: 'c', hook: '훅', startSeconds: 3, endSeconds: 9, captions: [{ text: '옛 자막' }] };
  const cuts = [cut(4, [line(0, 2, '가')]), cut(2, [], { startSeconds: 300, endSeconds: 302 })];
  expect(buildRenderCandidate(sent, cuts, [{ startSeconds: 102.5, endSeconds: 103 }])).toEqual({
    id: 'c',
    hook: '훅',
    startSeconds: 100,
    endSeconds: 302,
    durationSeconds: 6,
    speechGaps: [{ startSeconds: 2.5, endSeconds: 3 }],
    captions: [{ startSeconds: 0, endSeconds: 2, text: '가', id: '0:0' }],
  });
  expect(buildRenderCandidate(sent, [])).toMatchObject({
    startSeconds: 3,
    endSeconds: 9,
    captions: sent.captions,
  });
});
