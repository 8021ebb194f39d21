/*
 * Draws the same subtitle document with ffmpeg and with the page's renderer and compares the two
 * pictures value by value. A second test looks at the picture at second 0 for the list of caption
 * animations. Both renderers are started once before the tests and closed after them. Their font
 * folder also supplies the measurements, so texts are measured with the fonts that draw them.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { measuredFontsIn } from '#captions/caption-font-metrics.ts';
import { drawnTitle } from '#render/title-payload.ts';
import { CAPTION_ANIMATIONS } from '#shared/project/captions/caption-animations.ts';
import type { CaptionRenderOptions } from '#shared/render/caption-types.ts';
import { MEASURED } from '../testing/built-document.ts';
import { createTwoRenderers } from '../testing/two-renderers.ts';
import { buildAssDocument } from './ass-document.ts';

/**
 * Half of 1080×1920 in each direction, so a quarter of the pixels to compare.
 */
const FRAME = { width: 540, height: 960 };

let renderers: Awaited<ReturnType<typeof createTwoRenderers>>;
beforeAll(async () => {
  renderers = await createTwoRenderers(FRAME);
});
afterAll(() => renderers.close());

const emphasisKeywords = [{ text: '중요한', color: 'orange' }];
const BOX = { captionStyle: 'box', captionBackground: 'box' } as const;

// The number is the second of the picture. The caption starts at 1, so 1.07 catches a movement
// just after its start.
test.each<[string, number, CaptionRenderOptions, string?]>([
  ['letters that the font lacks', 2, { captionFontPreset: 'jua' }, '辛라면 · 똠 🔥 ❤️👨‍👩‍👧🇰🇷👍🏽'],
  ['a plain caption', 2, { emphasisKeywords }],
  ['a box that rises with its caption', 1.07, { ...BOX, emphasisKeywords, captionAnimation: 'slide-up' }],
  ['a redrawn word', 1.5, { emphasisKeywords, captionAnimation: 'pop' }],
  ['a box behind a word', 1.5, { captionAnimation: 'box', captionFontPreset: 'jua' }],
  [
    'outlines and a shadow',
    2,
    {
      captionOutlines: [
        { width: 3, color: 'ink' },
        { width: 3, color: 'white' },
      ],
      captionShadow: { depth: 5, angle: 45, blur: 3, color: 'ink' },
    },
  ],
])('page and film draw %s alike', (_, second, options, said = '오늘은 정말 중요한 이야기를 합니다') => {
  // Braces and backslashes are ASS syntax, and the second line has its own font, so the title
  // covers more than plain letters.
  const title = drawnTitle({
    mode: 'fixed',
    line1: '아무도 말해 주지 않았던 직장인 재테크의 불편한 진실과',
    line2: '다섯 가지 {습관} \\',
    line2FontPreset: 'nanum-pen',
    glow: { color: 'yellow', width: 8 },
  });
  const captions = [{ startSeconds: 1, endSeconds: 4, text: said, id: 'a' }];
  const { text } = buildAssDocument(
    { captions },
    10,
    'blur-background',
    { ...options, title },
    { ...MEASURED, fonts: measuredFontsIn(renderers.fontsDir) },
  );
  const film = renderers.drawWithFfmpeg(text!, second);
  const page = renderers.drawInPage(text!, second);
  let furthest = 0;
  let drawn = 0;
  for (const [at, value] of film.entries()) {
    furthest = Math.max(furthest, Math.abs(value - page[at]!));
    if (value !== 0x80) drawn += 1;
  }
  // Two empty pictures would be alike too, so enough values must differ from the background's
  // 0x80.
  expect(drawn).toBeGreaterThan(10_000);
  // 6 % of 255 is 15.3, so a single value that is 16 off fails.
  expect(furthest).toBeLessThanOrEqual(0.06 * 255);
});

test('a caption that begins with the film is in its first picture, which platforms take as the cover', () => {
  const captions = [{ startSeconds: 0, endSeconds: 3, text: '오늘은 정말 중요한 이야기', id: 'a' }];
  const services = { ...MEASURED, fonts: measuredFontsIn(renderers.fontsDir) };
  for (const captionAnimation of CAPTION_ANIMATIONS) {
    const { text } = buildAssDocument({ captions }, 10, 'blur-background', { captionAnimation }, services);
    const picture = renderers.drawInPage(text!, 0);
    const drawn = picture.filter((value) => value !== 0x80).length;
    // A soft check goes on after a failure, so one run names all animations that start with too
    // little to see.
    expect.soft(drawn, captionAnimation).toBeGreaterThan(1000);
  }
});
