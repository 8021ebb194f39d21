import { expect, test } from 'vitest';
import { edited, sampleProject } from '../../testing/sample-project.ts';
import type { Segment } from '../project-types.ts';
import { freeCaptionSpan, handSpan, splitLineAt } from './hand-captions.ts';

/** The cut lasts 5 s and has lines from 0 to 2.5 s and from 3 to 4.5 s. */
const cut = sampleProject.clips[0]!.segments[0] as Segment;

test("a line of one's own fits between the spoken ones", () => {
  const cases: [time: number, text: string, span: object | null][] = [
    [1, '', null],
    [2.6, '', { from: 2.6, to: 2.9 }],
    [2.9, '긴 글이라서 더 오래', { from: 2.7, to: 3 }],
    [4.6, '', { from: 4.6, to: 4.9 }],
    [5, '', null],
  ];
  for (const [time, text, span] of cases) expect(freeCaptionSpan(cut, time, text)).toEqual(span);
  const later = { ...cut, sourceStart: 100, sourceEnd: 110, captions: [] };
  expect(freeCaptionSpan(later, 102, '여덟 글자입니다요')).toEqual({ from: 102, to: 103 });
});

test('hand-set times give way to spoken lines, and go when too little is left', () => {
  const cases: [from: number, to: number, span: object | null][] = [
    [2, 4, { fromSeconds: 2.5, toSeconds: 3 }],
    [2, 2.7, null],
    [4.5, 9, { fromSeconds: 4.5, toSeconds: 5 }],
    [-1, 2, null],
  ];
  for (const [from, to, span] of cases) expect(handSpan({ from, to }, cut, cut.captions)).toEqual(span);
});

test('a sung line goes on in the second part of its cut', () => {
  const add = {
    type: 'add-segment',
    clipId: 'clip',
    segmentId: 'song',
    sourceStart: 12,
    sourceEnd: 20,
  } as const;
  const song = edited(sampleProject, add);
  const clip = song.clips[0]!;
  const lyric = {
    captionId: 'l',
    text: '나의 살던 고향은 꽃피는',
    fromSeconds: 1,
    toSeconds: 5,
    hand: { from: 13, to: 17 },
    lyric: true,
    wordStart: null,
    wordEnd: null,
  } as const;
  const segments = clip.segments.map((part) => (part.id === 'song' ? { ...part, captions: [lyric] } : part));
  const split = (at: number) =>
    edited(
      { ...song, clips: [{ ...clip, segments }] },
      { type: 'split-segment', clipId: 'clip', segmentId: 'song', atSourceSeconds: at, newSegmentId: 'rest' },
    )
      .clips[0]!.segments.slice(2)
      .map((part) => part.captions.map(({ text, hand }) => [text, hand?.from, hand?.to]));
  expect(split(15)).toEqual([[['나의 살던', 13, 15]], [['고향은 꽃피는', 15, 17]]]);
  expect(split(13.1)).toEqual([[], [['나의 살던 고향은 꽃피는', 13.1, 17]]]);
  expect(split(16.9)).toEqual([[['나의 살던 고향은 꽃피는', 13, 17]], []]);
});

test('a line is broken between words, nearest to the wanted share of its letters', () => {
  expect(splitLineAt('가나 다라 마바 사아', 0.5)).toEqual(['가나 다라', '마바 사아']);
  expect(splitLineAt('하나', 0.2)).toEqual(['하나', '하나']);
  expect(splitLineAt(' ', 0.5)).toEqual(['', '']);
});
