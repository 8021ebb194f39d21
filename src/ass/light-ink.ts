/**
 * Keeps coloured words readable on a light canvas. Yellow on white has a contrast of only 1.1. Such a colour keeps its
 * hue and saturation and is darkened until it is readable: cyan becomes teal. Yellow becomes amber, because dark yellow is
 * olive. Readable colours are returned unchanged.
 */

import { clamp } from '#shared/numbers.ts';
import type { EmphasisKeyword } from '#shared/render/caption-types.ts';
import {
  assColorHex,
  assColorOverBlack,
  colorChannels,
  colorLuminance,
  normalizeHexColor,
  styleColor,
} from './ass-colour.ts';

/** The contrast that WCAG requires for large text. Captions and titles are bold and taller than 3 % of the frame. */
export const MIN_LIGHT_CONTRAST = 3;

/** Used when no darker shade has enough contrast, for example on a canvas that isn't light. */
const LIGHT_INK_FALLBACK = '#1a1a1a';

const LIGHTNESS_STEP = 0.02;

/** Hues in degrees. */
const YELLOW = { from: 40, to: 70 };
const AMBER = 32;

/** The contrast of two colours, from 1 to 21. NaN when one of them is invalid, which is below any limit. */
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
  const { hue: own, saturation, lightness } = hslOf(color);
  const hue = own >= YELLOW.from && own <= YELLOW.to ? AMBER : own;
  // The number of steps is computed in advance. Subtracting repeatedly would add up rounding errors and could miss
  // black.
  const steps = Math.ceil(lightness / LIGHTNESS_STEP - 1e-9);
  for (let step = 1; step <= steps; step += 1) {
    const darker = hexOf(hue, saturation, Math.max(0, lightness - step * LIGHTNESS_STEP));
    if (contrastRatio(darker, canvasHex) >= min) return darker;
  }
  return LIGHT_INK_FALLBACK;
}

/**
 * Replaces the colours of keywords that would be unreadable. Returns the same list when all are readable. `resolveHex`
 * returns a keyword's colour as `#RRGGBB`. `keep` names keywords that don't lie on the canvas.
 */
export function readableKeywords(
  keywords: readonly EmphasisKeyword[],
  canvasHex: string,
  resolveHex: (color: string) => string | null,
  keep: (keyword: EmphasisKeyword) => boolean = () => false,
): readonly EmphasisKeyword[] {
  const readable = keywords.map((keyword) => {
    if (keep(keyword)) return keyword;
    const color = resolveHex(keyword.color);
    const answer = color && readableOnLight(color, canvasHex);
    return answer && answer !== color ? { ...keyword, color: answer } : keyword;
  });
  return readable.some((keyword, index) => keyword !== keywords[index]) ? readable : keywords;
}

/**
 * The colour of a box over a black picture, if white letters would be hard to read even there. Emphasised words are as
 * bright as white ones. What is dark enough for that colour can be read over any picture.
 */
export function lightBox(fill: string): string | null {
  const hex = assColorOverBlack(fill);
  return hex && contrastRatio('#FFFFFF', hex) < MIN_LIGHT_CONTRAST ? hex : null;
}

/** Removes keywords in the colour of the box behind them, since their words would be invisible. */
export function keywordsOffBox(
  keywords: readonly EmphasisKeyword[],
  boxColor: string | null | undefined,
): readonly EmphasisKeyword[] {
  const box = assColorHex(boxColor);
  return box ? keywords.filter((keyword) => assColorHex(styleColor(keyword.color)) !== box) : keywords;
}
