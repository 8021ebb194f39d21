import { expect, test } from 'vitest';
import type { TitleStyleOptions } from '#shared/render/caption-types.ts';
import {
  getCaptionBarEvents,
  getTitleAnchorX,
  getTitleBackgroundEvents,
  getTitleEvents,
  getTitlePositionOverride,
} from './title-events.ts';
import { getFixedTitleStyleOptions, type TitleLike } from './title-style.ts';

const PORTRAIT = { x: 1080, y: 1920 };
const TITLE: TitleLike = { mode: 'fixed', line1: 'A', line2: 'B' };
const style = getFixedTitleStyleOptions('', TITLE, PORTRAIT);
const HEAD = 'Dialogue: 1,0:00:00.00,0:00:10.00';

test('each line is one event at its own place', () => {
  expect(getTitleEvents(TITLE, 10, style, PORTRAIT)).toEqual([
    `${HEAD},TitleMain,,0,0,0,,{\\an8\\pos(540,226)}A`,
    `${HEAD},TitleAccent,,0,0,0,,{\\an8\\pos(540,326)}B`,
  ]);
  expect(getTitleEvents(TITLE, 0.3, style, PORTRAIT)[0]).toContain('0:00:00.50');
  expect(getTitleEvents({ ...TITLE, mode: 'intro' }, 10, style, PORTRAIT)).toEqual([]);
  const only3 = { mode: 'fixed', line1: '', line2: '', line3: 'C' } as const;
  expect(getTitleEvents(only3, 10, style, PORTRAIT)).toEqual([]);
});

test('rows are anchored by their alignment and stay inside the frame', () => {
  const x = (more: Partial<TitleStyleOptions>) => getTitleAnchorX({ ...style, ...more }, PORTRAIT);
  expect([x({}), x({ alignment: 7 }), x({ alignment: 9 }), x({ alignment: 9, offsetX: 20 })]).toEqual([
    540, 96, 984, 1024,
  ]);
  expect([x({ column: { x: 200, width: 600 } }), x({ anchorX: 133 })]).toEqual([500, 133]);
  const y = (top: number) => getTitlePositionOverride(style, top, PORTRAIT);
  expect([y(20), y(1900)]).toEqual(['{\\an8\\pos(540,60)}', '{\\an8\\pos(540,1820)}']);
});

test('every row lies on copies of itself, and words keep off the colour behind them', () => {
  const emphasisKeywords = [
    { text: '노랑', color: 'yellow' },
    { text: '하양', color: 'white' },
  ];
  const rows = ['노랑', '하양'].map((text, row) => ({ text, marginV: 200 + 90 * row }));
  const events = getTitleEvents(
    { ...TITLE, line2: '', emphasisKeywords },
    10,
    { ...style, line1Rows: rows },
    PORTRAIT,
    {
      line1: {
        under: [{ style: 'TitleMainGlow', tags: '\\blur4' }],
        clash: '&H2600F5FF',
        edge: () => '\\3c&H111111&',
      },
    },
  );
  expect(events.map((event) => event.split(',').slice(3).join(','))).toEqual([
    'TitleMainGlow,,0,0,0,,{\\an8\\pos(540,200)}{\\blur4}노랑',
    'TitleMain,,0,0,0,,{\\an8\\pos(540,200)}노랑',
    'TitleMainGlow,,0,0,0,,{\\an8\\pos(540,290)}{\\blur4}{\\c&HFFFFFF&}하양{\\rTitleMainGlow\\blur4}',
    'TitleMain,,0,0,0,,{\\an8\\pos(540,290)}{\\c&HFFFFFF&\\3c&H111111&}하양{\\rTitleMain}',
  ]);
});

test('bars reach from the edge of the frame to the text', () => {
  const bar = (layout: string, title: TitleLike = TITLE) =>
    /l 1080 (\d+) l 0/.exec(
      getTitleBackgroundEvents(
        title,
        10,
        layout,
        getFixedTitleStyleOptions(layout, title, PORTRAIT),
        'top-bar',
        PORTRAIT,
      )[0] ?? '',
    )?.[1];
  expect([
    bar(''),
    bar('square-title'),
    bar('original-fit', { ...TITLE, line3: 'C', sourceAspectRatio: 16 / 9 }),
    bar('square-title', { ...TITLE, line3: 'C' }),
  ]).toEqual(['510', '420', '656', '502']);
  expect(bar('', { ...TITLE, line1: '', line2: '' })).toBeUndefined();
  expect(getCaptionBarEvents([1], 10, '', 'bar', { x: 1080, y: 1080 })).toEqual([
    'Dialogue: 0,0:00:00.00,0:00:10.00,CaptionBar,,0,0,0,,{\\an7\\pos(0,0)\\p1}m 0 816 l 1080 816 l 1080 1080 l 0 1080{\\p0}',
  ]);
  expect(getCaptionBarEvents([], 10, '', 'bar', PORTRAIT)).toEqual([]);
});
