import { expect, test } from 'vitest';
import { roundTo } from '#shared/numbers.ts';
import { PEOPLE_LIMITS, summarizeCrowd, summarizeFaces } from '../framing/face-summary.ts';
import { cutOf, faceAt, samplesOf, sway } from '../testing/samples.ts';
import { peopleIn, stickyFaces } from './face-follow.ts';
import { buildPeopleTrack, buildTrack, expandTrack } from './face-track.ts';
import { shotsIn } from './shots.ts';

const [left, right] = [faceAt(0.2), faceAt(0.8)];
const large = faceAt(0.8, 0.28);

test.each([
  [
    'two of about one size',
    [
      [left, faceAt(0.8, 0.19)],
      [left, faceAt(0.8, 0.22)],
      [faceAt(0.8, 0.22), left],
    ],
    [0.2, 0.2, 0.2],
  ],
  [
    'a larger one, three times in a row',
    [[left], [left, large], [left], [left, large], [left, large], [left, large]],
    [0.2, 0.2, 0.2, 0.2, 0.2, 0.8],
  ],
  ['two others when it is gone', [[left], ...Array(3).fill([faceAt(0.95), large])], [0.2, null, null, 0.8]],
  ['one other when it is gone', [[left], [], [right]], [0.2, null, 0.8]],
  ['one other when it looks away', [[left, right], [right], [left, right]], [0.2, null, 0.2]],
])('the main face beside %s', (_, frames, places) => {
  const chosen = stickyFaces(frames.map((faces) => ({ faces })));
  expect(chosen.map((face) => face && roundTo(face.cx, 3))).toEqual(places);
});

test('a chosen person is followed past a neighbour of their size, and through a gap', () => {
  const isAway = (index: number) => index === 0 || (index >= 8 && index < 14);
  const cut = cutOf(24, (index) => [faceAt(0.42), ...(isAway(index) ? [] : [faceAt(0.53 + index / 200)])]);
  const { rows, gaps, followed } = buildTrack(cut, { cx: 0.54, cy: 0.4, h: 0.2 });
  expect([followed, gaps]).toEqual([true, [[1.75, 3.5]]]);
  expect(rows.map(([time, cx]) => [time, cx])).toEqual([
    [0.25, 0.535],
    [1.75, 0.565],
    [3.5, 0.6],
    [5.75, 0.645],
  ]);
  expect(buildTrack(cut, { cx: 0.05, cy: 0.9, h: 0.05 })).toMatchObject({
    followed: false,
    rows: { length: 2 },
  });
});

test('the few rows that are kept give the way back, and nothing inside a gap', () => {
  const place = (index: number) => 0.5 + 0.3 * Math.sin(index / 12);
  const track = buildTrack(
    cutOf(120, (index) => (index === 50 || index > 115 ? [] : [faceAt(place(index))])),
  );
  expect(track.rows.length).toBeLessThan(25);
  expect(track.gaps).toEqual([
    [12.25, 12.75],
    [28.75, 30],
  ]);
  const entries = expandTrack(track, 0, 30);
  expect(entries.flatMap((row, index) => (row ? [] : index))).toEqual([50, 116, 117, 118, 119]);
  expect(Math.max(...entries.map((row, index) => (row ? Math.abs(row[1]! - place(index)) : 0)))).toBeLessThan(
    0.032,
  );
});

test('a face that is rare gives no summary, and that of a photo only one for texts', () => {
  const seenIn = (count: number) =>
    samplesOf(10, (index) => (index < count ? [faceAt(0.3 + index / 100)] : []));
  expect(summarizeFaces(seenIn(3))).toEqual({ cx: 0.31, cy: 0.4, h: 0.2, aspect: 1.7778 });
  expect([seenIn(2), samplesOf(5, () => [left]), []].map((samples) => summarizeFaces(samples))).toEqual([
    null,
    null,
    null,
  ]);
  const photo = summarizeFaces(
    samplesOf(5, () => [left]),
    undefined,
    { inPhoto: true },
  );
  expect(photo).toMatchObject({ cx: 0.2, cy: 0.4 });
  expect(summarizeFaces(seenIn(3), undefined, { inPhoto: true })).toBeNull();
});

test('people are numbered from the left; one who walks stays one, and a false find is dropped', () => {
  const { samples, times } = cutOf(20, (index) => [
    right,
    faceAt(0.1 + index / 50),
    ...(index === 7 ? [faceAt(0.6, 0.05)] : []),
  ]);
  expect(peopleIn(samples, times, { minFace: 0.03 })).toMatchObject([
    { id: 0, cx: 0.29, seen: 20 },
    { id: 1, cx: 0.8 },
  ]);
});

const seeds = [0.5, 0.9].map((cx) => ({ cx, cy: 0.4, h: 0.1 }));
const row = (index: number, mouths: (number | undefined)[] = []) =>
  [0.1, 0.3, 0.5, 0.9].map((cx, who) =>
    faceAt(cx + sway(index), who < 2 ? 0.12 : 0.1, { mouth: mouths[who] }),
  );

test.each([
  [
    'close-ups that take turns',
    (index: number) => [faceAt((index < 5 ? 0.3 : 0.7) + sway(index) * (index % 5 ? 1 : 0))],
    undefined,
    [0.3, 0.7],
  ],
  [
    'two who sit too close',
    (index: number) => [faceAt(0.4 + sway(index)), faceAt(0.57 + sway(index))],
    undefined,
    undefined,
  ],
  [
    'two before a poster',
    (index: number) => [faceAt(0.2 + sway(index)), faceAt(0.5 + sway(index)), large],
    undefined,
    [0.2, 0.5],
  ],
  ['a crowd, by size', row, undefined, [0.1, 0.3]],
  ['a crowd, by mouths', (index: number) => row(index, [0.05, 0.01, 0.04]), undefined, [0.1, 0.5]],
  ['a crowd, by choice', row, seeds, [0.5, 0.9]],
])('the pair of %s', (_, faces, pair, places) => {
  const { people } = summarizeCrowd(samplesOf(10, faces), 16 / 9, PEOPLE_LIMITS, pair);
  expect(people?.map(({ cx }) => cx)).toEqual(places);
});

test("the rows of a pair carry their mouth scores, and never a third person's face", () => {
  const speaker = faceAt(0.2, 0.2, { mouth: 0.06, head: 0.01 });
  const cut = cutOf(4, (index) => [speaker, faceAt(0.7), ...(index < 2 ? [faceAt(0.6)] : [])]);
  const [one, other, third] = [0.2, 0.6, 0.7].map((cx) => ({ cx, cy: 0.4, h: 0.2, aspect: 1 }));
  const track = buildPeopleTrack(
    cut,
    { people: [one!, other!], others: [third!] },
    { minFace: 0.05, everyRow: true },
  )!;
  expect(track.rows.slice(0, 2)).toEqual([
    [0, 0.2, 0.4, 0.2, 0, 0.06, 0.01],
    [0, 0.6, 0.4, 0.2, 1],
  ]);
  expect([track.rows.length, track.gaps]).toEqual([6, [[0.25, 1, 1]]]);
});

test('shots come from the picture first and from jumps of faces, and keep a second apart, but for a cut’s first and last one', () => {
  const closer = cutOf(120, (index) => [faceAt(0.5, index < 80 ? 0.1 : 0.3)]);
  expect(shotsIn(closer, [11.2, 0.3, 0.7, 10, 10.6, 29.3])).toEqual([0.7, 10, 11.2, 19.875, 29.3]);
  expect(shotsIn(closer, [19.9])).toEqual([19.9]);
  const takingTurns = cutOf(40, (index) => [faceAt(0.2, index < 20 ? 0.21 : 0.19), right]);
  expect(shotsIn(takingTurns, [])).toEqual([]);
});
