import { expect, test } from 'vitest';
import { kitOf, written } from '../testing/kit.ts';
import { drawFitted } from './draw-fitted.ts';
import { alignedExtent, extentOfEvents } from './read-events.ts';

const k = kitOf().kit;

test('writes texts and drawings inside the layer, and keeps the origin of a path', () => {
  const { events, settle } = written((k) => {
    k.text(10.5, 20, '{a}\\N', {
      box: '#102030',
      bold: true,
      start: -1,
      end: 9,
      tags: k.slideFrom(10, 20, 5, 0, 100),
    });
    k.shape(100, 200, 'm 10 20 l 60 80', { start: 1 });
    k.shape(100, 200, 'm 10 20 l 60 80', { an: 5, move: [0, 0, 100, 200] });
    k.shape(0, 0, k.disc(9), { start: 3 });
  });
  expect(events).toEqual([
    'Dialogue: 3,0:00:00.00,0:00:03.00,MotionBox,,0,0,0,,{\\an7\\fs44\\1c&HFFFFFF&\\b1\\3c&H302010&\\3a&H00&\\bord14\\shad0\\move(15,20,10,20,100,420)\\fad(0,250)}\\{a\\}\\\u2060N',
    'Dialogue: 3,0:00:01.00,0:00:03.00,MotionText,,0,0,0,,{\\an7\\pos(110,220)\\p1\\1c&H1C1614&\\1a&H00&\\bord0\\shad0\\fad(0,250)}m 0 0 l 50 60{\\p0}',
    'Dialogue: 3,0:00:00.00,0:00:03.00,MotionText,,0,0,0,,{\\an5\\move(0,0,100,200,0,300)\\p1\\1c&H1C1614&\\1a&H00&\\bord0\\shad0\\fad(0,250)}m 0 0 l 50 60{\\p0}',
  ]);
  expect(settle).toBe(420);
  expect(() => k.shape(0, 0, k.disc(9), { tags: k.slideFrom(0, 0, 1, 1) })).toThrow('move 옵션');
});

test.each<[unknown, unknown]>([
  [
    k.rrect(100, 50, 10),
    'm 10 0 l 90 0 b 96 0 100 4 100 10 l 100 40 b 100 46 96 50 90 50 l 10 50 b 4 50 0 46 0 40 l 0 10 b 0 4 4 0 10 0',
  ],
  [k.disc(100), 'm 100 50 b 100 78 78 100 50 100 b 22 100 0 78 0 50 b 0 22 22 0 50 0 b 78 0 100 22 100 50'],
  [k.arc(50, 50, 10, 0, 12), 'm 50 0 l 55 0 60 1 58 11 54 10 50 10'],
  [
    [k.mixColor('#000000', '#ffffff', 0.5), k.avatarColor('abc')],
    ['#808080', '#d8649e'],
  ],
  [k.wrapRows('a b cdefgh i', 4, (row) => row.length), ['a b', 'cdef', 'gh i']],
  [k.wrapRows('아침 여덟 시에 열어요', 6, (row) => row.length), ['아침', '여덟 시에', '열어요']],
  [k.wrapRows('열두 번째', 3, (row) => row.length), ['열두', '번째']],
  [['1,234명', '-5.5점', '3 7', '10월'].map((line) => k.trailingNumber(line)), [1234, -5.5, 7, 10]],
  [
    ['1월 12만', '치킨 2만 3천원', '집값 1.5억', '매출 2,000만 원', '운동 30분'].map((line) =>
      k.trailingNumber(line),
    ),
    [120_000, 23_000, 150_000_000, 20_000_000, 30],
  ],
  [['서울: 30%', '치킨 2만 3천원'].map(k.labelOf), ['서울', '치킨']],
  [k.chatTurns(['a', '10:30', 'https://b']).map(({ mine }) => mine), [false, true, false]],
  [
    k.chatTurns(['a', '민수：b', 'c', '나: d']).map(({ mine, name, text }) => `${mine} ${name} ${text}`),
    ['false  a', 'false 민수 b', 'false 민수 c', 'true  d'],
  ],
])('shapes and readers: %#', (found, expected) => {
  expect(found).toEqual(expected);
});

test.each([
  [1000, 1000],
  [2000, 1016],
  [20000, 2327],
])('a drawing %i units wide is fitted to %i', (units, width) => {
  const extent = (lines: readonly string[]) =>
    extentOfEvents(lines, (event) => alignedExtent(event, event.drawing!.w, 10));
  const { events } = written((k) =>
    drawFitted(k, (k) => k.shape(k.X, k.Y, k.rrect(units * k.U, 10, 0), { an: 5 }), {
      extent,
      margin: 16,
      redraws: 5,
    }),
  );
  expect(events).toHaveLength(1);
  expect(Math.abs(extent(events)!.x1 - extent(events)!.x0 - width)).toBeLessThanOrEqual(1);
});
