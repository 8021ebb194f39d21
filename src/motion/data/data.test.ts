import { describe, expect, test } from 'vitest';
import type { MotionSpec } from '../kit/motion-kit.ts';
import { readEvent } from '../kit/read-events.ts';
import { motionBoxOf } from '../motion-box.ts';
import { drawn, FRAMES } from '../testing/cases.ts';
import { DATA_ROWS } from './ko-rows.ts';

const motionOf = (template: string, lines: string[] = [], more: MotionSpec = {}) =>
  drawn({ template, lines, from: 0, to: 8, x: 0.5, y: 0.4, ...more });

/** Returns the texts that stay to the end, in drawing order. */
const shown = (...layer: Parameters<typeof motionOf>) =>
  motionOf(...layer)
    .events.filter((line) => line.includes(',0:00:08.00,'))
    .flatMap((line) => readEvent(line)?.text.trim() || [])
    .join('|');

test('a still is taken when the last part has entered', () => {
  const ends = {
    'dual-line': 2200,
    dots: 1555,
    bars: 1600,
    'h-bars': 1500,
    'bar-race': 1610,
    'stacked-bars': 1810,
    'before-after': 1920,
    funnel: 1580,
    pie: 1820,
    donut: 1740,
    'half-donut': 1740,
    gauge: 1740,
    rings: 2080,
    radar: 1650,
    waffle: 1540,
    people: 1300,
    'kpi-row': 1560,
    'big-stat': 1740,
    'score-card': 1740,
    counter: 1840,
    'step-progress': 1680,
    flow: 1260,
    scope: 2020,
    equalizer: 860,
    thermo: 1840,
    venn: 1330,
    timeline: 1480,
    vs: 720,
    'stat-pop': 1600,
    'price-tag': 1520,
    verdict: 420,
    'rank-badge': 1170,
    wait: 470,
    circle: 640,
    underline: 720,
    arrow: 720,
    'box-mark': 740,
    magnifier: 500,
    'stamp-o': 420,
    'stamp-x': 460,
  };
  const settled = Object.keys(ends).map((id) => [id, Math.round(motionOf(id).settle * 1000)]);
  expect(Object.fromEntries(settled)).toEqual(ends);
});

describe('lines are read as', () => {
  test.each([
    [
      'h-bars',
      ['날씨', '기온 -5', '구매 80 명', '매출 3만', '2024'],
      '날씨|기온|-5|구매|80명|매출|3만|4|2024',
    ],
    ['h-bars', ['월별', '매출'], '월별|매출|0'],
    ['h-bars', ['나의 하루 24시간', '잠 8시간'], '나의 하루 24시간|잠|8시간'],
    ['h-bars', ['이익', '1분기 -3억', '점유율 13.2 %'], '이익|1분기|-3억|점유율|13.2%'],
    ['bar-race', ['', '가 1', '나 5', '다 5'], '1|나|5|2|다|5|3|가|1'],
    [
      'bar-race',
      ['구독자', '틱톡 900K', '유튜브 1.2M', '블로그 95만'],
      '구독자|1|유튜브|1.2M|2|블로그|95만|3|틱톡|900K',
    ],
    ['stacked-bars', ['제목', '광고 협찬', '1분기 0.1 0.2', '5 1,2'], '제목|광고|협찬|0.3|1분기|8|2'],
    ['stacked-bars', ['', '', '1월 1,200 800', '2월 100,200'], '2,000|1월|300|2월'],
    ['dual-line', ['새 값 20% 1e308 -1e308'], '새 값 20%|-100,000조'],
    ['stacked-bars', ['', '', '1회 3만 1.5만', '2회 5천 20'], '45,000|1회|5,020|2회'],
    ['dots', ['제목', '글', '5 -3 9'], '제목|1|-3|5'],
    ['before-after', [], '40|시작 전|85|석 달 뒤|+113%'],
    ['before-after', ['전 0', '뒤 50'], '0|전|50|뒤|+50'],
    ['before-after', ['전 40'], '40|전'],
    ['funnel', ['', '가 0', '나 200', '다 50'], '가|0|나|200|다|50|25%'],
    ['pie', ['', '가 0', '나 0'], '가|0%|나|0%|0%|가'],
    ['donut', ['숫자 없음'], '0%|10명 중 0명 꼴'],
    ['h-bars', ['투표', '짜장 92표', '짬뽕 1.5 L'], '투표|짜장|92표|짬뽕|1.5L'],
    ['donut', ['1,000명 중 250명'], '25%|100명 중 25명 꼴'],
    ['donut', ['직장인 1,000명 중 73%'], '73%|10명 중 7명 꼴'],
    ['donut', ['7/10'], '70%|10명 중 7명 꼴'],
    ['donut', ['100%', '국내산'], '100%|국내산'],
    ['donut', ['0명 중 0명'], '0명|10명 중 0명 꼴'],
    ['progress', ['99.9% 살균'], '99.9%'],
    ['half-donut', ['150%'], '150%|0|100'],
    ['half-donut', ['구독자 3만'], '3만|0|100'],
    ['half-donut', ['99.99%'], '99.99%|0|100'],
    ['gauge', ['99.9%'], '0|50|100|99.9'],
    ['waffle', ['99.9%'], '99.9%'],
    ['rings', ['목표', '운동 150', '수면 7시간'], '목표|운동|150%|수면|7시간'],
    ['kpi-row', ['12만'], '12만'],
    ['score-card', ['8.5/10점'], '8.5|/ 10'],
    ['counter', ['1234'], '1,234'],
    ['timeline', ['첫 영상 2020', '3월 첫 협찬'], '첫 영상 2020|3월|첫 협찬'],
    ['timeline', ['3월 2일 입학', '오후 1시 30분'], '3월 2일|입학|오후 1시 30분'],
    ['h-bars', ['2026년 1분기', '서울 120대', '부산 95대'], '2026년 1분기|서울|120대|부산|95대'],
    ['h-bars', ['', '공부 2시간 30분', '운동 45분'], '공부|2시간 30분|운동|45분'],
    ['vs', ['전세 3억 5천만 원', '123,456,789원'], '전세 3억 5천만 원|123,456,789원|VS'],
    ['dual-line', ['올해 20명 35명', '작년 10만'], '올해|작년|35명'],
    ['price-tag', ['29,000원', '39,000원'], '39,000원|29,000원|-26%'],
    ['price-tag', ['1만 9천원', '29,000원'], '29,000원|1만 9천원|-34%'],
    ['price-tag', ['무료', '39,000원'], '39,000원|무료'],
    ['price-tag', ['텀블러 39,000원 → 19,900원'], '39,000원|텀블러 19,900원|-49%'],
    ['price-tag', ['커피 4,500원, 라떼 4,000원'], '커피 4,500원, 라떼 4,000원'],
  ])('%s %j', (template, lines, texts) => {
    expect(shown(template, lines)).toBe(texts);
  });
});

test.each([
  ['5명 중 2명', 2],
  ['100명 중 30명', 3],
  ['30%', 3],
])('of the people for %s, %i are lit', (headline, lit) => {
  const { events } = motionOf('people', [headline]);
  expect(events.filter((line) => line.includes('\\fscx112'))).toHaveLength(lit);
});

test.each(['-5°C', '영하 12도', '기온 3도예요'])('%s is cold', (degrees) => {
  expect(motionOf('thermo', [degrees]).events.join()).toContain('&HFF863A&');
});

test('a still price neither counts nor gets a discount', () => {
  const { events } = motionOf('price-tag', ['29,000원', '39,000원'], { still: true });
  expect(events.flatMap((line) => readEvent(line)?.text || [])).toEqual(['39,000원', '29,000원', '29,000원']);
});

test.each([
  ['불합격', 'ink', '303BFF'],
  ['통과', 'white', '64B316'],
  ['불고기 맛집', 'ink', '64B316'],
  ['NOW OPEN', 'ink', '64B316'],
  ['사용 불가', 'ink', '303BFF'],
  ['불합격', 'blue', 'FF863A'],
])('the verdict %s under %s has its ink', (word, theme, ink) => {
  expect(motionOf('verdict', [word], { theme }).events.at(-1)).toContain(`\\1c&H${ink}&`);
});

test.each(['stat-pop', 'price-tag'])('%s under yellow is no ink on its dark scrim', (template) => {
  expect(motionOf(template, [], { theme: 'yellow' }).events.at(-1)).toContain('\\1c&H3FD2FF&');
});

test('a drawing that would cross the bottom edge shrinks into the frame', () => {
  const frame = FRAMES['16:9'];
  const cut = DATA_ROWS.filter(({ id }) => {
    const { y, h } = motionBoxOf(
      drawn({ template: id, from: 0, to: 4, x: 0.5, y: 0.8 }, frame).events,
      frame,
    )!;
    return y + h >= 1;
  });
  expect(cut).toEqual([]);
});
