import { expect, test } from 'vitest';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { joinedLines, sourceLines } from './copy-requests.ts';
import { readTextLayers, readThumbnails, readTitles } from './copy-results.ts';

const model = sampleProject.clips[0]!;
const cut = { ...model.segments[0]!, sourceStart: 20, sourceEnd: 24 };
const captions = [{ ...cut.captions[0]!, fromSeconds: 1 }];
/** The clip has two seconds played at twice the speed, then four at normal speed. */
const clip = {
  ...model,
  segments: [
    { ...cut, captions, speed: 2 },
    { ...cut, captions },
  ],
};

test('lines are timed on the clock of what is made of them', () => {
  expect([joinedLines(clip), sourceLines(clip)].map((lines) => lines.map(({ at }) => at))).toEqual([
    [0.5, 3],
    [21, 21],
  ]);
});

test('of what the server wrote only the usable is kept', () => {
  const titles = [
    null,
    { line2: '둘째' },
    { line1: ' 바다\n앞 ', line2: 7 },
    { line1: '바다 앞' },
    { line1: '가'.repeat(99), line2: '끝' },
  ];
  expect(readTitles({ titles })).toEqual([
    { line1: '바다 앞', line2: '' },
    { line1: '가'.repeat(60), line2: '끝' },
  ]);
  expect(readTitles([])).toEqual([]);
  expect(readThumbnails({ thumbnails: [{ line1: '때 없음' }, { at: 99, line1: '끝' }] }, clip)).toEqual([
    { at: 24, line1: '끝', line2: '' },
  ]);

  const texts = [
    { at: 5, seconds: 9, text: '끝' },
    { at: 1, seconds: 99, text: '처음', look: 'info' },
    { at: 7, text: '밖' },
    { at: '2', text: '글' },
  ];
  expect(readTextLayers({ texts }, clip, () => 'id')).toMatchObject([
    { text: '처음', from: 1, to: 5, box: 'white' },
    { text: '끝', from: 5, to: 6, color: 'yellow' },
  ]);
});
