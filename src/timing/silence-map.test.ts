import { expect, test } from 'vitest';
import {
  findSilenceAfter,
  findSilenceAt,
  findSilenceBefore,
  findSpeechOnset,
  parseSilenceLog,
  pickCutInsideSilence,
} from './silence-map.ts';

test('the pauses of a log, the last of which lasts to the end', () => {
  const log = [
    ...['[silencedetect @ 0x1] silence_start: 2.08333e-05', 'silence_end: 0.8 | silence_duration: 0.8'],
    ...[
      'silence_end: 3',
      'silence_start: 4\r',
      'silence_start: 5',
      'silence_end: 5.5\r',
      'silence_start: 9.5',
    ],
  ].join('\n');
  expect(parseSilenceLog(log, 10).map(({ startSeconds, endSeconds }) => [startSeconds, endSeconds])).toEqual([
    [2.08333e-5, 0.8],
    [5, 5.5],
    [9.5, 10],
  ]);
});

const first = { startSeconds: 1, endSeconds: 2 };
const short = { startSeconds: 5, endSeconds: 5.5 };
const map = [first, short, { startSeconds: 9, endSeconds: 12 }];

test('pauses around a time', () => {
  expect([2, 3].map((at) => findSilenceAt(map, at))).toEqual([first, null]);
  expect([1.5, 2.8, 3.5, 5.9].map((at) => findSpeechOnset(map, at))).toEqual([2, 2, 3.5, 5.5]);
  // A pause that contains the given time doesn't count as earlier, and a pause 3 s away is too far.
  expect([7, 5.2, 8.5].map((at) => findSilenceBefore(map, at))).toEqual([short, null, null]);
  expect([3, 5.0005, 6].map((at) => findSilenceAfter(map, at))).toEqual([short, short, null]);
  expect([pickCutInsideSilence(first, 0.3), pickCutInsideSilence(short, 0.5)]).toEqual([1.7, 5.25]);
});
