import { expect, test } from 'vitest';
import type { TitleLineMeasure, TitleStyleOptions } from '#shared/render/caption-types.ts';
import { titleLinesOf } from './title-block.ts';
import { layOutTitle, type TitleRoom, wrapTitleRows } from './title-rows.ts';

/** Every character is as wide as the font size. */
const line = (text: string): TitleLineMeasure => ({
  text,
  measure: (part) => Array.from(part).length,
  upem: 1,
  emPx: 103,
});

const STYLE: TitleStyleOptions = {
  line1Size: 80,
  line2Size: 80,
  line1MarginV: 200,
  line2MarginV: 300,
  alignment: 8,
  offsetX: 0,
};
const ROOM: TitleRoom = {
  width: 920,
  spacing: 0,
  floorY: 1900,
  spare: 0,
  minTop: 90,
  fills: false,
  captionSize: 40,
};

/** The rows of all lines, and the sizes of their letters. */
function laid(
  texts: string[],
  room: Partial<TitleRoom> = {},
  size = 80,
  more: Partial<TitleStyleOptions> = {},
) {
  const style = { ...STYLE, line1Size: size, line2Size: size, line2MarginV: 200 + 1.25 * size, ...more };
  const measures = texts.map((text) => (text ? line(text) : null));
  const lines = titleLinesOf(layOutTitle(style, texts, measures, { ...ROOM, ...room }));
  return {
    rows: lines.flatMap(({ rows = [] }) => rows.map(({ text }) => text)),
    tops: lines.flatMap(({ rows = [] }) => rows.map(({ marginV }) => marginV)),
    sizes: lines.map((each) => each.size),
  };
}

test('a text folds into the fewest rows that fit, between words where it has any', () => {
  const wrap = (text: string, available: number) => wrapTitleRows(line(text), 10, available);
  expect(wrap('하나 둘 셋', 200)).toEqual(['하나 둘 셋']);
  expect(wrap('이제 구청 안 가도 됩니다', 80)).toEqual(['이제 구청', '안 가도 됩니다']);
  expect(wrap('성수동 골목 안 작은 카페', 100)).toEqual(['성수동', '골목 안 작은 카페']);
  expect(wrap('무인 카페 3년 차 사장이 말하는', 100)).toEqual(['무인 카페 3년 차', '사장이 말하는']);
  expect(wrap('가나다라마바사', 30)).toHaveLength(3);
  expect(wrap('가', 5)).toEqual(['가']);
  expect(wrap('会社を辞めて気づいたお金の使い方', 110)).toEqual(['会社を辞めて気づいた', 'お金の使い方']);
  expect(wrap('👨‍👩‍👧‍👦👨‍👩‍👧‍👦', 70)).toEqual(['👨‍👩‍👧‍👦', '👨‍👩‍👧‍👦']);
  // A text that is too long for any number of rows is wrapped all the same.
  expect(wrap('가나다라 마바사아 자차카타', 10)).toHaveLength(3);
});

test.each([
  [
    '아이가 밥을 안 먹을 때 엄마가 절대 하면 안 되는 말',
    '아이가 밥을 안 먹을 때 / 엄마가 절대 하면 안 되는 말',
  ],
  ['비가 오는 날 차를 세우면 안 되는 곳', '비가 오는 날 / 차를 세우면 안 되는 곳'],
  ['다이어트할 때 밥을 끊으면 안 되는 이유', '다이어트할 때 / 밥을 끊으면 안 되는 이유'],
  ['월세 60만 원 vs 전세 2억 뭐가 이득일까', '월세 60만 원 vs / 전세 2억 뭐가 이득일까'],
  ['비 온 다음 날 산에 가면 안 되는 이유', '비 온 다음 날 / 산에 가면 안 되는 이유'],
  ['설날에 모두 모이면', '설날에 모두 모이면'],
])('%s breaks between its clauses: %s', (text, rows) => {
  expect(laid([text, ''], { floorY: 480 }).rows.join(' / ')).toBe(rows);
});

test('a larger size never gives fewer rows or smaller letters', () => {
  const titles = [
    ['시험 전날 절대 하면 안 되는 것', '세 가지만 기억하세요'],
    ['주식으로 3천만원 잃고 배운 점', '절대 빚내지 마세요'],
    ['할머니가 마지막으로 남긴 편지', ''],
    ['냉장고에 절대 넣으면 안 되는 채소', ''],
  ];
  for (const texts of titles)
    for (const floorY of [420, 520, 700]) {
      const steps = Array.from({ length: 25 }, (_, step) => {
        const size = 60 + 5 * step;
        return laid(texts, { floorY }, size, { line2MarginV: 200 + size });
      });
      for (const [at, { rows, sizes }] of steps.slice(1).entries()) {
        const before = steps[at]!;
        expect(rows.length, texts[0]).toBeGreaterThanOrEqual(before.rows.length);
        expect(
          Math.min(...sizes.map((size, index) => size - before.sizes[index]!)),
          texts[0],
        ).toBeGreaterThan(-1);
      }
    }
});

test('a long title moves up first and then shrinks, the lines with large letters before the others', () => {
  const high = laid(['가'.repeat(10), '나'.repeat(10)], { floorY: 300 });
  expect([high.tops[0], high.sizes]).toEqual([120, [80, 80]]);
  const low = laid(['가'.repeat(16), '나'.repeat(5)], { floorY: 230 }, 120);
  expect(low.sizes).toEqual([57, 68]);
  expect(low.tops[0]).toBeLessThan(92);
  expect(low.tops[1]! + 68).toBeLessThanOrEqual(230);
});

test('letters smaller than the captions are worth another row', () => {
  const text = '국민연금 조기수령 신청자격 총정리';
  const rowsWith = (captionSize: number) => laid([text, ''], { floorY: 330, captionSize }).rows.length;
  expect([rowsWith(40), rowsWith(90)]).toEqual([1, 2]);
});

test('a title that fills the width has larger letters, and those of small fonts may be larger', () => {
  expect(laid(['가'.repeat(8), '나'.repeat(16)], { fills: true })).toMatchObject({
    sizes: [115, 57],
    tops: [200, 324],
  });
  const small = { ...line('가나'), ink: { top: 0.2, bottom: 0.7 } };
  const heightIn = (measure: TitleLineMeasure) =>
    layOutTitle(STYLE, ['가나', ''], [measure, null], { ...ROOM, minTop: 200, floorY: 250 }).line1Size;
  expect(heightIn(small)).toBeGreaterThan(heightIn(line('가나')));
});

test('an enlarged word pushes what stands below it, and a line without a known font keeps its row', () => {
  const grown = (word: string, room: Partial<TitleRoom> = {}) =>
    layOutTitle(STYLE, ['크게', '작게'], [line('크게'), null], { ...ROOM, ...room }, (row) =>
      row === word ? 0.5 : 0,
    );
  expect(grown('')).toMatchObject({ line1MarginV: 200, line2MarginV: 300, line2Size: 80 });
  expect(grown('크게')).toMatchObject({ line2MarginV: 340 });
  expect(grown('작게')).toMatchObject({ line2MarginV: 300, wordGrowBottom: 40 });
  expect(grown('크게', { floorY: 400, minTop: 190 }).line1Size).toBeLessThan(80);
});
