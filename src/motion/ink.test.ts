// Checks every template as libass draws it. Select some with -t: "drawer:fun", "group:chart", " flap".
import { createHash } from 'node:crypto';
import { afterAll, describe, expect, test } from 'vitest';
import { createTwoRenderers } from '#subtitles/testing/two-renderers.ts';
import { CASES, documentOf, drawn, FRAMES, INPUTS, MOMENTS, REEL_STEP, reel } from './testing/cases.ts';
import { INK_SCALE, type InkFault, inkFaults } from './testing/ink.ts';

/** Overlaps that are intended and therefore not faults. */
const MEANT: Record<string, InkFault['kind'][]> = {
  // The text moves in from outside the frame.
  'news-ticker': ['frame'],
  // Six long messages are taller than the frame.
  chat: ['frame'],
  // The quotation mark extends above the card.
  quote: ['plate'],
  // The highlighter covers only the lower half of its text.
  marker: ['plate'],
  // A character extends over both halves of its tile.
  flap: ['plate'],
  // A name extends over several bands of its bar's gradient.
  'bar-race': ['plate'],
  // The rows extend over several parts of the medal.
  'rank-badge': ['plate'],
  // Two rows shake differently, so their ends touch for a moment.
  shout: ['overlap'],
  punch: ['overlap'],
};

const SMALL = { width: 360, height: 640 };
const renderers = await createTwoRenderers(SMALL);
afterAll(() => renderers.close());

describe('texts stay inside the frame and their plates, and apart', () => {
  test.each(CASES.map((each) => [each.name, each] as const))('%s', (_, { id, layer }) => {
    const faults = (['9:16', '16:9'] as const).flatMap((aspect) =>
      Object.entries(INPUTS).flatMap(([input, fieldsOf]) => {
        const frame = FRAMES[aspect];
        const motion = drawn({ ...layer, ...fieldsOf(id) }, frame);
        const size = { width: frame.x * INK_SCALE, height: frame.y * INK_SCALE };
        const second = MOMENTS.settled(motion.settle, Number(layer.to));
        return inkFaults(frame, motion, (document) => renderers.bitmapsInPage(document, second, size))
          .filter(({ kind }) => !MEANT[id]?.includes(kind))
          .map(({ kind, text }) => `${aspect} ${input}: ${kind}: ${text}`);
      }),
    );
    expect([...new Set(faults)]).toEqual([]);
  });
});

function decibels(a: Uint8Array, b: Uint8Array): number {
  let squares = 0;
  for (let at = 0; at < a.length; at += 1) squares += (a[at]! - b[at]!) ** 2;
  return 10 * Math.log10((255 ** 2 * a.length) / squares);
}

const drawers = [...new Set(CASES.map(({ name }) => name.split(' ')[0]!))];
const pictures = new Map<string, string>();

test.each(drawers)(
  '%s: every sample is a picture of its own, in built-in fonts, and alike in film and page',
  (drawer) => {
    const cases = CASES.filter(({ name }) => name.startsWith(`${drawer} `));
    const frame = FRAMES['9:16'];
    const document = documentOf(frame, reel(cases, frame));
    const film = renderers.reelWithFfmpeg(document, REEL_STEP, cases.length);
    expect(film.machineFonts).toEqual([]);
    for (const [index, { name }] of cases.entries()) {
      const page = renderers.drawInPage(document, (index + 1) * REEL_STEP);
      expect.soft(decibels(page, film.frames[index]!), name).toBeGreaterThanOrEqual(40);
      const digest = createHash('md5').update(page).digest('hex');
      expect.soft(pictures.get(digest), name).toBeUndefined();
      pictures.set(digest, name);
    }
  },
);
