// Checks every template without a renderer. Select some with -t: "drawer:fun", "group:chart", " flap".
import fc from 'fast-check';
import { describe, expect, test } from 'vitest';
import { MAX_MOTION_LINES, MOTION_TEMPLATES, MOTION_THEME_IDS } from './catalogue.ts';
import { times } from './kit/paths.ts';
import { readEvent } from './kit/read-events.ts';
import { sampleLines } from './row.ts';
import { MOTION_ROWS, motionRow } from './rows.ts';
import { CASES, drawn, FRAMES, INPUTS } from './testing/cases.ts';

const cases = CASES.map((each) => [each.name, each] as const);

test('every template is drawn, and has a row with a name of its own', () => {
  expect(
    MOTION_TEMPLATES.filter((template) => drawn({ template, from: 0, to: 3 }).events.length === 0),
  ).toEqual([]);
  expect(MOTION_ROWS.map(({ id }) => id)).toEqual(MOTION_TEMPLATES);
  const names = MOTION_ROWS.map(({ name }) => name);
  expect(names.filter((name, index) => names.indexOf(name) !== index)).toEqual([]);
});

test('no glide is lost behind another origin, of which only the first counts', () => {
  const lateGlide = /\\org\(.*\\org\((-?\d{5}|-?\d+,-?\d{5})/;
  const losing = CASES.filter(({ id, layer }) =>
    drawn({ ...layer, ...INPUTS.numbers(id) }).events.some((event) => lateGlide.test(event)),
  );
  expect(losing.map(({ id }) => id)).toEqual([]);
});

/** Lines with named values, and with pairs of numbers below a title. */
const LINE_FORMS = [
  (line: number) => `${'가나다라마바'[line]} ${11 + 7 * line}`,
  (line: number) => (line === 0 ? '제목' : `${line} ${11 + 7 * line}`),
];

describe('the row tells the samples and how many lines are read', () => {
  test.each(cases)('%s', (_, { id, layer }) => {
    const row = motionRow(id)!;
    const eventsOf = (lines: string[]) => drawn({ ...layer, lines }).events;
    // Without lines, `area` draws a title and six values, which is one line more than a layer can have.
    if (id !== 'area') expect(eventsOf(sampleLines(row))).toEqual(eventsOf([]));

    const linesRead = LINE_FORMS.map((form) => {
      const own = times(MAX_MOTION_LINES + 1, (count) => eventsOf(times(count, form)).join());
      return own.findLastIndex((events, count) => count > 0 && events !== own[count - 1]);
    });
    expect(row.fields.length).toBe(Math.max(0, ...linesRead));
  });
});

/** Complete phrases, which users write into fields whose samples have a single word. */
const PHRASES = [
  [
    '상세 페이지 방문 1,000',
    '장바구니에 담기 300',
    '광고를 보고 온 사람 240',
    '결제 완료 80',
    '재구매한 손님 32',
  ],
  ['그림 그리는 김하늘 작가', '처음 오신 분들의 만족도', '주말에도 문 여는 가게', '오늘만 할인하는 상품'],
];
/** Smallest size in units that can be read on a phone, and the fields that only take a count or a word. */
const LEAST_SIZE = 28;
const SHORT_FIELDS: Record<string, string> = {
  comment: '좋아요',
  'profile-card': '버튼',
  'score-card': '점수',
};

test('long names stay large enough to read', () => {
  const small = CASES.filter(({ id }) => !SHORT_FIELDS[id]).flatMap(({ name, layer }) =>
    PHRASES.flatMap((lines) =>
      drawn({ ...layer, lines })
        .events.flatMap((event) => readEvent(event) ?? [])
        .filter(
          ({ text, size }) =>
            size < LEAST_SIZE && /[가-힣]/.test(text) && lines.some((line) => line.includes(text)),
        )
        .map(({ text, size }) => `${name}: ${text} at ${size}`),
    ),
  );
  expect(small).toEqual([]);
});

test('dates alone, and cards with some fields left empty, are drawn whole', () => {
  const forms = [['2020', '2022', '2024'], ['', '둘째', '셋째 30'], ['첫째 20'], ['', '', '', '넷째']];
  const broken = CASES.flatMap(({ name, layer }) =>
    forms
      .filter((lines) => /NaN|Infinity|undefined/.test(drawn({ ...layer, lines }).events.join()))
      .map(() => name),
  );
  expect(broken).toEqual([]);
});

const piece = fc.constantFrom(
  ...['가', '똠 ', '서울 ', 'Ab', '😀', '👨‍👩‍👧', ' ', ',', ':', '%', '|', '/', '나: '],
  ...['{', '}', '\\', '\\N', '{\\fs999}', '\\p1'],
  ...['0', '-5', '3.14', '1,234', '1e308', '9'.repeat(38), `0.${'1'.repeat(30)}`],
);
const line = fc.array(piece, { maxLength: 12 }).map((pieces) => pieces.join(''));
const share = fc.oneof(fc.constantFrom(0, 1), fc.double({ min: 0, max: 1, noNaN: true }));
const fields = fc.record({
  lines: fc.array(line, { maxLength: 7 }),
  kicker: line,
  theme: fc.constantFrom(...MOTION_THEME_IDS),
  x: share,
  y: share,
  to: fc.constantFrom(0.1, 0.35, 1.2, 3, 17.77, 600),
});
/**
 * An event must be one line of override blocks and text. In the text, a backslash may only stand before a word joiner
 * or a brace.
 */
const SOUND_EVENT =
  /^Dialogue: 3,[\d:.]+,[\d:.]+,Motion(?:Text|Box),,0,0,0,,(?:\{[^{}]*\}|\\[\u2060{}]|[^\\{}\n])+$/;

describe('random input draws sound events, the same twice', () => {
  test.each(cases)('%s', (_, { layer }) => {
    const sound = fc.property(fields, fc.constantFrom(...Object.values(FRAMES)), (own, frame) => {
      const motion = drawn({ ...layer, ...own }, frame);
      const unsound = motion.events.find(
        (event) =>
          !SOUND_EVENT.test(event) || /NaN|Infinity|undefined|\de[+-]\d|\{[^}]*\\fs999\}/.test(event),
      );
      expect(unsound).toBeUndefined();
      expect(JSON.stringify(drawn({ ...layer, ...own }, frame))).toBe(JSON.stringify(motion));
    });
    fc.assert(sound, { numRuns: Number(process.env.MOTION_RUNS ?? 12), seed: 17 });
  });
});
