import { expect, test } from 'vitest';
import { escapeAssText } from '#ass/ass-text.ts';
import { lineAnchors, positionTag, splitAssLines, splitCaptionIntoLines } from './caption-line-split.ts';

test('lines part at real breaks only, and the first word keeps its colour to itself', () => {
  expect(splitAssLines('첫 줄\\N둘째 줄\\N')).toEqual(['첫 줄', '둘째 줄', '']);
  expect(splitAssLines(escapeAssText('C:\\New\\\n끝'))).toEqual(['C:\\\u2060New\\\u2060', '끝']);
  expect(splitCaptionIntoLines('{\\fad(18,28)}{\\c&H00F5FF&}강조\\N다음')).toEqual({
    prefix: '{\\fad(18,28)}',
    lines: ['{\\c&H00F5FF&}강조', '다음'],
  });
  expect(splitCaptionIntoLines('{\\a}{\\b}가{\\c}', { headGroups: 2 })).toEqual({
    prefix: '{\\a}{\\b}',
    lines: ['가{\\c}'],
  });
  expect(splitCaptionIntoLines('가{\\c}나').prefix).toBe('');
});

test('lines spread from the edge that a viewer sees standing still', () => {
  const tags = (alignment: number, y: number, count = 2) =>
    lineAnchors({ alignment, x: 540, y, count, pitch: 82.4, gap: 12 }).map(positionTag);
  expect(tags(2, 1800)).toEqual(['{\\an2\\pos(540,1705.6)}', '{\\an2\\pos(540,1800)}']);
  expect(tags(8, 120)).toEqual(['{\\an8\\pos(540,120)}', '{\\an8\\pos(540,214.4)}']);
  expect(tags(5, 960)).toEqual(['{\\an5\\pos(540,912.8)}', '{\\an5\\pos(540,1007.2)}']);
  expect(tags(2, 1800, 0)).toEqual(['{\\an2\\pos(540,1800)}']);
});
