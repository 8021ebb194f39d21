/*
 * Checks the events that scene templates produce for one layer: their texts, colours, times and
 * places. A small chain of helpers does the reading: one builds a six-second layer at the
 * template's default place, the next turns it into timed events, and the others narrow these to
 * texts, words or a fill colour. Each call builds its own layer, so the tests share no state and
 * may run in any order. Most cases are tables whose expected values are exact, so a changed
 * duration or line break in a template shows up here.
 */
import { describe, expect, test } from 'vitest';
import { motionDefaultPlace } from '../default-place.ts';
import { ass } from '../kit/colours.ts';
import type { MotionSpec } from '../kit/motion-kit.ts';
import { drawn } from '../testing/cases.ts';
import { timedEvents } from '../testing/events.ts';

/**
 * `more` is spread last, so a test can override the default place, the end time or the theme.
 */
const layerOf = (template: string, lines: string[] = [], more: MotionSpec = {}) => ({
  template,
  lines,
  from: 0,
  to: 6,
  ...motionDefaultPlace(template),
  ...more,
});
type Layer = Parameters<typeof layerOf>;
const eventsOf = (...layer: Layer) => timedEvents(layerOf(...layer));
const textsOf = (...layer: Layer) => eventsOf(...layer).filter(({ text }) => text);
const wordsOf = (...layer: Layer) => textsOf(...layer).map(({ text }) => text);
/**
 * Matches the fill tag in the event's head, so it finds both texts and shapes of that colour.
 */
const filledWith = (color: string, ...layer: Layer) =>
  eventsOf(...layer).filter(({ head }) => head.includes(`\\1c${ass(color)}`));

// The words are joined with a bar, but in the typewriter row some bars are the caret itself: the
// events `가|`, `가 |` and `가 나` join to `가||가 ||가 나`.
test.each([
  ['pros-cons', ['가, 나·다,라,마', ', ·'], '장점|가|나|다|라'],
  ['myth-fact', ['', '처음 3초가 중요하다'], '진실|처음 3초가 중요하다'],
  ['fact-check', ['맞다 O', '틀리다x', 'the box', 'HELLO', 'X'], '팩트 체크|맞다|틀리다|the box|HELLO'],
  ['tip-card', ['머리', '가', '나'], '머리|가 나'],
  ['definition', ['낱말', '[]', '뜻'], '낱말|뜻'],
  ['chips', ['설렘', '#감동'], '#설렘|#감동'],
  ['blocks', ['1 2  3 4 5 6 7 8 9'], '1|2|3|4|5|6|7|8'],
  ['place-band', ['서울 · 성수동|카페'], '서울|성수동 카페'],
  ['place-band', ['·성수동'], '·성수동'],
  ['testimony', ['민수 ： 봤다', '12345678901:가'], '민수|봤다|B|12345678901:가|VS'],
  ['testimony', ['', 'B: 봤다'], 'B|봤다'],
  ['typewriter', ['가 나'], '가||가 ||가 나'],
])('%s reads %j', (template, lines, words) => {
  expect(wordsOf(template, lines).join('|')).toBe(words);
});

/**
 * Stills are taken after these milliseconds. The entrance must have ended by then, so that no still shows a half-drawn
 * card.
 */
test.each(
  Object.entries({
    'pros-cons': 1080,
    'myth-fact': 1400,
    'fact-check': 1340,
    'code-type': 2450,
    surprise: 620,
    handwrite: 1250,
    doodle: 1030,
    'time-pass': 1300,
    weather: 1340,
    flashback: 1160,
    polaroid: 920,
    typewriter: 1590,
    karaoke: 2400,
    'count-card': 1200,
    outro: 1350,
  }),
)('%s has entered after %i ms', (template, ms) => {
  expect(drawn(layerOf(template)).settle).toBe(ms / 1000);
});

test.each([
  ['소나기 뒤 구름', '#5ab0ff'],
  ['흐림, 눈', '#eef3fa'],
  ['구름 조금', '#e9eef6'],
])('the weather of "%s" has its own picture', (description, color) => {
  expect(filledWith(color, 'weather', ['3°', description])).not.toEqual([]);
  // The control case: if clear weather had the colour too, the check above would prove nothing.
  expect(filledWith(color, 'weather', ['3°', '맑음'])).toEqual([]);
});

test('only marked claims are stamped, and a stamp turns about itself', () => {
  const stamps = eventsOf('fact-check', ['맞다 ○', 'the box', 'a box X']).filter(({ head }) =>
    head.includes('\\iclip'),
  );
  // Three claims give two stamps, because the x that ends `the box` belongs to a word.
  expect(stamps.map(({ head }) => /\\frz(-?\d+)/.exec(head)![1])).toEqual(['-8', '6']);
  // Without an `\org` tag, a rotation turns about the event's own position.
  expect(stamps.filter(({ head }) => head.includes('\\org'))).toEqual([]);
});

test.each(['fact-check', 'number-list'])('%s draws nothing yellow on its yellow panel', (template) => {
  expect(
    filledWith('#ffd23f', template, [], { theme: 'yellow' }).filter(({ drawing }) => drawing),
  ).toHaveLength(1);
});

describe('typed code', () => {
  const signsOf = (row: string) => textsOf('code-type', [row]).filter(({ start }) => start > 0);

  test('keeps its braces and a single backslash', () => {
    expect(signsOf('{a\\}').map(({ text }) => text)).toEqual(['{', 'a', '\\', '}']);
  });

  test('is coloured by token', () => {
    const letters = {
      k: '#ff7ab8',
      c: '#6cc7ff',
      p: '#aab3c2',
      n: '#c49bff',
      w: '#eef1f6',
      s: '#ffcf70',
      r: '#7f8ea3',
    };
    // A colour outside the table gives undefined, which `join` turns into nothing, so it shows up
    // as a missing letter.
    const kindsOf = (row: string) =>
      signsOf(row)
        .map(({ head }) => Object.entries(letters).find(([, color]) => head.includes(ass(color)))?.[0])
        .join('');
    // `if` gives `kk`, but `iff` gives `www`: a keyword isn't recognised inside a longer word.
    expect(kindsOf('if f(1.5, iff) // 끝')).toBe('kkcpnnnpwwwprrr');
    // An unclosed quote runs to the end of the row, so the slashes inside it don't start a
    // comment.
    expect(kindsOf('가 "나 // 1')).toBe('wsssss');
  });

  test('has a cursor that is fully seen at each step, and fades with the card', () => {
    const cursors = filledWith('#ffd23f', 'code-type', ['a b', 'cd']);
    expect(cursors.map(({ start, end, fades }) => [start, end, fades])).toEqual([
      [0.49, 0.63, false],
      [0.7, 0.77, false],
      [0.77, 6, true],
    ]);
  });
});

describe('fitting to the frame', () => {
  test('a blackout title that passes the margin shrinks only a little', () => {
    const [title] = textsOf('blackout', ['가나다라마바사아자차카']);
    expect(title!.size).toBeGreaterThan(75);
    expect(title!.size).toBeLessThan(92);
  });

  test('a card near the top edge is drawn smaller, about its point', () => {
    const [, body] = eventsOf('number-list', [], { y: 0.1 });
    expect(body!.y).toBeGreaterThanOrEqual(0);
    // `y` is the top edge, so half the height is added to get the middle. The expected 192 is 0.1
    // of 1920, and a precision of -1 allows a difference of less than 5.
    expect(body!.y + body!.drawing!.h / 2).toBeCloseTo(192, -1);
  });

  test('the place band stays above the bottom edge at its full height', () => {
    const [, band] = eventsOf('place-band', [], { y: 1 });
    // The top is at 1740, which leaves 12 below the band. The unchanged height shows that it was
    // moved, not shrunk.
    expect([band!.y, band!.drawing!.h]).toEqual([1920 - 168 - 12, 168]);
  });
});

describe('a short motion', () => {
  test('a countdown leaves out the beats after its end', () => {
    expect(wordsOf('countdown', [], { to: 0.6 })).toEqual(['3', '2']);
  });

  test('has fewer waves of hearts', () => {
    const wavesIn = (to: number) => new Set(eventsOf('burst', [], { to }).map(({ start }) => start)).size;
    // The second wave needs more than 2 seconds, and even 60 seconds give no more than three.
    expect([0.6, 2, 2.01, 3.4, 60].map(wavesIn)).toEqual([1, 1, 2, 2, 3]);
  });

  test.each(['iris-card', 'headline', 'scene-card'])('%s only fades out', (template) => {
    // Looks for an animation that ends with the layer. At 1.2 seconds the headline writes
    // `\t(1000,1200,2,\frz6)`, which contains `,1200,`.
    const leaves = (to: number) =>
      eventsOf(template, [], { to }).some(({ head }) => head.includes(`,${to * 1000},`));
    expect([leaves(1.1), leaves(1.2)]).toEqual([false, true]);
  });
});
