import { expect, test } from 'vitest';
import { parseJson3Captions, resolveSermonRange } from './sermon-range.ts';
import { sermonSection } from './sermon-section.ts';

const chaptersOf = (starts: Record<string, number>) =>
  Object.entries(starts).map(([title, start_time]) => ({ title, start_time }));

/** Makes a caption every ten seconds: speech inside the given spans, and music everywhere else. */
function captionsOf(duration: number, ...spans: [number, number][]) {
  const events = Array.from({ length: duration / 10 }, (_, index) => {
    const isSpeech = spans.some(([from, to]) => index * 10 >= from && index * 10 < to);
    return { tStartMs: index * 10_000, segs: [{ utf8: isSpeech ? '오늘 함께 나눌 말씀은' : '[음악]' }, {}] };
  });
  return parseJson3Captions(JSON.stringify({ events }));
}

test.each([
  [
    'a chapter',
    { chapters: chaptersOf({ '말씀 찬양': 600, '설교 후 나눔': 4800, 말씀: 1980 }) },
    5400,
    [1965, 4820],
  ],
  ['a chapter that is nearly all', { chapters: chaptersOf({ 인사: 0, 설교: 60 }) }, 3000, null],
  [
    'captions with a short song',
    { captionEvents: captionsOf(5400, [300, 600], [1800, 3000], [3060, 4500]) },
    5400,
    [1800, 5400],
  ],
  ['two like runs of speech', { captionEvents: captionsOf(5400, [900, 2400], [2700, 4500]) }, 5400, null],
  ['captions of a long day', { captionEvents: captionsOf(12_000, [1200, 6000]) }, 12_000, [1200, 8400]],
  ['a broken caption file', { captionEvents: parseJson3Captions('{') }, 5400, null],
])('the sermon by %s', (_, video, durationSeconds, expected) => {
  const range = resolveSermonRange({ ...video, durationSeconds });
  const section = range && sermonSection(range, durationSeconds);
  expect(section && [section.from, section.to]).toEqual(expected);
});
