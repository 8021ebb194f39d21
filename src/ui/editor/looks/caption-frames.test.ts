import { expect, test } from 'vitest';
import type { Caption } from '#shared/project/project-types.ts';
import { transcriptOf } from '#shared/testing/sample-project.ts';
import { captionFramesOf, markFrameJoins } from './caption-frames.ts';

// One word per second, each half a second long.
const { words } = transcriptOf('오늘은 바다에 왔어요 정말 좋네요');
const cut = { sourceStart: 1 };
const caption: Caption = {
  captionId: 'a',
  text: '바다에 왔어요 정말',
  fromSeconds: 0,
  toSeconds: 3,
  wordStart: 1,
  wordEnd: 3,
};
const rows = [
  { fromSeconds: 0, toSeconds: 1.8, text: '바다에 왔어요' },
  { fromSeconds: 1.8, toSeconds: 9, text: '정말' },
];

test('the pieces of a line know their words and where they can be split', () => {
  expect(captionFramesOf(caption, cut, words, rows)).toEqual({
    block: null,
    hand: false,
    frames: [
      {
        words: ['바다에', '왔어요'],
        wordAt: [1, 2],
        gaps: [{ atSeconds: 2, block: null }],
        start: 1,
        end: 2.8,
        join: null,
      },
      { words: ['정말'], wordAt: [3], gaps: [], start: 2.8, end: 4, join: null },
    ],
  });
});

test.each([
  ['a line without words', { ...caption, wordStart: null, wordEnd: null }, rows, 'no-words', null],
  ['a line of the user’s own', { ...caption, text: '바다에 도착 정말' }, rows, 'locked', 'locked'],
  ['rows of an older text', caption, rows.slice(0, 1), 'locked', undefined],
  [
    'rows that divide the words elsewhere',
    caption,
    [rows[0]!, { ...rows[1]!, fromSeconds: 2.9 }],
    'locked',
    'locked',
  ],
])('%s', (_, line, shown, block, join) => {
  const set = captionFramesOf(line, cut, words, shown);
  expect(set.block).toBe(block);
  expect(set.frames[0]).toMatchObject({ join: null, gaps: null });
  expect(set.frames[1]?.join).toBe(join);
});

test('what can’t be joined says why, and keeps the first reason', () => {
  const set = captionFramesOf(caption, cut, words, rows);
  const long = markFrameJoins(set, { lineChars: 9 });
  expect(long.frames.map(({ join }) => join)).toEqual([null, 'long']);
  expect(long.frames[0]).toBe(set.frames[0]);
  const failed = markFrameJoins(long, { rowsState: 'failed' });
  expect(failed.frames[1]?.join).toBe('long');
  expect(failed.frames[0]?.gaps).toEqual([{ atSeconds: null, block: 'failed' }]);
  expect(markFrameJoins(set, { lineChars: 30 }).frames[1]).toBe(set.frames[1]);
});
