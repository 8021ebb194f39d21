import { expect, test } from 'vitest';
import { readPayload } from '#shared/render/read-payload.ts';
import { type CutOptions, getCandidateSegments, limitSegmentsForPreview } from './render-cuts.ts';

const cut = (sourceStartSeconds: unknown, sourceEndSeconds?: unknown, more = {}) => ({
  sourceStartSeconds,
  sourceEndSeconds,
  ...more,
});
const line = (startSeconds: number, endSeconds: number, more = {}) => ({
  startSeconds,
  endSeconds,
  text: `${startSeconds}초`,
  ...more,
});
/** Returns the cuts for a clip without second cameras. */
const cutsOf = (candidate: object, options: Partial<CutOptions> = {}) =>
  getCandidateSegments(readPayload({ candidate }).candidate!, { angleFile: () => null, ...options });
const ms = (seconds: number) => Math.round(seconds * 1000) / 1000;
const ranges = (cuts: { startSeconds: number; endSeconds: number }[]) =>
  cuts.map(({ startSeconds, endSeconds }) => [ms(startSeconds), ms(endSeconds)]);

test('keeps cuts of half a second and more inside the source, and numbers them as they were sent', () => {
  const segments = [cut(-2, 0.5), cut(10, 10.499), cut(59.5, 63), cut(20), cut(30, 25), 'x', cut('40', '41')];
  const cuts = cutsOf({ segments }, { mediaDurationSeconds: 60 });
  expect(cuts.map(({ id }) => id)).toEqual(['segment-1', 'segment-3', 'segment-7']);
  expect(ranges(cuts)).toEqual([
    [0, 0.5],
    [59.5, 60],
    [40, 41],
  ]);
});

test('carries a field only when it is valid', () => {
  const sent = {
    coldOpen: 'yes',
    frame: { zoom: 3.5, alignX: 20 },
    dualTop: { alignX: 100 },
    face: { cx: 0.5, cy: 0.4, h: 0.2, aspect: 16 / 9, look: 0 },
    faceTrack: [[1, 0.5, 0.5, 'x']],
    faceInAngle: true,
    transitionLength: 'long',
    transitionSound: 'pop',
    speed: 1.37,
    personBlur: false,
  };
  const [read] = cutsOf({ segments: [cut(1, 9, sent)] }, { clipMirror: true });
  expect(read).toEqual({
    id: 'segment-1',
    startSeconds: 1,
    endSeconds: 9,
    durationSeconds: 8,
    originalStartSeconds: 1,
    originalEndSeconds: 9,
    face: { cx: 0.5, cy: 0.4, h: 0.2, aspect: 16 / 9 },
    dualTop: { alignX: 100 },
    mirror: true,
    personBlur: false,
    speed: 1.35,
    text: '',
    purpose: '',
    captions: [],
    captionsExcludedMarked: true,
    excludedCaptionIndexes: [],
  });
});

test('moves edges into the pauses, neighbours never over the same sound', () => {
  const silenceMap = [
    { startSeconds: 8.6, endSeconds: 9.2 },
    { startSeconds: 15, endSeconds: 16 },
    { startSeconds: 23, endSeconds: 26 },
  ];
  const segments = [
    cut(10, 15.4, { captions: [line(0.2, 4.9)] }),
    cut(15.6, 25, { captions: [line(0.5, 7.4)] }),
  ];
  const options = { mediaDurationSeconds: 25.5, trimMode: 'normal', silenceMap } as const;
  const cuts = cutsOf({ segments }, options);
  // The cut is extended into the pause before the speech, and ends just after the last word.
  expect(ranges(cuts)).toEqual([
    [9.05, 15.3],
    [15.85, 23.3],
  ]);
  expect(ranges(cuts[0]!.captions)).toEqual([[1.15, 5.85]]);
  expect(cuts[0]).toMatchObject({ originalStartSeconds: 10, originalEndSeconds: 15.4 });
});

test('a cut from a second camera grows no further than its recording', () => {
  const silenceMap = [
    { startSeconds: 8, endSeconds: 10 },
    { startSeconds: 14, endSeconds: 16 },
  ];
  const angle = { path: '/side.mp4', offset: -9.9 };
  const segments = [cut(10.2, 13.8, { angle, captions: [line(0.1, 3.6)] })];
  const options = { trimMode: 'light', silenceMap, angleFile: () => angle } as const;
  expect(ranges(cutsOf({ segments }, options))).toEqual([[9.72, 14.5]]);
  expect(ranges(cutsOf({ segments }, { ...options, angleSeconds: new Map([['/side.mp4', 4.2]]) }))).toEqual([
    [9.9, 14.1],
  ]);
});

test('brings back no words that the user cut out, and keeps the lines that they set into a pause', () => {
  const silenceMap = [
    { startSeconds: 9, endSeconds: 10 },
    { startSeconds: 15, endSeconds: 20 },
  ];
  const byUser = { boundaryEditedByUser: true };
  const segments = [
    cut(10, 12, { ...byUser, captions: [line(0, 2)] }),
    cut(13, 20, { ...byUser, captions: [line(0, 2), line(3, 4, { hand: true })] }),
  ];
  const cuts = cutsOf({ segments }, { mediaDurationSeconds: 60, trimMode: 'normal', silenceMap });
  expect(ranges(cuts)).toEqual([
    [10, 12],
    [13, 17],
  ]);
  expect(ranges(cuts[1]!.captions)).toEqual([
    [0, 2],
    [3, 4],
  ]);
});

test('scenes that were put in another order all stay, and none plays the sound of the next', () => {
  const silenceMap = [{ startSeconds: 6.3, endSeconds: 6.7 }];
  const times = [
    [8.3, 10.3],
    [7.6, 8.3],
    [5.7, 7.6],
  ] as const;
  const segments = times.map(([from, to]) => cut(from, to, { captions: [line(0, to - from)] }));
  const options = { mediaDurationSeconds: 60, trimMode: 'normal', silenceMap } as const;
  expect(ranges(cutsOf({ segments }, options))).toEqual(times);
});

test('plays one piece for each line that was kept, and nothing when none was', () => {
  const captions = [line(0, 2), line(2, 4), line(4, 6)];
  const clip = (excludedCaptionIndexes: number[]) => ({
    hook: '지운 말',
    startSeconds: 10,
    endSeconds: 16,
    segments: [cut(10, 16, { id: 'a', captions, excludedCaptionIndexes })],
  });
  const pieces = cutsOf(clip([1]));
  expect(pieces.map(({ id }) => id)).toEqual(['a-cue-1', 'a-cue-3']);
  expect(ranges(pieces)).toEqual([
    [10, 12],
    [14, 16],
  ]);
  expect(cutsOf(clip([0, 1, 2]))).toEqual([]);
  const [flat] = cutsOf({ hook: '첫 말', startSeconds: 10 });
  expect(flat).toMatchObject({ id: 'segment-1', startSeconds: 10, endSeconds: 11, text: '첫 말' });
});

test.each([
  [
    [20, 20],
    [20, 8],
  ],
  [[27.7, 5], [27.7]],
  [
    [0.3, 40],
    [0.3, 40],
  ],
])('a preview of cuts of %j s plays %j s', (lengths, played) => {
  const cuts = lengths.map((length, index) => ({
    id: `${index}`,
    startSeconds: 100 * index,
    endSeconds: 100 * index + length,
    durationSeconds: length,
    text: '',
    purpose: '',
    captions: [line(0, 0.2), line(7.9, 12)],
  }));
  const limited = limitSegmentsForPreview(cuts);
  expect(limited.map(({ durationSeconds }) => durationSeconds)).toEqual(played);
  // The second line is dropped, because it would only flash at the new end.
  if (played[1] === 8) expect(limited[1]?.captions).toEqual([line(0, 0.2, { endSeconds: 0.35 })]);
});
