import { expect, test } from 'vitest';
import {
  findSilenceAfter,
  findSilenceAt,
  findSilenceBefore,
  findSpeechOnset,
  pickCutInsideSilence,
} from './silence-map.ts';

const first = { startSeconds: 1, endSeconds: 2 };
const short = { startSeconds: 5, endSeconds: 5.5 };
const map = [first, short, { startSeconds: 9, endSeconds: 12 }];

test('pauses around a time', () => {
  expect([2, 3].map((at) => findSilenceAt(map, at))).toEqual([first, null]);
  expect([1.5, 2.8, 3.5, 5.9].map((at) => findSpeechOnset(map, at))).toEqual([2, 2, 3.5, 5.5]);
  // A pause that holds the time is not before it; one 3 s away is out of reach.
  expect([7, 5.2, 8.5].map((at) => findSilenceBefore(map, at))).toEqual([short, null, null]);
  expect([3, 5.0005, 6].map((at) => findSilenceAfter(map, at))).toEqual([short, short, null]);
  expect([pickCutInsideSilence(first, 0.3), pickCutInsideSilence(short, 0.5)]).toEqual([1.7, 5.25]);
});
