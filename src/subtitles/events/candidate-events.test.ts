import { expect, test } from 'vitest';
import { buildCaptionEventsForCandidate } from './candidate-events.ts';

const clip = { duration: 10, clipStart: 0, clipEnd: 10, layout: 'blur-background' };

test('the pauses come from the candidate, the look from the options', () => {
  const text = '오늘은 날씨가 좋아서 가족과 함께 공원에 갔습니다';
  const candidate = { captions: [{ startSeconds: 0, endSeconds: 8, text }] };
  const paused = { ...candidate, speechGaps: [{ startSeconds: 2, endSeconds: 5 }] };
  const second = (of: typeof candidate) =>
    buildCaptionEventsForCandidate({ ...clip, candidate: of })[1]!.start;
  expect(second(candidate)).toBeLessThan(5);
  expect(second(paused)).toBeGreaterThan(5);

  const wide = buildCaptionEventsForCandidate({
    ...clip,
    candidate,
    emphasisKeywords: [{ text: '날씨', color: 'yellow' }],
    options: { playRes: { x: 1920, y: 1080 }, emphasisBold: true },
  });
  expect(wide[0]!.cueText).not.toContain('\n');
  expect(wide[0]!.text).toContain('{\\c&H00F5FF&\\fnPretendard Black\\b');
  expect(buildCaptionEventsForCandidate({ ...clip, candidate: null })).toEqual([]);
});
