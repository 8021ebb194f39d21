import { expect, test } from 'vitest';
import { IN_STEREO } from '#shared/render/in-stereo.ts';
import type { PlanSegment } from '#shared/render/render-types.ts';
import {
  getBodyStartInFinal,
  getSpedUpDuration,
  getSpeedAudioFilter,
  retimeFilter,
} from './playback-speed.ts';
import { applySegmentRates, getRateAudioFilter, segmentRate } from './segment-speed.ts';
import { segmentAudioFilter, segmentFrameCounts, segmentSampleCount } from './segment-timing.ts';

test('speeds reach ffmpeg in the shortest form', () => {
  expect(retimeFilter(1.25, 30)).toBe(',setpts=PTS/1.25,fps=30');
  expect(retimeFilter(1, 30)).toBe('');
  expect(getSpeedAudioFilter(0.75)).toBe(',atempo=0.75');
  expect(getSpedUpDuration(58, 1.25)).toBeCloseTo(46.4, 9);
  expect(getSpedUpDuration(-1, 1)).toBe(0);
});

test('the body begins behind what the file puts before it', () => {
  expect(getBodyStartInFinal({})).toBe(0);
  const all = { thumbnailStill: true, introVideoSeconds: 10, introCover: true, frameRate: 0 };
  expect(getBodyStartInFinal(all)).toBeCloseTo(11.2 + 1 / 30, 9);
});

test('the rate of a cut is its own speed over the clip’s', () => {
  const rates: [number | undefined, number, number][] = [
    [1.5, 1.25, 1.2],
    [2, 0.5, 4],
    [1.25, 1.25, 1],
    [undefined, 2, 1],
  ];
  for (const [cut, clip, rate] of rates) expect(segmentRate(cut, clip)).toBe(rate);
  const filters: [number, string][] = [
    [4, ',atempo=2,atempo=2'],
    [3, ',atempo=2,atempo=1.5'],
    [0.3, ',atempo=0.5,atempo=0.6'],
    [1, ''],
    [0, ''],
  ];
  for (const [rate, filter] of filters) expect(getRateAudioFilter(rate)).toBe(filter);
});

test('a cut with its own speed takes all its times onto the body', () => {
  const cut: PlanSegment = {
    id: 'a',
    startSeconds: 10,
    endSeconds: 13,
    durationSeconds: 3,
    speed: 1.5,
    text: '',
    purpose: '',
    captions: [
      {
        startSeconds: 1.5,
        endSeconds: 3,
        text: '말',
        words: [{ text: '말', from: -0.3, to: 0.6 }],
        cues: ['옛 줄', { text: '말', fromSeconds: null, toSeconds: 1.5 }],
      },
    ],
  };
  const plain = { ...cut, speed: 1 };
  const list = [plain];
  expect(applySegmentRates(list, 1)).toBe(list);
  expect(applySegmentRates([cut, plain], 1)).toEqual([
    {
      ...cut,
      rate: 1.5,
      sourceDurationSeconds: 3,
      durationSeconds: 2,
      captions: [
        {
          startSeconds: 1,
          endSeconds: 2,
          text: '말',
          words: [{ text: '말', from: expect.closeTo(-0.2, 9), to: expect.closeTo(0.4, 9) }],
          cues: ['옛 줄', { text: '말', fromSeconds: null, toSeconds: 1 }],
        },
      ],
    },
    plain,
  ]);
});

test('pieces never drift from the running length', () => {
  expect(segmentFrameCounts([1 / 3, 1 / 3, 1 / 3], 25)).toEqual([8, 9, 8]);
  expect(segmentFrameCounts([0.51, 0.51, 0.51], 30)).toEqual([15, 16, 15]);
  expect(segmentFrameCounts([0.01, 1], 30)).toEqual([1, 29]);
  expect(segmentSampleCount(15, 30)).toBe(24000);
  expect(segmentAudioFilter(30, 30, 48000, 1.5)).toBe(
    '[0:a]aresample=48000:async=1:first_pts=0,atempo=1.5,' +
      `aformat=sample_fmts=s16,${IN_STEREO},apad=whole_len=48000,atrim=end_sample=48000[sa]`,
  );
});
