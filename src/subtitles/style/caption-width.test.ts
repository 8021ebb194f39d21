/*
 * Compares the width estimate with text that is really drawn. Captions are built into an ASS
 * document with the fonts that the drawing uses, then drawn at several moments, and the outermost
 * ink must stay inside the frame. The second test compares two estimates without drawing.
 */
import { expect, test } from 'vitest';
import { resolveCaptionFontConfig } from '#ass/ass-text.ts';
import { emsMeasurer } from '#ass/word-advance.ts';
import { measuredFontsIn } from '#captions/caption-font-metrics.ts';
import { createTextDrawing } from '#captions/testing/drawn-text.ts';
import { geometryFor } from '#geometry/aspects.ts';
import { MAX_CAPTION_LINE_CHARS } from '#shared/project/editor-limits.ts';
import type { Aspect } from '#shared/project/project-types.ts';
import type { CaptionRenderOptions } from '#shared/render/caption-types.ts';
import { buildAssDocument } from '../document/ass-document.ts';
import { MEASURED } from '../testing/built-document.ts';
import { captionWidthShare } from './caption-width.ts';

const SENTENCE = '우리는 이른 아침에 친구들하고 동쪽 바다에 와서 밥을 먹고 모래밭을 오래 걸었어요';
/**
 * These 42 letters have no space between them, so there is no word gap to wrap at.
 */
const WORD = '가나다라마바사아자차카타파하'.repeat(3);
const CAPITALS = 'WOW MEMBERSHIP COMMUNITY WWW.EXAMPLE.COM/MEMBERSHIP';

test.each<[Aspect, string, CaptionRenderOptions]>([
  ['9:16', WORD, {}],
  ['9:16', SENTENCE, { captionLetterSpacing: 30, captionScale: 1.4 }],
  ['9:16', CAPITALS, { captionStyle: 'box', captionFontPreset: 'black-han', captionLetterSpacing: 15 }],
  ['1:1', WORD, { captionStyle: 'large-bottom', captionAnimation: 'bounce-group' }],
  ['4:5', SENTENCE, { captionAlign: 'left', captionFontPreset: 'nanum-myeongjo', captionScale: 1.2 }],
  ['16:9', WORD, { captionAnimation: 'pop', captionAlign: 'right', captionScale: 1.6 }],
])('on %s the longest lines of %s stay inside the frame with %o', async (aspect, text, look) => {
  const { playRes } = geometryFor(aspect);
  const drawing = await createTextDrawing(playRes);
  const fonts = measuredFontsIn(drawing.fontsDir);
  // With the character limit at the editor's maximum, lines depend on the measured widths to stay
  // inside.
  const options = {
    ...look,
    playRes,
    maxLineChars: MAX_CAPTION_LINE_CHARS,
    captionEms: emsMeasurer(fonts, resolveCaptionFontConfig(look).family)!,
  };
  const captions = [{ startSeconds: 0, endSeconds: 4, text, id: 'a' }];
  const document = buildAssDocument({ captions }, 4, 'blur-background', options, { ...MEASURED, fonts });
  const moments = [0.12, 0.5, 1.2, 2, 2.8, 3.6];
  const inks = drawing.inkAt(document.text!, moments);
  drawing.close();
  // The estimate keeps 24 pixels plus the border free at each side, so a limit of 10 leaves the
  // drawn ink some tolerance.
  expect(Math.min(...inks.map(({ x0 }) => x0))).toBeGreaterThan(10);
  expect(Math.max(...inks.map(({ x1 }) => x1))).toBeLessThan(playRes.x - 10);
  // Lines must also use the room, which means more than 648 pixels on a frame 1080 wide. Without
  // any ink, the two checks above would pass on infinities, and this one fails.
  expect(Math.max(...inks.map(({ x0, x1 }) => x1 - x0))).toBeGreaterThan(playRes.x * 0.6);
});

test('on a wide frame, captions are no wider than the video above its information', () => {
  const shareOf = (squareRoom: boolean) =>
    captionWidthShare('bottom-info', { playRes: geometryFor('16:9').playRes, squareRoom })(SENTENCE);
  // A share is text width over free width, so the larger share stands for the narrower room. One
  // digit accepts about 1.75 to 1.85.
  expect(shareOf(true) / shareOf(false)).toBeCloseTo(1.8, 1);
});
