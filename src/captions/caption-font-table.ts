/**
 * The sizes at which libass draws the built-in fonts. It scales a font until its line height equals the font size, so
 * the pixels per em differ between fonts and had to be measured: with 가 at font size 100, at the captions' scale of 103
 * %, on a grid of 1080×1920.
 */
import { estimateCharEm } from '#shared/char-width.ts';
import type { FontMetrics } from '#shared/render/caption-types.ts';

export const CAPTION_FONT_METRICS_BASIS = {
  fontSize: 100,
  scaleX: 103,
} as const;

const row = (
  file: string,
  upem: number,
  emPx: number,
  inkTop: number,
  inkBottom: number,
  letter: number,
): FontMetrics => ({
  file,
  upem,
  emPx,
  inkTop,
  inkBottom,
  letter,
  pitch: 103,
});

/** The measures by family name. Every font of a preset needs a row. */
export const CAPTION_FONT_METRICS: ReadonlyMap<string, FontMetrics> = new Map([
  ['Pretendard', row('Pretendard-Bold.otf', 2048, 86.085, 13, 89, 72.2)],
  ['Pretendard Black', row('Pretendard-Black.otf', 2048, 86.085, 13, 89, 72.2)],
  ['Gothic A1', row('GothicA1-Bold.ttf', 1024, 64.954, 24, 84, 62.8)],
  ['Black Han Sans', row('BlackHanSans-Regular.ttf', 1000, 101.198, 5, 81, 81.9)],
  ['Jua', row('Jua-Regular.ttf', 1000, 92.53, 10, 83, 73.3)],
  ['Do Hyeon', row('DoHyeon-Regular.ttf', 1000, 103.255, 7, 84, 77)],
  ['NanumMyeongjoExtraBold', row('NanumMyeongjo-ExtraBold.ttf', 1024, 89.35, 7, 92, 82.4)],
  ['Pretendard Light', row('Pretendard-Light.otf', 2048, 86.201, 14, 88, 72.3)],
  ['Gothic A1 ExtraBold', row('GothicA1-ExtraBold.ttf', 1024, 65.091, 23, 84, 63.7)],
  ['Gowun Batang', row('GowunBatang-Regular.ttf', 1000, 71.099, 22, 83, 63.3)],
  ['Nanum Pen', row('NanumPenScript-Regular.ttf', 1000, 101.654, 17, 69, 60)],
]);

/**
 * Estimates a text's width as a share of the font size, for code without the font files. Only the width of Korean
 * letters is exact.
 */
export function usualCaptionEms(family: string): (text: string) => number {
  const usual = CAPTION_FONT_METRICS.get('Pretendard')!.letter;
  const factor = (CAPTION_FONT_METRICS.get(family)?.letter ?? usual) / usual;
  return (text) => Array.from(text).reduce((sum, letter) => sum + estimateCharEm(letter) * factor, 0);
}

/** Null for fonts without measures, such as the user's own. */
export function getCaptionFontMetrics(family: string): FontMetrics | null {
  return CAPTION_FONT_METRICS.get(family) ?? null;
}
