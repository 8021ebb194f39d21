import { expect, test } from 'vitest';
import { keepTitleLinesInside, liftTitleLines, titleBlockShift, titleFitFloor } from './title-fit.ts';

test('the lowest a title may reach lies above the picture', () => {
  const cases: [string, number | null, string, number | null][] = [
    ['blur-background', 16 / 9, '', 640],
    ['blur-background', 4 / 3, '', 539],
    ['blur-background', 1, '', 494],
    ['blur-background', null, 'title-middle-caption-bottom', 1400],
    ['original-fit', 0.5, '', 640],
    ['original-fit', 2, '', 674],
    ['square-title', null, '', 404],
    ['top-gradient', null, '', 576],
    ['bottom-info', null, '', null],
    ['bottom-info', null, 'title-middle-caption-bottom', 1120],
    ['square-title', null, 'bottom-info', null],
  ];
  for (const [layout, aspect, preset, floor] of cases)
    expect(titleFitFloor(layout, aspect, preset)).toBe(floor);
});

test('the lines of a title keep their distance when they are held inside the frame', () => {
  const tops = (pair: { line1MarginV: number; line2MarginV: number }) => Object.values(pair);
  expect(tops(keepTitleLinesInside(1790, 1850))).toEqual([1760, 1820]);
  expect(tops(keepTitleLinesInside(40, 140))).toEqual([60, 160]);
  expect(tops(liftTitleLines(100, 200, 120, 80))).toEqual([120, 220]);
  expect(tops(liftTitleLines(100, 200, 120, 80, false))).toEqual([120, 200]);
  expect([titleBlockShift([1700, 1790, 1880]), titleBlockShift([undefined])]).toEqual([-60, 0]);
});
