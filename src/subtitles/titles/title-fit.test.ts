import { expect, test } from 'vitest';
import type { TitleLineMeasure, TitleStyleOptions } from '#shared/render/caption-types.ts';
import {
  fitTitleStyle,
  keepTitleLinesInside,
  liftTitleLines,
  lineWidth,
  titleBlockShift,
  titleFitFloor,
} from './title-fit.ts';
import { growTitleRows, layoutTitleRows, wrapTitleRows, wrapTitleStyle } from './title-rows.ts';

/** Every character is as wide as the font size. */
const line = (text: string): TitleLineMeasure => ({
  text,
  measure: (part) => Array.from(part).length,
  upem: 1,
  emPx: 103,
});
/** Chinese may break before any character. */
const letters = (count: number) => line('字'.repeat(count));

const style: TitleStyleOptions = {
  line1Size: 80,
  line2Size: 80,
  line1MarginV: 200,
  line2MarginV: 300,
  alignment: 8,
  offsetX: 0,
};
const three = { ...style, line3Size: 80, line3MarginV: 400 };
const frame = { playResX: 1080, margin: 80 };

test('width counts the gaps between letters and the room the outline takes', () => {
  expect(lineWidth(letters(10), 80, 5)).toBe(845);
  const fill = (count: number, more = {}) =>
    fitTitleStyle(style, [letters(count), null], { ...frame, floorY: 1900, ...more }).line1Size;
  expect([fill(8), fill(8, { outline: 20 }), fill(8, { spacing: 10 }), fill(2), fill(40)]).toEqual([
    115, 110, 106, 192, 48,
  ]);
});

test('filling hangs each line under the one above and shrinks all of them to the floor', () => {
  const fill = (base: TitleStyleOptions, floorY: number | null, count = 2) =>
    fitTitleStyle(base, [letters(8), letters(16), letters(16)].slice(0, count), { ...frame, floorY });
  expect(fill(style, 1900)).toEqual({ ...style, line1Size: 115, line2Size: 57, line2MarginV: 324 });
  expect(fill(style, 290)).toEqual({ ...style, line1Size: 57, line2Size: 28, line2MarginV: 262 });
  expect(fill(three, 1900, 3)).toMatchObject({ line2MarginV: 324, line3Size: 57, line3MarginV: 386 });
  expect(fill(style, null)).toBe(style);
  const reversed = { ...style, line2MarginV: 100 };
  expect(fill(reversed, 1900)).toBe(reversed);
});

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

test('a long line folds into the fewest rows that fit, between words where it has any', () => {
  const wrap = (text: string, available: number) => wrapTitleRows(line(text), 10, available);
  expect(wrap('하나 둘 셋', 200)).toEqual(['하나 둘 셋']);
  expect(wrap('하나 둘셋 넷다섯 여섯', 80)).toEqual(['하나 둘셋', '넷다섯 여섯']);
  expect(wrap('이제 구청 안 가도 됩니다', 80)).toEqual(['이제 구청', '안 가도 됩니다']);
  expect(wrap('오늘 바로 시작해 보세요.', 110)).toEqual(['오늘 바로', '시작해 보세요.']);
  expect(wrap('성수동 골목 안 작은 카페', 100)).toEqual(['성수동', '골목 안 작은 카페']);
  expect(wrap('무인 카페 3년 차 사장이 말하는', 100)).toEqual(['무인 카페 3년 차', '사장이 말하는']);
  expect(wrap('아이가 밥을 안 먹을 때 제가 제일 먼저 바꾼 한 가지', 130)).toEqual([
    '아이가 밥을',
    '안 먹을 때 제가',
    '제일 먼저 바꾼 한 가지',
  ]);
  expect(wrap('가나다라마바사', 30)).toEqual(['가나다', '라마', '바사']);
  expect(wrap('가', 5)).toEqual(['가']);
  expect(wrap('会社を辞めて気づいたお金の使い方', 110)).toEqual(['会社を辞めて気づいた', 'お金の使い方']);
  expect(wrap('👨‍👩‍👧‍👦👨‍👩‍👧‍👦', 70)).toEqual(['👨‍👩‍👧‍👦', '👨‍👩‍👧‍👦']);
  // When the widths differ by less than 4 %, the longer first row is preferred, although that makes the widest row
  // wider.
  expect(wrap(`${'가'.repeat(26)} 나나 ${'다'.repeat(25)}`, 300)).toEqual([
    `${'가'.repeat(26)} 나나`,
    '다'.repeat(25),
  ]);
  // A text that is too long for any number of rows is wrapped all the same.
  expect(wrap('가나다라 마바사아 자차카타', 10)).toHaveLength(3);
});

test('a folded title stays inside the width at every size, and above the floor', () => {
  const limits = { ...frame, floorY: 1900, minTop: 90 };
  expect(wrapTitleStyle(style, [letters(5), letters(5)], limits)).toBeNull();
  const wrapped = wrapTitleStyle(style, [letters(20), letters(5)], limits)!;
  expect(wrapped.line1Rows?.map(({ marginV }) => marginV)).toEqual([200, 286]);
  expect(wrapped).toMatchObject({ line1Size: 80, line2Size: 80, line2MarginV: 386 });
  // 60 letters at twice the usual size need three rows of 20.
  expect(wrapTitleStyle({ ...style, line1Size: 172 }, [letters(60), null], limits)?.line1Size).toBe(45);

  const high = wrapTitleStyle(style, [letters(20), letters(20)], { ...limits, floorY: 500 })!;
  expect([high.line1MarginV, high.line1Size, high.line2Rows!.at(-1)!.marginV + high.line2Size]).toEqual([
    148, 80, 500,
  ]);
  const small = wrapTitleStyle(style, [letters(60), letters(60)], { ...limits, floorY: 300 })!;
  expect(small.line1MarginV).toBe(90);
  expect(small.line1Size).toBe(32);
  // Four rows of 48 would fit there, too, but two of 46 keep each line whole.
  const whole = wrapTitleStyle(style, [letters(20), letters(20)], { ...limits, floorY: 300 })!;
  expect([whole.line1Size, whole.line1Rows?.length, whole.line2Rows?.length]).toEqual([46, 1, 1]);
});

test('in a low room, a line that its length has made small keeps its size while the other one can shrink', () => {
  const large = { ...style, line1Size: 120, line2Size: 120, line2MarginV: 330 };
  const limits = { ...frame, floorY: 230, minTop: 90 };
  const { line1Size, line2Size } = wrapTitleStyle(large, [letters(16), letters(5)], limits)!;
  expect(line1Size).toBe(57);
  expect(line2Size).toBeLessThan(90);
});

test('slightly smaller letters keep a short word from standing alone, and a number with what it counts', () => {
  const wrap = (text: string, size: number, fit = false) => {
    const limits = { ...frame, floorY: 1900, minTop: 90, fit };
    const fitted = wrapTitleStyle({ ...style, line1Size: size }, [line(text), letters(5)], limits)!;
    return `${fitted.line1Rows!.map((row) => row.text).join(' / ')}: ${fitted.line1Size}`;
  };
  expect(wrap('설날에 모두 모이면', 100)).toBe('설날에 모두 모이면: 92');
  expect(wrap('아버지가 삼십 년 동안 숨겨 온 비밀을', 80)).toBe('아버지가 삼십 년 동안 / 숨겨 온 비밀을: 76');
  expect(wrap('사백십이그램이라고', 120)).toBe('사백십이그램이라고: 102');
  // Beside a larger line, a line may shrink further.
  expect(wrap('남편이 처음 끓인 미역국', 90)).toBe('남편이 처음 끓인 미역국: 70');
  expect(wrap('설날에는 다섯 자매가 모이면', 90)).toBe('설날에는 / 다섯 자매가 모이면: 90');
  expect(wrap('우리 아이 첫 영어 이렇게 시작하세요', 90)).toBe('우리 아이 첫 영어 / 이렇게 시작하세요: 90');
  // Rows without such a fault stay, and fill the width where the title should.
  expect(wrap('먹다 남은 와인 보관법', 90)).toBe('먹다 남은 / 와인 보관법: 90');
  expect(wrap('엄마가 알려 준 된장찌개 비법', 90)).toBe('엄마가 알려 준 / 된장찌개 비법: 90');
  expect(wrap('커피를 하루 세 잔 마시면 생기는 일', 90, true)).toBe(
    '커피를 하루 세 잔 / 마시면 생기는 일: 92',
  );
});

test('beside the captions of a wide frame, a line gets smaller rather than leave a word alone, and the next one follows', () => {
  const wrap = (text: string, leastSize: number) =>
    wrapTitleStyle({ ...style, line1Size: 90 }, [line(text), letters(5)], {
      ...frame,
      floorY: 1900,
      minTop: 90,
      leastSize,
    })!;
  const { line1Rows, line1Size, line2MarginV } = wrap('설날에 다섯 자매가 모이면', 72);
  expect([line1Rows!.length, line1Size, line2MarginV]).toEqual([1, 65, 272]);
  expect(wrap('설날에 다섯 자매가 모이면', 90).line1Rows).toHaveLength(2);
});

test('letters soon grow with the chosen size, also where a word would stand alone', () => {
  const drawn = (text: string, line1Size: number) => {
    const limits = { ...frame, floorY: 1900, minTop: 90 };
    const fitted = wrapTitleStyle({ ...style, line1Size }, [line(text), null], limits);
    return fitted?.line1Size ?? line1Size;
  };
  for (const text of ['전기요금 반값으로 줄이는 법', '냉장고에 절대 넣으면 안 되는 채소', '하나님의 은혜']) {
    const sizes = Array.from({ length: 29 }, (_, at) => drawn(text, 60 + 5 * at));
    expect(sizes, text).toEqual(sizes.toSorted((a, b) => a - b));
  }
  const sizes = [90, 110, 130, 150].map((size) => drawn('냉장고에 절대 넣으면 안 되는 채소', size));
  expect(sizes).toEqual([83, 110, 115, 131]);
});

test("a long line isn't squeezed into one row because its title was chosen larger", () => {
  const texts = ['아무도 말해 주지 않았던 새벽 기상의 진짜 효과', '매일 해 보고 알게 된 것'].map(line);
  const sizes = [110, 130, 150, 170, 190].map((size) => {
    const chosen = { ...style, line1Size: size, line2Size: size, line2MarginV: 200 + size };
    return wrapTitleStyle(chosen, texts, { ...frame, floorY: 560, minTop: 190 })!.line1Size;
  });
  expect(Math.min(...sizes)).toBeGreaterThan(50);
});

test('rows of a line stand no farther apart than the lines, and a low room gets fewer of them', () => {
  const close = { ...style, line2MarginV: style.line1MarginV + 76 };
  const { line1Rows, line2MarginV } = wrapTitleStyle(close, [letters(20), letters(5)], {
    ...frame,
    floorY: 1900,
    minTop: 90,
  })!;
  const [first, second] = line1Rows!.map(({ marginV }) => marginV);
  expect(second! - first!).toBe(line2MarginV - second!);

  // Four rows would have letters of 89 pixels.
  const large = { ...style, line1Size: 130, line2Size: 130, line2MarginV: 330 };
  const texts = ['첫 집 구할 때 꼭 봐야 할 것들', '수압부터 확인하세요'].map((text) => ({
    ...line(text),
    emPx: 77,
  }));
  const low = wrapTitleStyle(large, texts, { ...frame, floorY: 560, minTop: 190 })!;
  expect([low.line1Rows!.length, low.line2Rows!.length]).toEqual([2, 1]);
  expect(low.line2Size).toBeGreaterThan(100);
});

test('small letters may be larger in the same room, and stay between the same limits', () => {
  const limits = { ...frame, floorY: 300, minTop: 150 };
  const small = { ...letters(5), ink: { top: 0.2, bottom: 0.7 } };
  const [usual, larger] = [letters(5), small].map((each) => wrapTitleStyle(style, [each, each], limits)!);
  expect(larger!.line1Size).toBeGreaterThan(usual!.line1Size);
  const { line1MarginV, line1Size, line2MarginV, line2Size } = larger!;
  expect(line1MarginV + 0.2 * line1Size).toBeGreaterThanOrEqual(150);
  expect(line2MarginV + 0.7 * line2Size).toBeLessThanOrEqual(300);
});

test('three lines are always placed as one block', () => {
  const measures = [letters(3), letters(3), letters(3)];
  const limits = { ...frame, floorY: 450, minTop: 90 };
  const placed = wrapTitleStyle(three, measures, limits)!;
  expect([placed.line1MarginV, placed.line2MarginV, placed.line3MarginV]).toEqual([170, 270, 370]);
  // The third line stays below the others when its font can't be measured.
  const unmeasured = layoutTitleRows(three, ['가', '나'], ['다'], { minTop: 90 });
  expect(unmeasured).toMatchObject({ line2MarginV: 386, line3MarginV: 486 });
  expect(unmeasured).not.toHaveProperty('line3Rows');
});

test('an enlarged word pushes what stands below it', () => {
  const texts = { line1: '크게', line2: '작게' };
  const grow = (word: string, limits = {}) =>
    growTitleRows(style, texts, (text) => (text === word ? 0.5 : 0), limits);
  expect(grow('없음')).toBe(style);
  expect(grow('크게')).toEqual({ ...style, line2MarginV: 340 });
  expect(grow('작게')).toEqual({ ...style, wordGrowBottom: 40 });
  expect(grow('크게', { floorY: 400, minTop: 190 })).toMatchObject({ line1MarginV: 190, line1Size: 76 });
});
