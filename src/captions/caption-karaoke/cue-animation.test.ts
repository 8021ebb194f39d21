/*
 * Checks the tags that caption animations write, first as text and then as drawn pictures. The
 * tests share one cue of four words on two lines, its word times and a set of options, which
 * single cases override. Word times are in seconds of the film, while tags count milliseconds from
 * the event's start at 1 s. The last test draws the written tags through a renderer that is opened
 * once before the tests and closed after them.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { getAssOverrideColor } from '#ass/ass-colour.ts';
import { dialogueLine, escapeAssText } from '#ass/ass-text.ts';
import { shownLines } from '#ass/tag-blocks.ts';
import { CAPTION_ANIMATIONS, type CaptionAnimation } from '#shared/project/captions/caption-animations.ts';
import type { CueAnimationOptions, WordTiming } from '#shared/render/caption-types.ts';
import { createTextDrawing, plainDocument } from '../testing/drawn-text.ts';
import { buildRiseTag, formatCueAnimation, shouldPinCaptionPosition } from './cue-animation.ts';
import { getCuePrefixFade } from './word-texts.ts';

const TEXT = '오늘은 정말\n중요해요 꼭';

/**
 * The texts stay empty, so words and times can only be matched by their order.
 */
const timings = (...times: [number, number][]): WordTiming[] =>
  times.map(([start, end]) => ({ text: '', start, end, source: 'aligned' }));
const WORDS = timings([1, 1.4], [1.4, 1.9], [2, 2.5], [2.5, 2.9]);

const OPTIONS: CueAnimationOptions = {
  eventStart: 1,
  eventEnd: 3,
  anchor: { x: 540.5, y: 1700 },
  baseColor: '&H00FFFFFF',
  outlineColor: '&HDD000000',
  backColor: '&H99000000',
  activeColor: '&H0000F5FF',
  escapeAssText,
  getAssOverrideColor,
};

/**
 * Not for `none`, which returns no body; the assertion would hide that.
 */
const bodyOf = (
  animation: CaptionAnimation,
  options: Partial<CueAnimationOptions> = {},
  words = WORDS,
  text = TEXT,
) => formatCueAnimation(animation, text, words, { ...OPTIONS, ...options }).body!;

test('no animation loses a word, spreads a change over the whole cue or forgets the look behind emphasis', () => {
  const emphasisKeywords = [{ text: '정말', color: 'green' }];
  for (const animation of CAPTION_ANIMATIONS.filter((name) => name !== 'none')) {
    // Style 3 is a background box, for which hiding tags differ and `box-line` writes no tags of
    // its own.
    for (const borderStyle of [1, 3]) {
      const text = '오늘은 {정말}\n\\중요해요 꼭';
      const body = bodyOf(animation, { emphasisKeywords, borderStyle }, WORDS, text);
      expect(shownLines(body).map((line) => line.trim())).toEqual(text.split('\n'));
      // An end of 0 would be taken for the event's end, so a change at the start must stand
      // without a time.
      expect(body).not.toContain('\\t(0,0,');
      expect(body).toContain('\\c&H77F032&');
      expect(body).toContain('\\rDefault\\fscx103\\fscy103\\blur0.35');
      expect(formatCueAnimation(animation, ' \n', WORDS, OPTIONS).text).toBe('');
    }
  }
});

test('words keep time with the voice', () => {
  const karaoke = bodyOf('karaoke').split(/(?<=[^}]) |\\N/);
  // A word stays lit until the next one starts, not until its own end: the second ends at 900 ms
  // but keeps its colour until 1000. The last has no successor and goes out at its own end, 1900.
  expect(karaoke).toEqual([
    '{\\c&H00F5FF&\\t(400,400,\\c&HFFFFFF&)}오늘은',
    '{\\c&HFFFFFF&\\t(400,400,\\c&H00F5FF&)\\t(1000,1000,\\c&HFFFFFF&)}정말',
    '{\\c&HFFFFFF&\\t(1000,1000,\\c&H00F5FF&)\\t(1500,1500,\\c&HFFFFFF&)}중요해요',
    '{\\c&HFFFFFF&\\t(1500,1500,\\c&H00F5FF&)\\t(1900,1900,\\c&HFFFFFF&)}꼭',
  ]);
  // Two words start at the same moment. The first is never highlighted, but still gets its colour tag.
  expect(bodyOf('karaoke', {}, timings([1, 1], [1, 1.5]))).toMatch(/^\{\\c&HFFFFFF&\}오늘은/);

  const letters = bodyOf('typing', {}, timings([1.5, 1.6])).matchAll(/\\t\((\d+),/g);
  // The word runs from 500 to 600 ms, so its three letters start 33.3 ms apart, with fractions cut
  // off.
  expect(Array.from(letters, ([, ms]) => Number(ms))).toEqual([500, 533, 566]);

  const emoji = formatCueAnimation('typing', '굿👍🏽', timings([1.5, 1.6]), OPTIONS).body;
  // The hand and its skin tone are two code points but one letter. A tag between them would break
  // the emoji apart.
  expect(emoji).toContain('}👍🏽');

  // The caption lasts 2 s. A word that is spoken later still appears before the caption ends.
  for (const animation of ['typing', 'fade-in', 'elevate'] as const) {
    // The last word is timed at 3 s, exactly the event's end, or 2000 ms after its start.
    const late = bodyOf(animation, {}, timings([1, 1.5], [1.5, 2], [2, 2.5], [3, 3]));
    const lastStart = Number([...late.matchAll(/\\t\((\d+),\d+,\\1a/g)].at(-1)![1]);
    expect(lastStart).toBeLessThan(1950);
  }

  const ring = { width: 2, color: '&H00FF00&' };
  // White stays readable on this blue (the bytes run blue, green, red), so only the outline
  // changes, without a colour for the letters.
  expect(bodyOf('box', { activeColor: '&H00FF0000' })).toMatch(
    /^\{\\bord2\\t\(400,400,\\bord8\)\}오늘은 \{\\bord8\\t\(400,400,\\bord2\)/,
  );
  // White letters turn dark while a yellow box lies behind them, and lose their dark shadow.
  expect(bodyOf('box')).toMatch(
    /^\{\\bord2\\c&H281C14&\\4a&HFF&\\t\(400,400,\\bord8\\c&HFFFFFF&\\4a&H99&\)\}오늘은/,
  );
  expect(formatCueAnimation('box-line', TEXT, WORDS, OPTIONS).lead).toMatch(/\\bord2\\c&H281C14&/);
  expect(bodyOf('highlight-stream', { outlineLayer: ring })).toMatch(
    /^\{\\bord1\\c&H281C14&\\4a&HFF&\\3a&H00&\\3c&H00FF00&\}오늘은/,
  );
});

test('a cue that moves as a whole says how, and falls back when it has no place', () => {
  const rising = formatCueAnimation('elevate-group', TEXT, WORDS, OPTIONS);
  // The anchor's x of 540.5 rounds to 541, and the rise starts 60 px below 1700.
  expect(rising.lead).toBe('{\\move(541,1760,541,1700,0,260)\\fscy70\\t(0,260,\\fscy103)}');
  // Motion is the lead without the move tag, so it can be reused where the position is set
  // separately.
  expect(rising.motion).toBe('\\fscy70\\t(0,260,\\fscy103)');
  // The film's first picture is its cover, where flattened letters would stay.
  const first = formatCueAnimation('elevate-group', TEXT, WORDS, { ...OPTIONS, eventStart: 0 });
  // Empty rather than undefined: the cue still moves, but without the flattening.
  expect(first.motion).toBe('');
  expect(buildRiseTag('slide-up', { x: 1, y: 2 })).toBe('\\move(1,32,1,2,0,150)');

  const lost = formatCueAnimation('slide-up', TEXT, WORDS, { ...OPTIONS, anchor: null });
  expect(lost).toMatchObject({ mode: 'fade-in', warnings: ['anchor-missing'] });
  const half = { x: 540, y: Number.NaN };
  // A half-known position counts as none, so no `NaN` can get into a move tag.
  expect(formatCueAnimation('slide-up', TEXT, WORDS, { ...OPTIONS, anchor: half })).toEqual(lost);
  // The fallback `fade-in` already fades each word, so the cue itself opens without a fade.
  expect(([lost.mode, 'elevate-group', 'none'] as const).map((name) => getCuePrefixFade(name).inMs)).toEqual([
    0, 150, 18,
  ]);
  const pinned = (animation: CaptionAnimation, outerLayerCount = 2) =>
    shouldPinCaptionPosition({ animation, outerLayerCount });
  // Slides get their position from the move tag, and a caption without copies beneath it has
  // nothing to be pushed apart from.
  expect([pinned('pop'), pinned('slide-up-group'), pinned('pop', 0)]).toEqual([true, false, false]);
});

test('a background box can follow every cue that moves as a whole', () => {
  // `subtitles/document/caption-boxes` moves and scales the boxes. It would leave out any other tag.
  const followed = /\\move\([^)]*\)|\\t\(\d+,\d+,(?:\\fsc[xy][\d.]+)+\)|\\fsc[xy][\d.]+/g;
  for (const animation of CAPTION_ANIMATIONS) {
    // The border style matters for `box-line`, whose lead would otherwise hold outline and colour
    // tags.
    const { lead } = formatCueAnimation(animation, TEXT, WORDS, { ...OPTIONS, borderStyle: 3 });
    // A lead made up only of followed tags shrinks to bare braces; an empty or absent one is
    // treated alike.
    expect(lead?.replace(followed, '') || '{}', animation).toBe('{}');
  }
});

let drawing: Awaited<ReturnType<typeof createTextDrawing>>;
beforeAll(async () => {
  drawing = await createTextDrawing();
});
afterAll(() => drawing.close());

test('words that come one by one leave the others where they are', () => {
  for (const animation of ['fade-in', 'typing', 'elevate'] as const) {
    const text = `{\\fscx103\\fscy103}${bodyOf(animation)}`;
    const line = dialogueLine({ layer: 0, start: 1, end: 3, style: 'Default', text });
    const document = plainDocument({ font: 'Pretendard', size: 90, bold: -1 }, [line]);
    // The document shows the first line alone, then the second line growing, and then both.
    const [first, growing, all] = drawing.inkAt(document, [1.8, 2.12, 2.85]);
    // Words still to come are hidden by transparency and keep their space, so the top left corner
    // of the ink must not shift as they appear.
    expect([growing!.x0, growing!.y0, all!.x0, all!.y0]).toEqual([
      first!.x0,
      first!.y0,
      first!.x0,
      first!.y0,
    ]);
    // Guards against a picture that shows both lines from the start, which would pass the check
    // above.
    expect(first!.y1).toBeLessThan(all!.y1 - 80);
  }
});
