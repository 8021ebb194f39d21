/*
 * Checks the sets at two depths. The layout tests stop at the box that layout returns and compare
 * its numbers, which shows where rows go without drawing them. The painter tests run a whole
 * template and read the finished subtitle events back, so they cover timing, texts and sizes as
 * drawn. Both paths start from the same centred motion of three seconds, and each test overrides
 * just the fields it is about.
 */
import { describe, expect, test } from 'vitest';
import { parseSetTemplate, SET_THEMES } from '../catalogue.ts';
import { createMotionKit, type MotionSpec } from '../kit/motion-kit.ts';
import { readEvent } from '../kit/read-events.ts';
import { motionBoxOf } from '../motion-box.ts';
import { drawn, FRAMES } from '../testing/cases.ts';
import { layout, rowsOf, setParts } from './layout.ts';
import { LOOKS } from './looks.ts';

/**
 * x and y are shares of the frame, so this anchor is its middle. It is spread before the fields of
 * a test, which can therefore replace it.
 */
const CENTRED = { from: 0, to: 3, x: 0.5, y: 0.5 };
/**
 * The first line becomes the title and the other five become items.
 */
const FIVE = ['제목', '가', '나', '다', '라', '마'];

/**
 * Follows the same steps as paint up to the painter. An unknown template makes the parser return
 * null, and taking it apart then throws, so a typo in a test name shows at once.
 */
function laidOut(template: string, fields: MotionSpec = {}, frame = FRAMES['9:16']) {
  const { kind, themeId } = parseSetTemplate(template)!;
  const { kit } = createMotionKit(
    { ...CENTRED, ...fields },
    { playResX: frame.x, playResY: frame.y, formatTime: String },
  );
  return layout(kit, kind, setParts(kind, kit.lines), LOOKS[themeId]);
}

const motion = (template: string, fields: MotionSpec = {}) => drawn({ template, ...CENTRED, ...fields });
/**
 * Events without text are dropped, which leaves the written rows and small lettering in drawing
 * order.
 */
const textsOf = (template: string, fields?: MotionSpec) =>
  motion(template, fields)
    .events.map((line) => readEvent(line)!)
    .filter(({ text }) => text);

describe('layout', () => {
  test('rows stack in a panel around the anchor', () => {
    // Two digits mean a difference below 0.005.
    const near = (value: number) => expect.closeTo(value, 2);
    // The width is 0.8 of 1080. The panel is centred, so x0 is (1080 - 864) / 2 = 108 and y0 is
    // 960 - 326.8 / 2 = 796.6, and the first row starts the top padding of 70 lower, at 866.6.
    expect(laidOut('intro-clean')).toMatchObject({
      w: 864,
      h: near(326.8),
      x0: 108,
      y0: near(796.6),
      rows: [
        { text: 'EPISODE', px: 30, w: near(171.6), x: 540, y: near(866.6) },
        { text: '오늘의 이야기', px: 94, w: near(406.5), x: 540, y: near(924.6) },
      ],
    });
  });

  test('a panel keeps room for its decorations at the edges, and a tall one shrinks into the middle', () => {
    // The anchor lies in the corner, yet the panel starts at 90: 70 for the decorations of travel
    // and 20 more. Its width is also below the 907.2 that its share would give.
    expect(laidOut('intro-travel', { x: 0, y: 0 })).toMatchObject({ w: 884, x0: 90, y0: expect.closeTo(90) });
    // A full panel ignores x and stays around the middle of the frame.
    expect(laidOut('intro-noir', { x: 0 }, FRAMES['16:9'])).toMatchObject({ w: 1864, cx: 960 });
    // Six lines are too tall here, so the box shrinks and leaves its anchor at 0.1 for the middle
    // of the frame.
    const board = laidOut('board-nature', { lines: FIVE, y: 0.1 }, FRAMES['16:9']);
    expect(board).toMatchObject({ w: 880, cy: 540 });
    expect(board.s).toBeLessThan(1);
    expect(board.y0).toBeGreaterThanOrEqual(140);
  });

  test.each([
    ['intro-clean', 'my day', 'MY DAY', 0.32],
    ['intro-recipe', 'my day', 'my day', 0.08],
    ['board-chalk', 'my day', 'my day', 0.06],
    ['intro-noir', '사건 a', '사건 A', 0.2],
  ])('%s writes the kicker "%s" as "%s"', (template, kicker, text, track) => {
    // Clean writes capitals, while recipe and chalk keep the case. On noir the Korean text lowers
    // the track from 0.42 to 0.2.
    expect(laidOut(template, { kicker }).rows[0]).toMatchObject({ text, track });
  });

  test.each(SET_THEMES)('an emptied kicker leaves no trace on %s', (theme) => {
    const template = `intro-${theme}`;
    const usual = laidOut(template);
    // The text is read from the layout, since that may have changed its case.
    const [kicker] = rowsOf(usual, 'kicker');
    const emptied = laidOut(template, { kicker: '' });
    expect(emptied.h).toBeLessThan(usual.h);
    expect(textsOf(template, { kicker: '' }).map(({ text }) => text)).not.toContain(kicker!.text);
  });

  test.each([
    ['outro-clean', '오늘도 끝까지 함께 봐 줘서 고마워요', ['오늘도 끝까지 함께', '봐 줘서 고마워요']],
    ['outro-news', '오늘도 고맙습니다', ['오늘도 고맙습니다']],
    ['outro-news', '오늘도 끝까지 봐 줘서 고마워요', ['오늘도 끝까지', '봐 줘서 고마워요']],
    ['outro-news', '가'.repeat(40), [expect.stringMatching(/^가+…$/)]],
    ['intro-film', '가'.repeat(40), [expect.stringMatching(/^가+$/), expect.stringMatching(/^가+…$/)]],
  ])('%s breaks the title "%s"', (template, title, rows) => {
    // The news title stays on one row while it fits at the reduced size. Forty letters without a
    // blank get cut with an ellipsis, on the single row of news or on the second row of film.
    expect(rowsOf(laidOut(template, { lines: [title] }), 'title').map(({ text }) => text)).toEqual(rows);
  });

  test.each([
    [
      ['가', '나', '다'],
      [0, 0, 1],
    ],
    [
      ['가', '나'],
      [0, 0],
    ],
    [
      ['가', '나', '한 단에 들어가지 않는 긴 항목'],
      [0, 0, 0],
    ],
  ])('a magazine sets %j in the columns %j', (items, columns) => {
    const box = laidOut('board-magazine', { lines: ['제목', ...items] });
    // Two columns need at least three items here, and one item that is too long for a column puts
    // the whole list back into one.
    expect(rowsOf(box, 'item').map(({ col }) => col)).toEqual(columns);
  });
});

describe('painters', () => {
  test.each<[string, number, string[]?]>([
    ['outro-clean', 0.97],
    ['board-clean', 1.18, FIVE],
    ['board-noir', 1.8, FIVE],
    ['intro-neon', 0.88],
    ['outro-film', 0.98],
    ['chapter-notebook', 1.16],
    ['outro-chalk', 1.28],
    ['intro-magazine', 0.88],
    ['chapter-news', 0.68],
    ['intro-pixel', 0.72],
    ['intro-pastel', 1.01],
    ['intro-nature', 1.21],
    ['intro-travel', 1.3],
    ['intro-recipe', 0.89],
    ['board-planner', 1.28],
    ['intro-credits', 1.15],
  ])('%s has entered after %d s', (template, seconds, lines) => {
    // For the credits intro, the kicker starts at 260 ms and the title 190 ms later, at 450. Its
    // drift lasts 700 ms, which gives 1.15 s.
    expect(motion(template, { lines }).settle).toBe(seconds);
  });

  test.each([
    ['board-recipe', '양파 반 개', '소금'],
    ['board-recipe', '양파 반 개', '소금 아주 조금만요'],
    ['board-credits', '연출 김 하늘', '모두'],
    ['board-credits', '연출 김 하늘', '도와주신분들 이웃'],
  ])('%s splits "%s" at its first blank, but not beside "%s"', (template, item, odd) => {
    const written = (...items: string[]) =>
      textsOf(template, { lines: ['제목', ...items] }).map(({ text }) => text);
    // The first blank of both items is at index 2, so the slices are the two parts without it.
    expect(written(item)).toEqual(expect.arrayContaining([item.slice(0, 2), item.slice(3)]));
    // One item that cannot be split keeps the whole list unsplit. The last case fails because its
    // role has six letters, one more than credits allows.
    expect(written(item, odd)).toEqual(expect.arrayContaining([item, odd]));
  });

  test.each(['intro-pixel', 'intro-planner'])(
    '%s shrinks only a kicker that would leave its bar',
    (template) => {
      const sizeOf = (kicker: string) =>
        textsOf(template, { kicker }).find(({ text }) => text === kicker)!.size;
      // Twelve letters still fit at the full size, and twenty do not.
      expect(sizeOf('가'.repeat(12))).toBe(sizeOf('가'));
      expect(sizeOf('가'.repeat(20))).toBeLessThan(sizeOf('가'));
    },
  );

  test.each([
    ['가을', '가을.'],
    ['뭘까?', '뭘까?'],
  ])('a magazine closes the title "%s" as "%s"', (title, closed) => {
    // The full stop is a separate coloured run in the same event, so it is read back as part of
    // the title.
    expect(textsOf('intro-magazine', { lines: [title] }).map(({ text }) => text)).toContain(closed);
  });

  test('the credits are caught at their text, not at the letterbox bars', () => {
    const box = motionBoxOf(motion('intro-credits').events, FRAMES['9:16'])!;
    // Heights are shares of the frame. Counting the bars at the top and bottom edges would stretch
    // the box over nearly the whole frame.
    expect(box.h).toBeLessThan(0.25);
    expect(box.y + box.h / 2).toBeCloseTo(0.5, 1);
  });
});
