import { expect, test } from 'vitest';
import { formatAssTime } from '#ass/ass-text.ts';
import { CENTERED_TEMPLATES, MOTION_TEMPLATES, normalizeMotionLines, parseSetTemplate } from './catalogue.ts';
import { usualSeconds } from './entrance.ts';
import { readEvent } from './kit/read-events.ts';
import { motionBoxOf } from './motion-box.ts';
import { motionEvents } from './motion-graphics.ts';
import { motionSize } from './motion-size.ts';
import { drawn, FRAMES } from './testing/cases.ts';
import { timedEvents } from './testing/events.ts';

const layer = { from: 2, to: 5, x: 0.5, y: 0.4 };
const textsOf = (fields: object) =>
  drawn({ ...layer, ...fields }).events.flatMap((line) => readEvent(line)?.text || []);

test('the catalogue names every template once, and cleans lines by code points', () => {
  expect([MOTION_TEMPLATES.length, new Set(MOTION_TEMPLATES).size, CENTERED_TEMPLATES.length]).toEqual([
    225, 225, 146,
  ]);
  expect(['intro-neon', 'intro-none', 'intro'].map(parseSetTemplate)).toEqual([
    { kind: 'intro', themeId: 'neon' },
    null,
    null,
  ]);
  expect(normalizeMotionLines(['  a \n b ', 3, '', ' ', '😀'.repeat(41), ...'cdefg'], 'shout')).toEqual([
    'a b',
    '',
    '',
    '😀'.repeat(40),
    ...'cd',
  ]);
  expect(normalizeMotionLines(['a', ' ', ''], 'shout')).toEqual(['a']);
  expect(normalizeMotionLines(['가'.repeat(121)], 'chat')).toEqual(['가'.repeat(120)]);
});

test.each([
  ['pros-cons', ['2,800원이라 싸요, 커요', '12,000원부터'], ['2,800원이라 싸요', '커요', '12,000원부터']],
  ['phone-notice', ['마트', '오늘 12:30 마감'], ['오늘 12:30 마감']],
  ['testimony', ['손님: 맛있어요', '9:00에 열어요'], ['손님', '맛있어요', '9:00에 열어요']],
])('%s keeps prices and times whole', (template, lines, parts) => {
  expect(textsOf({ template, lines })).toEqual(expect.arrayContaining(parts));
});

test.each([{ template: 'unknown' }, { to: 2 }, { to: Infinity }, { from: 'soon' }])(
  'refuses a layer with %o',
  (fields) => {
    const motion = motionEvents({ ...layer, template: 'shout', ...fields }, { formatTime: formatAssTime });
    expect(motion).toEqual({ styles: [], events: [] });
  },
);

test('writes both styles for the frame and the caption font', () => {
  const options = { playResX: 720, playResY: 1280, family: 'Jua', formatTime: formatAssTime };
  expect(motionEvents({ ...layer, template: 'shout' }, options).styles).toEqual([
    'Style: MotionText,Jua,29,&H00FFFFFF,&H000000FF,&H00000000,&H00000000,0,0,0,0,100,100,0,0,1,0,0,7,0,0,0,1',
    'Style: MotionBox,Jua,29,&H00FFFFFF,&H000000FF,&H00000000,&H00000000,0,0,0,0,100,100,0,0,3,12,0,7,0,0,0,1',
  ]);
});

test('a drawing near an edge is moved in at its size, and its box leaves out the shadow', () => {
  const boxAt = (x: number) =>
    motionBoxOf(drawn({ ...layer, template: 'comment', x }).events, FRAMES['9:16'])!;
  expect([0, 0.1, 0.9].map((x) => [boxAt(x).x, boxAt(x).w].map((share) => Math.round(share * 1080)))).toEqual(
    [
      [40, 880],
      [108, 880],
      [160, 880],
    ],
  );
  const heightOf = (hide: string[]) =>
    motionSize({ template: 'comment', hide }, { width: 720, height: 1280 }).height * 1920;
  expect([heightOf([]), heightOf(['likes'])].map(Math.round)).toEqual([282, 214]);
  expect(motionSize({ template: 'news-ticker' }, { width: 1920, height: 1080 }).width).toBe(1);
});

test('tells when each variety-show motion has entered', () => {
  const expected = {
    extrude: 0.45,
    shout: 0.34,
    punch: 0.3,
    'zoom-punch': 0.4,
    echo: 0.59,
    sweat: 0.38,
    whisper: 1.12,
    sparkle: 0.56,
    glitch: 0.3,
    graffiti: 1.4,
    'wave-text': 0.58,
    'gold-caption': 0.68,
    'karaoke-pop': 1.14,
    flap: 0.7,
    stack: 1.13,
    progress: 1.12,
    'news-ticker': 0.57,
    comment: 0.96,
  };
  const found = Object.keys(expected).map((template) => [template, drawn({ ...layer, template }).settle]);
  expect(Object.fromEntries(found)).toEqual(expected);
});

test('only the last step of a count fades, and a short layer has all of them', () => {
  const steps = (to: number) =>
    drawn({ ...layer, template: 'progress', lines: ['120%'], to }).events.filter((line) =>
      line.endsWith('%'),
    );
  expect(steps(5).map((line) => line.includes('\\fad(0,0)'))).toEqual([...Array(11).fill(true), false]);
  expect(steps(5).at(-1)).toMatch(/,0:00:02.84,0:00:05.00,.*\}120%$/);
  expect(steps(2.3)).toHaveLength(12);
});

test.each([
  ['chat', 3.12],
  ['code-type', 3],
  ['memo-card', 3],
  ['flow', 1],
  ['count-card', 0.6],
])('%s shows its last line even when it is too short for all of them', (template, to) => {
  const lines = [...'가나다라마바'].map((name) => `${name} 오늘은 정말 중요한 이야기를 준비했어요`);
  const ended = (seconds: number) =>
    timedEvents({ ...layer, template, lines, from: 0, to: seconds }).filter(({ text }) => text);
  const [short, long] = [ended(to), ended(30)];
  expect(short.map(({ text }) => text)).toEqual(long.map(({ text }) => text));
  expect(short.at(-1)!.start).toBeLessThan(0.8 * to);
  expect(drawn({ ...layer, template, lines, from: 0, to }).settle).toBeLessThanOrEqual(0.9 * to);
});

test.each<[object, string[]]>([
  [{ hide: ['date', 'likes'] }, ['닉', '@닉네임', '댓글을 적어요']],
  [{ masked: true }, ['3일 전', '댓글을 적어요', '1.2천', '답글']],
  [{ look: 'instagram' }, ['닉', '닉네임', '3일', '댓글을 적어요', '좋아요 1.2천개', '답글 달기']],
  [{ look: 'tiktok', hide: ['date'], lines: ['@ann', '네', '7'] }, ['A', 'ann', '네', '답글', '7']],
  [{ hide: ['likes'], lines: ['가'.repeat(60)] }, ['가', `${'가'.repeat(20)}…`]],
])('a comment with %o', (fields, texts) => {
  expect(textsOf({ template: 'comment', ...fields })).toEqual(texts);
});

test('a news band stands still when its text fits, and else runs until its last words stand in it', () => {
  const runOf = (text: string, to = 60) => {
    const { events } = drawn({ ...layer, template: 'news-ticker', lines: ['속보', text], to });
    const [, from, end, starts, until] =
      /\\move\((\d+),\d+,(-?\d+),\d+,(\d+),(\d+)\)/.exec(events.at(-1)!) ?? [];
    return from ? [Number(from) - Number(end), Number(until) - Number(starts)] : null;
  };
  expect(runOf('오늘만 텀블러 2만 4,900원')).toBeNull();
  const long = Array(7).fill('텀블러를').join(' ');
  // Three of the seven words are too many: each is 160 pixels wide with its space.
  const [way, ms] = runOf(long)!;
  expect(way! / 160).toBeCloseTo(3, 1);
  expect(way! / ms!).toBeCloseTo(0.15, 2);
  // With too little time, it runs a little faster and doesn't come to the end.
  expect(runOf(long, 4)).toEqual([330, 1760]);
  expect(usualSeconds({ template: 'news-ticker', lines: ['속보', long] })).toBeGreaterThan(way! / 150);
});
