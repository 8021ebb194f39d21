import { expect, test } from 'vitest';
import { cutSegmentTracks, cutTrack, joinSegmentTracks, trackValueAt } from './face-rows.ts';

const rows = [
  [1, 0.2, 0.5, 0.1],
  [3, 0.4, 0.5, 0.1],
];

test('a track is read along its lines, a little beyond its ends, and never inside a gap', () => {
  const cases: [time: number, gaps: number[][], cx: number | null][] = [
    [2, [], 0.3],
    [3.2, [], 0.4],
    [3.4, [], null],
    [0.8, [], 0.2],
    [2, [[1, 3]], null],
    [1, [[0, 1]], 0.2],
    [3.2, [[3, 3.2]], null],
  ];
  for (const [time, gaps, cx] of cases) {
    const value = trackValueAt(rows, time, gaps);
    if (cx === null) expect(value).toBeNull();
    else expect(value?.[0]).toBeCloseTo(cx);
  }
});

test('a cut with another range keeps its faces, with joints at the new edges and gaps where nobody looked', () => {
  expect(cutTrack(rows, [], [1, 3.001], [1.5, 2.001])).toEqual({
    rows: [
      [1.5, 0.25, 0.5, 0.1],
      [2, 0.3, 0.5, 0.1],
    ],
    gaps: [],
  });
  expect(cutTrack(rows, [], [1, 3.001], [0, 5]).gaps).toEqual([
    [0, 1],
    [3.001, 5],
  ]);
});

test('a cut that ends where the camera changes has the face where it was until then', () => {
  const cut = {
    sourceStart: 1,
    sourceEnd: 4,
    faceTrack: [
      [1, 0.2, 0.5, 0.1],
      [1.9, 0.2, 0.5, 0.1],
      [2.1, 0.8, 0.5, 0.1],
    ],
  };
  const placesIn = (start: number, end: number) =>
    cutSegmentTracks({ ...cut, shots: [2] }, start, end).faceTrack!.map(([, cx]) => cx);
  expect([placesIn(1, 2), placesIn(2, 4)]).toEqual([
    [0.2, 0.2, 0.2],
    [0.8, 0.8],
  ]);
});

test('two persons are cut and joined each on their own', () => {
  const cut = (sourceStart: number, sourceEnd: number) => ({
    sourceStart,
    sourceEnd,
    faceTrackPeople: [
      [sourceStart, 0.2, 0.5, 0.1, 0],
      [sourceStart, 0.8, 0.5, 0.1, 1, 0.5],
    ],
    faceTrackPeopleGaps: [[sourceStart + 0.5, sourceEnd, 1]],
    shots: [sourceStart + 1],
  });
  const head = cutSegmentTracks(cut(0, 4), 0, 0.8);
  expect(head.faceTrackPeople?.map((row) => [row[0], row[1], row[4]])).toEqual([
    [0, 0.2, 0],
    [0, 0.8, 1],
  ]);
  expect(head.faceTrackPeopleGaps).toEqual([[0.5, 0.8, 1]]);
  expect(head).not.toHaveProperty('faceTrack');
  expect(head.shots).toEqual([]);

  const joined = joinSegmentTracks(cut(0, 4), cut(6, 8));
  expect(joined.faceTrackPeople).toHaveLength(4);
  expect(joined.faceTrackPeopleGaps).toEqual([
    [0.5, 6, 1],
    [4, 6, 0],
    [6.5, 8, 1],
  ]);
  expect(joined.shots).toEqual([1, 7]);
});
