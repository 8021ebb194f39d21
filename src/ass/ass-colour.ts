/**
 * Converts colours for the subtitle document. Users choose a palette name or a hex colour. An ASS style needs
 * `&HAABBGGRR` (alpha 00 is opaque), an override tag `&HBBGGRR&`, and ffmpeg `0xrrggbb`.
 */

import {
  CANVAS_BACKGROUND_COLORS,
  CAPTION_PALETTE_COLORS,
  type Color,
  isMemberOf,
  type PaletteColor,
} from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';

/** The colour names that users can choose for text, boxes, hashtags, names and layers. */
export const CAPTION_TEXT_COLOR_NAMES: Readonly<Record<PaletteColor, string>> = {
  green: '&H0077F032',
  yellow: '&H0000F5FF',
  blue: '&H00FFB547',
  orange: '&H001C9FFF',
  cyan: '&H00F9E867',
  white: '&H00FFFFFF',
  ink: '&H00281C14',
};

type CanvasName = (typeof CANVAS_BACKGROUND_COLORS)[number];

const CANVAS_COLORS: Readonly<Record<CanvasName, string>> = {
  black: '0x000000',
  white: '0xf7f7f5',
  navy: '0x0f1b2d',
  gray: '0x24272c',
  ivory: '0xefe9dd',
  brand: '0x1f5b6a',
};

const BACKGROUND_COLORS = { light: '&HBB000000', normal: '&H88000000', strong: '&H66000000' } as const;

/** A canvas with a higher luminance counts as light, so that text on it is dark. */
const LIGHT_CANVAS_LUMINANCE = 0.5;

/** The background behind dark title text when the canvas itself is dark. */
const TITLE_CARD_FALLBACK = CANVAS_COLORS.white;

/** Converts three or six hex digits to six in upper case; null for anything else. */
function sixDigits(digits: string): string | null {
  if (!/^(?:[\da-f]{3}|[\da-f]{6})$/i.test(digits)) return null;
  return (digits.length === 3 ? digits.replace(/./g, '$&$&') : digits).toUpperCase();
}

/** Converts `#rgb` or `#rrggbb` to `#RRGGBB`; null for anything else. */
export function normalizeHexColor(value: unknown): string | null {
  const digits = typeof value === 'string' && value.startsWith('#') ? sixDigits(value.slice(1)) : null;
  return digits && `#${digits}`;
}

/** The red, green and blue parts of an `#RRGGBB` colour, from 0 to 1. */
export function colorChannels(hex: string): [red: number, green: number, blue: number] {
  const channel = (from: number) => Number.parseInt(hex.slice(from, from + 2), 16) / 255;
  return [channel(1), channel(3), channel(5)];
}

/**
 * Converts a hex colour to the form of ASS styles. Unlike `normalizeHexColor` it accepts surrounding spaces and a
 * missing `#`.
 */
export function hexToAssColor(value: string | null | undefined): string | null {
  const digits = value ? sixDigits(value.trim().replace(/^#/, '')) : null;
  return digits && `&H00${digits.slice(4)}${digits.slice(2, 4)}${digits.slice(0, 2)}`;
}

/** A palette name or hex colour in the form of ASS styles; null without a colour. */
export function styleColor(value: string | null | undefined): string | null {
  return (
    hexToAssColor(value) ??
    (isMemberOf(CAPTION_PALETTE_COLORS, value) ? CAPTION_TEXT_COLOR_NAMES[value] : null)
  );
}

/** A palette name or hex colour in the form of ASS styles. Anything else becomes green. */
export function getAssColor(color: string | null | undefined): string {
  return styleColor(color) ?? CAPTION_TEXT_COLOR_NAMES.green;
}

/** The user's colour in the form of override tags such as `\c` and `\3c`. */
export function getAssOverrideColor(color: string | null | undefined): string {
  return `${getAssColor(color).replace('&H00', '&H')}&`;
}

/** A transparency for tags such as `\alpha` and `\1a`, from 0 (opaque) to 255 (invisible). */
export function alphaText(transparency: number): string {
  return `&H${transparency.toString(16).padStart(2, '0').toUpperCase()}&`;
}

/** Converts an ASS colour to `#RRGGBB`. */
export function assColorHex(assColor: unknown): string | null {
  const [, blue, green, red] =
    /^&H(?:[\da-f]{2})?([\da-f]{2})([\da-f]{2})([\da-f]{2})&?$/i.exec(String(assColor ?? '')) ?? [];
  return red === undefined ? null : `#${red}${green}${blue}`.toUpperCase();
}

/** How an ASS style colour looks over a black picture, as `#RRGGBB`. */
export function assColorOverBlack(assColor: string): string | null {
  const opacity = 1 - Number.parseInt(assColor.slice(2, 4), 16) / 255;
  const shade = (part: string) =>
    Math.round(Number.parseInt(part, 16) * opacity)
      .toString(16)
      .padStart(2, '0');
  return (
    assColorHex(assColor)
      ?.replace(/[\dA-F]{2}/g, shade)
      .toUpperCase() ?? null
  );
}

/** The black background of captions and titles. Its strength is a name, or a number from 0 (invisible) to 100. */
export function getBackgroundAssColor(strength: RenderPayload['backgroundStrength'] = 'normal'): string {
  if (typeof strength === 'string') return BACKGROUND_COLORS[strength];
  const alpha = Math.round((1 - strength / 100) * 255);
  return `&H${alpha.toString(16).padStart(2, '0').toUpperCase()}000000`;
}

/** The colour that the user chose for a box, with the transparency of the background strength. */
export function boxColor(
  value: Color | undefined,
  strength: RenderPayload['backgroundStrength'],
): string | null {
  const color = styleColor(value);
  return color && getBackgroundAssColor(strength).slice(0, 4) + color.slice(4);
}

/** The canvas colour, which is visible where the video doesn't cover the frame: a name, or `#RRGGBB`. */
export function canvasName(value = 'black'): string {
  return CANVAS_BACKGROUND_COLORS.find((name) => name === value) ?? normalizeHexColor(value) ?? 'black';
}

/** The canvas colour in the form that ffmpeg expects. */
export function getCanvasBackgroundColor(value: string | undefined): string {
  const canvas = canvasName(value);
  return canvas.startsWith('#') ? `0x${canvas.slice(1).toLowerCase()}` : CANVAS_COLORS[canvas as CanvasName];
}

/** The relative luminance of an `#RRGGBB` colour from 0 to 1, as WCAG 2 defines it. */
export function colorLuminance(hex: string): number {
  const [red, green, blue] = colorChannels(hex).map((channel) =>
    channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4,
  ) as [number, number, number];
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

export function isLightCanvasBackground(value: string | undefined): boolean {
  const canvas = canvasName(value);
  if (!canvas.startsWith('#')) return canvas === 'white' || canvas === 'ivory';
  return colorLuminance(canvas) > LIGHT_CANVAS_LUMINANCE;
}

/**
 * Whether text in this colour looks dark. It is about brightness, not contrast, so it doesn't use the luminance above.
 */
export function isDarkTextColor(value: string | null | undefined): boolean {
  const hex = normalizeHexColor(value);
  if (!hex) return value === 'ink';
  const [red, green, blue] = colorChannels(hex);
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue < 0.4;
}

/** The background colour of a title on its own card. Dark text never gets a black background. */
export function titleCardBackground(
  card: { line1?: string; line1Color?: string; line2?: string; line2Color?: string },
  canvasBackground: string | undefined,
): string {
  const dark =
    (card.line1 && isDarkTextColor(card.line1Color ?? 'white')) ||
    (card.line2 && isDarkTextColor(card.line2Color ?? 'yellow'));
  if (isLightCanvasBackground(canvasBackground) === Boolean(dark))
    return getCanvasBackgroundColor(canvasBackground);
  return dark ? TITLE_CARD_FALLBACK : 'black';
}
