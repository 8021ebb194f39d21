/**
 * Keeps coloured words readable on a light canvas. Yellow on white has a contrast of 1.1; such a colour keeps
 * its hue and saturation and gets darker until it reads, so yellow turns mustard and cyan turns teal. A colour
 * that reads already comes back as the very text it was.
 */

import { clamp } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import type { EmphasisKeyword } from '#shared/render/caption-types.ts';
import {
  assColorHex,
  colorChannels,
  colorLuminance,
  normalizeCaptionTextColor,
  normalizeHexColor,
} from './ass-colour.ts';

/** WCAG's threshold for large text: captions and titles are bold and taller than 3 % of the frame. */
export const MIN_LIGHT_CONTRAST = 3;

/** When no darker shade reaches the threshold, as on a canvas that isn't light. */
const LIGHT_INK_FALLBACK = '#1a1a1a';

const LIGHTNESS_STEP = 0.02;

/** From 1 to 21, whichever comes first; NaN, which passes no threshold, when either is no colour. */
export function contrastRatio(a: string, b: string): number {
  const hexes = [normalizeHexColor(a), normalizeHexColor(b)];
  const [first, second] = hexes.map((hex) => (hex ? colorLuminance(hex) : Number.NaN)) as [number, number];
  return (Math.max(first, second) + 0.05) / (Math.min(first, second) + 0.05);
}

function hslOf(hex: string): { hue: number; saturation: number; lightness: number } {
  const [red, green, blue] = colorChannels(hex);
  const max = Math.max(red, green, blue);
  const min = Math.min(red, green, blue);
  const spread = max - min;
  const lightness = (max + min) / 2;
  if (spread === 0) return { hue: 0, saturation: 0, lightness };
  const sixth =
    max === red
      ? ((green - blue) / spread) % 6
      : max === green
        ? (blue - red) / spread + 2
        : (red - green) / spread + 4;
  return {
    hue: (60 * sixth + 360) % 360,
    saturation: spread / (1 - Math.abs(2 * lightness - 1)),
    lightness,
  };
}

function hexOf(hue: number, saturation: number, lightness: number): string {
  const chroma = (1 - Math.abs(2 * lightness - 1)) * saturation;
  const second = chroma * (1 - Math.abs(((hue / 60) % 2) - 1));
  const floor = lightness - chroma / 2;
  const channels = [
    [chroma, second, 0],
    [second, chroma, 0],
    [0, chroma, second],
    [0, second, chroma],
    [second, 0, chroma],
    [chroma, 0, second],
  ][Math.floor(hue / 60)]!;
  const pairs = channels.map((value) =>
    clamp(Math.round((value + floor) * 255), 0, 255)
      .toString(16)
      .padStart(2, '0'),
  );
  return `#${pairs.join('').toUpperCase()}`;
}

export function readableOnLight(hex: string, canvasHex: string, min = MIN_LIGHT_CONTRAST): string {
  const color = normalizeHexColor(hex);
  if (!color || !normalizeHexColor(canvasHex) || contrastRatio(color, canvasHex) >= min) return hex;
  const { hue, saturation, lightness } = hslOf(color);
  // Steps are counted, not subtracted one by one: the drift would jump over black.
  const steps = Math.ceil(lightness / LIGHTNESS_STEP - 1e-9);
  for (let step = 1; step <= steps; step += 1) {
    const darker = hexOf(hue, saturation, Math.max(0, lightness - step * LIGHTNESS_STEP));
    if (contrastRatio(darker, canvasHex) >= min) return darker;
  }
  return LIGHT_INK_FALLBACK;
}

/**
 * The keywords with unreadable colours replaced; the very list when none was. `resolveHex` gives a keyword's
 * colour as `#RRGGBB`, `keep` names those that do not stand on the canvas.
 */
export function readableKeywords(
  keywords: readonly EmphasisKeyword[] | undefined,
  canvasHex: string,
  resolveHex: (color: string) => string | null,
  keep: (keyword: EmphasisKeyword) => boolean = () => false,
): readonly EmphasisKeyword[] | undefined {
  if (!Array.isArray(keywords)) return keywords;
  const readable = keywords.map((keyword: EmphasisKeyword) => {
    if (!asRecord(keyword) || keep(keyword)) return keyword;
    const color = resolveHex(keyword.color);
    const answer = color && readableOnLight(color, canvasHex);
    return answer && answer !== color ? { ...keyword, color: answer } : keyword;
  });
  return readable.some((keyword, index) => keyword !== keywords[index]) ? readable : keywords;
}

/** Without the keywords in the colour of the box that stands behind them: their words would vanish in it. */
export function keywordsOffBox(
  keywords: readonly EmphasisKeyword[],
  boxColor: string | null | undefined,
): readonly EmphasisKeyword[] {
  const box = assColorHex(boxColor);
  return box
    ? keywords.filter((keyword) => assColorHex(normalizeCaptionTextColor(keyword?.color)) !== box)
    : keywords;
}
