import { expect, test } from 'vitest';
import { readEvent } from '../kit/read-events.ts';
import { kitOf, written } from '../testing/kit.ts';
import * as style from './index.ts';

const k = kitOf().kit;
const brief = kitOf(1.1).kit;

test.each<[string, unknown, unknown]>([
  [
    'spring',
    style.scaleKeys(k, 0, 0, style.SPRING),
    '\\fscx0\\fscy0\\t(0,170,0.6,\\fscx118\\fscy118)\\t(170,280,\\fscx95\\fscy95)\\t(280,370,\\fscx102\\fscy102)\\t(370,450,\\fscx100\\fscy100)',
  ],
  [
    'glide',
    style.glide(k, { dx: 60 }),
    '\\org(540,-39040)\\frz0.08594\\t(0,285,0.45,\\frz-0.00859)\\t(285,460,1.4,\\frz0)\\t(2800,3000,2.2,\\frz0.04297)',
  ],
  ['late glide', style.glideAt(k, { dx: 60 }, 500), '\\org(540,-39040)\\frz0\\t(2300,2500,2.2,\\frz0.04297)'],
  [
    'cover',
    style.coverMove(k, 0, 7, -1080, 0, { at: [540, 1000] }),
    { move: [-1080, 7, 0, 7, 0, 300], tags: '\\org(540,41000)\\t(2740,3000,1.6,\\frz-1.70168)' },
  ],
  [
    'no exit or breath when brief',
    style.leave(brief) + style.breathe(brief, 0) + style.coverMove(brief, 0, 0, 9, 0).tags,
    '',
  ],
  [
    'neon',
    style
      .neonFlicker(k, 100, '30')
      .match(/(?<=\()\d+|(?<=,\\1a&H)\w+/g)!
      .join(),
    '100,FF,160,30,210,C0,270,30,360,A0,400,30,520,60,560,30,1600,B0,1670,30',
  ],
  ['text on colours', ['#2fd27a', '#ff7a45', '#fff'].map(style.onColor), ['#ffffff', '#14161c', '#ffffff']],
  ['equal digits', style.tabular('12', 100).parts.map(({ tags }) => tags), ['\\fsp12.2', '\\fsp0.0']],
  [
    'split number',
    style.splitNumber('약 1,234.5명'),
    { head: '약 ', value: 1234.5, tail: '명', decimals: 1, grouped: true },
  ],
  ['no count', style.splitNumber('010-1234-5678'), null],
  ['many decimals', style.writeNumber({ decimals: 25, grouped: true }, -1234.5), `-1,234.5${'0'.repeat(24)}`],
  [
    'bubble',
    style.bubblePath(k, 400, 120).path.split(' m ')[1],
    '61 98 l 115 98 b 107 136 65 155 56 166 b 60 145 72 129 61 98',
  ],
  [
    'dash round a corner',
    style.dashPath(
      [
        [0, 0],
        [10, 0],
        [10, 10],
      ],
      18,
      14,
      4,
    ),
    'm 0 2 l 10 2 l 10 -2 l 0 -2 m 8 0 l 8 8 l 12 8 l 12 0',
  ],
  [
    'brush',
    style.brushPath(
      [
        [0, 0],
        [100, 0],
      ],
      [20, 20],
    ),
    'm 0 10 l 100 10 l 105 9 l 109 5 l 110 0 l 109 -5 l 105 -9 l 100 -10 l 0 -10 l -5 -9 l -9 -5 l -10 0 l -9 5 l -5 9',
  ],
  [
    'pixel corners',
    style.pixelRectPath(100, 60, 10),
    'm 20 0 l 80 0 l 80 10 l 90 10 l 90 20 l 100 20 l 100 40 l 90 40 l 90 50 l 80 50 l 80 60 l 20 60 l 20 50 l 10 50 l 10 40 l 0 40 l 0 20 l 10 20 l 10 10 l 20 10',
  ],
  [
    'gingham',
    style.gingham(100, 50, 20).rows,
    'm 0 0 l 100 0 l 100 20 l 0 20 m 0 40 l 100 40 l 100 50 l 0 50',
  ],
  [
    'barcode',
    style
      .barcodePath(70, 10)
      .match(/(?<=m )\d+/g)!
      .slice(0, 3),
    ['0', '3', '7'],
  ],
])('%s', (_, found, expected) => {
  expect(found).toEqual(expected);
});

test('big text breaks into two rows only between words, and only when one row would be small', () => {
  const rowsOf = (text: string) => style.big(k, text).rows.length;
  expect(['이게 핵심', '오늘은 정말 중요한 이야기', '오늘은정말중요한이야기'].map(rowsOf)).toEqual([1, 2, 1]);
  expect(style.big(k, '핵심').px).toBe(240);
});

test('a count ends within a short motion, keeps the blank after its head, and fades only at the end', () => {
  const { events, settle } = written(
    (k) => style.countUp(k, 0, 0, '약 1234명', 100, { delay: 420, dur: 1100, group: true }),
    2,
  );
  expect([0, 9, 18].map((step) => readEvent(events[step]!)!.text)).toEqual([
    '약 0명',
    '약 1,080명',
    '약 1,234명',
  ]);
  expect(events.map((line) => line.includes('\\fad(0,0)')).indexOf(false)).toBe(18);
  const times = events.map((line) => line.split(',', 3));
  expect(times.slice(1).map(([, start]) => start)).toEqual(times.slice(0, -1).map(([, , end]) => end));
  expect(settle).toBe(420 + 820 + 320);
});

test('what is no amount stands from the start, without commas', () => {
  const namesSomething = (text: string) => {
    const { events } = written((k) => style.countUp(k, 0, 0, text, 100, { group: true }));
    return events.every((line) => readEvent(line)!.text === text);
  };
  const names = [
    '2024년 2026 2026.8.11 1588-1234 307호 S26 D-14 제3회 1위 3~5일 No.7'.split(' '),
    ['8월 11일', '오후 3시 30분', '3번 출구'],
  ].flat();
  const amounts = [
    '10년',
    '3시간',
    '1,234명',
    '10번',
    '약 3.5배',
    '39,000원',
    '-5°C',
    '3개월',
    '1만 9,900원',
  ];
  expect(names.filter((text) => !namesSomething(text))).toEqual([]);
  expect(amounts.filter(namesSomething)).toEqual([]);
});

test('a chip is sized by its text, and a sprig sprouts along its stem', () => {
  const chip = written((k) => style.pill(k, 500, 500, '#당황', 50, { fill: '#ff5c8a' }));
  expect(chip.events.join()).toMatch(
    /\\blur23.*\\pos\(500,506\).*\\blur11.*\\clip\(337,377,663,498\).*\\fsp-0\.5/,
  );
  const sprig = written((k) => style.leafSprig(k, 100, 100, 100, 0));
  const leaves = new Set(sprig.events.join().match(/(?<=\\org\()[\d,]+\)\\frz-?\d+/g));
  expect([...leaves]).toEqual([
    '125,103)\\frz38',
    '142,104)\\frz-34',
    '150,104)\\frz30',
    '167,104)\\frz-26',
    '183,102)\\frz22',
  ]);
  expect([chip.settle, sprig.settle]).toEqual([240, 580]);
});
