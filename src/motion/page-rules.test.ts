import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { chatCardSize, nameTagSize } from './card-sizes.ts';
import { MOTION_GROUPS, MOTION_TEMPLATES } from './catalogue.ts';
import { infoMotionEnterSeconds, motionEnterSeconds, secondsWithLines, usualSeconds } from './entrance.ts';
import { motionRange, motionSize } from './motion-size.ts';
import { storedLines } from './row.ts';
import { MOTION_ROWS, motionRow } from './rows.ts';
import { searchMotionRows, spokenQuery } from './search.ts';

const SQUARE = { width: 1080, height: 1080 };
const UPRIGHT = { width: 1080, height: 1920 };

test('a search ranks names before search words, and a sentence gives the word that finds something', () => {
  const rows = [
    { name: '하나', keywords: '큰막대기' },
    { name: '세로 막대', keywords: '' },
    { name: '둘', keywords: 'Bar 막대' },
    { name: '막대 그래프', keywords: '' },
    { name: '막 대', keywords: '' },
    { name: '셋', keywords: '원', id: 'round-ring' },
  ];
  const found = (query: string, limit?: number) =>
    searchMotionRows(rows, query, limit).map((row) => rows.indexOf(row));
  expect([
    found(' 막대'.normalize('NFD')),
    found('막대', 2),
    found('BAR'),
    found('ring'),
    found(' '),
  ]).toEqual([[4, 3, 2, 1, 0], [4, 3], [2], [5], []]);
  expect([spokenQuery(rows, '원래 이 막대에서는, 그렇죠'), spokenQuery(rows, '원을 봐요')]).toEqual([
    '막대',
    '',
  ]);
});

test.each([
  ['comment', ['', '첫 댓글', '', ''], ['', '첫 댓글']],
  ['bars', [' ', '', '서울  92 ', '', '부산 7'], ['', '서울 92', '부산 7']],
  ['bars', ['', ''], []],
])('the fields of %s, typed as %j, are stored as %j', (id, typed, lines) => {
  expect(storedLines(motionRow(id)!, typed)).toEqual(lines);
});

test('every template has its pictures, and no field can slip into the place of another', () => {
  const lacksPicture = (id: string) =>
    ['webp', 'webm'].some((type) => !existsSync(`src/ui/public/looks/motions/${id}.${type}`));
  expect(MOTION_TEMPLATES.filter(lacksPicture)).toEqual([]);
  const slipping = MOTION_ROWS.filter(({ fields }) =>
    fields.slice(0, -1).some(({ sample, item }) => !sample && !item),
  );
  expect(slipping.map(({ id }) => id)).toEqual([]);
});

test.each<[typeof motionEnterSeconds, string, string[], number, number | null]>([
  [motionEnterSeconds, 'typewriter', [], 3, 1.59],
  [motionEnterSeconds, 'typewriter', [''], 3, 0.49],
  [motionEnterSeconds, 'code-type', ['a'.repeat(40), 'b'.repeat(40)], 1, 2.42],
  [motionEnterSeconds, 'callout-words', [], 3, 1.31],
  [motionEnterSeconds, 'karaoke', ['가'], 9, 0.6],
  [motionEnterSeconds, 'karaoke', ['가나다라마바사'], 9, 2.4],
  [motionEnterSeconds, 'chat', ['하나', '둘'], 3, 1.02],
  [motionEnterSeconds, 'unknown', [], 3, null],
  [infoMotionEnterSeconds, 'toc', [...'가나다라'], 3, 0.92],
  [infoMotionEnterSeconds, 'checklist', [...'가나다라마바'], 3, 1.26],
  [infoMotionEnterSeconds, 'subscribe', [], 1, 0.81],
  [infoMotionEnterSeconds, 'nt-hand', [], 3, 1.07],
  [infoMotionEnterSeconds, 'shout', [], 3, null],
])('entrances: %#', (estimate, template, lines, seconds, expected) => {
  expect(estimate(template, lines, seconds)).toEqual(expected && expect.closeTo(expected, 6));
});

test('the estimates of a chat and of the name tags are the sizes that are drawn', () => {
  const chat = ['민수: 안녕', '오늘은 정말 중요한 이야기를 여러분께 빠짐없이 전해 드려요', '나: 좋아'];
  const cases = [
    { template: 'chat', lines: chat, size: chatCardSize(chat) },
    ...MOTION_GROUPS.names.flatMap((template) =>
      [['김하늘'], ['김하늘', '편집하는 사람']].map((lines) => ({
        template,
        lines,
        size: nameTagSize(template, lines),
      })),
    ),
  ];
  for (const { template, lines, size } of cases) {
    const drawn = motionSize({ template, lines, y: 0.1 }, SQUARE);
    const apart = Math.max(Math.abs(drawn.width - size.width), Math.abs(drawn.height - size.height));
    expect(apart, `${template} ${lines}`).toBeLessThan(0.035);
  }
  expect(nameTagSize('nt-glass', ['가'.repeat(40)]).width).toBeLessThanOrEqual(0.9);
});

test.each(['pie', 'speech', 'bars', 'board-film', 'burst'])(
  '%s can go to the edges and keeps its size',
  (template) => {
    const { x, y } = motionRange({ template, x: 0.3, y: 0.4 }, UPRIGHT);
    const full = motionSize({ template }, UPRIGHT).height;
    expect(y.gain * (y.most - y.least)).toBeGreaterThan(0.75 - full);
    for (const end of ['least', 'most'] as const)
      expect(motionSize({ template, x: x[end], y: y[end] }, UPRIGHT).height).toBeCloseTo(full, 2);
  },
);

test('a motion moves only along what it reads of its point', () => {
  const moves = (template: string) =>
    Object.values(motionRange({ template, x: 0.3, y: 0.4 }, UPRIGHT)).map(({ least, most }) => most > least);
  expect([moves('blackout'), moves('place-band')]).toEqual([
    [false, false],
    [false, true],
  ]);
});

test('a card that had time for its lines gets time for more, and a length by hand stays', () => {
  const says = (count: number) => Array.from({ length: count }, (_, index) => `말 ${index + 1}`);
  const withLines = (seconds: number, count: number) => {
    const chat = { id: 'a', kind: 'motion', template: 'chat', x: 0, y: 0, from: 2, to: 2 + seconds } as const;
    return secondsWithLines({ ...chat, lines: says(3) }, says(count));
  };
  const [three, six] = [3, 6].map((count) => usualSeconds({ template: 'chat', lines: says(count) }));
  expect(six! - three!).toBeCloseTo(1.8);
  expect([withLines(three!, 6), withLines(4, 6), withLines(9, 6), withLines(2, 6)]).toEqual([six, six, 9, 2]);
});
