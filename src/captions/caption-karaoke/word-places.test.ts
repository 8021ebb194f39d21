/*
 * Compares the computed places of words with the pixels that are really drawn. Each word is drawn
 * twice, once inside its caption and once alone at its planned centre, and the edges of both
 * drawings and of the word's box are compared.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { dialogueLine } from '#ass/ass-text.ts';
import { loadFontAdvances } from '../caption-font-metrics.ts';
import { getCaptionFontMetrics } from '../caption-font-table.ts';
import { createTextDrawing, type Ink, plainDocument } from '../testing/drawn-text.ts';
import { buildWordBoxes } from './word-layout.ts';
import { planWordOverlays } from './word-overlays.ts';
import { buildWordTimings, tokenizeCueWords } from './word-timings.ts';

let drawing: Awaited<ReturnType<typeof createTextDrawing>>;
beforeAll(async () => {
  drawing = await createTextDrawing();
});
afterAll(() => drawing.close());

test.each([
  ['Pretendard', -1, 0],
  ['Gothic A1', -1, 12],
  ['Jua', 0, 0],
])('boxes and redrawn words of %s lie on the letters', (font, bold, spacing) => {
  const text = '가 2026년,\nAI 시대의 각오';
  const size = 90;
  const words = buildWordTimings(text, 0, 5);
  const geometry = {
    metrics: getCaptionFontMetrics(font),
    measureAdvance: loadFontAdvances(drawing.fontsDir, font),
    fontSize: size,
    marginV: 200,
    letterSpacing: spacing,
  };
  const plan = planWordOverlays(text, words, geometry)!;
  const boxes = buildWordBoxes(text, words, geometry);

  const scale = '\\fscx103\\fscy103';
  // Each event fills a second of its own, so one picture never shows two of them.
  const event = (second: number, line: string) =>
    dialogueLine({ layer: 0, start: second, end: second + 1, style: 'Default', text: line });
  const events = words.flatMap((word, index) => {
    // Counts words only, because `index` refers to the timings, which have no entries for white
    // space.
    let at = 0;
    // The other words become transparent instead of being left out, so the line keeps its layout
    // and the visible word its place.
    const alone = tokenizeCueWords(text).map((token) =>
      token.word ? `{\\1a&H${at++ === index ? '00' : 'FF'}&}${token.text}` : token.text.replace('\n', '\\N'),
    );
    const { cx, cy } = plan[index]!;
    return [
      event(2 * index, `{${scale}}${alone.join('')}`),
      event(2 * index + 1, `{\\an5\\pos(${cx},${cy})${scale}}${word.text}`),
    ];
  });
  // Pictures are taken in the middle of each event. Even positions in `ink` hold the word in its
  // line, odd ones its copy.
  const ink = drawing.inkAt(
    plainDocument({ font, size, bold, spacing }, events),
    events.map((_, second) => second + 0.5),
  );
  const near = (one: number, other: number) => expect(Math.abs(one - other)).toBeLessThanOrEqual(1);
  words.forEach((_, index) => {
    const [inLine, redrawn] = ink.slice(2 * index, 2 * index + 2) as [Ink, Ink];
    for (const edge of ['x0', 'x1', 'y0', 'y1'] as const) near(inLine[edge], redrawn[edge]);
  });
  // The box has a padding of 0.12 of the font size above and below the letters. Beside them the font leaves some space
  // as well.
  const [first, box] = [ink[0]!, boxes[0]!];
  near(first.y0 - box.y0, size * 0.12);
  near(box.y1 - first.y1, size * 0.12);
  // At size 90 the two sides may differ by less than 9 pixels. With a letter spacing of 12, the
  // 12.36 pixels after the last letter would exceed that if the box included them.
  expect(Math.abs(first.x0 - box.x0 - (box.x1 - first.x1))).toBeLessThan(size * 0.1);
});
