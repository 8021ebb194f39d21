// The colours that looks offer: the names that a clip's captions and titles know, and some more beside them.

import { assColorHex, CAPTION_TEXT_COLOR_NAMES } from '#ass/ass-colour.ts';
import type { Color, PaletteColor } from '#shared/project/project-types.ts';

/** What stands in the film for a colour: a palette name shows its own shade. */
export function faceOf(color: string): string {
  return (
    (color in CAPTION_TEXT_COLOR_NAMES && assColorHex(CAPTION_TEXT_COLOR_NAMES[color as PaletteColor])) ||
    color
  );
}

/** Colours with a picture of captions in them; the pictures are called as the rows. */
export const CAPTION_COLOR_SAMPLES = {
  white: { color: 'white' },
  yellow: { color: 'yellow' },
  cyan: { color: 'cyan' },
  green: { color: 'green' },
  orange: { color: 'orange' },
  pink: { color: '#ff9ec4' },
  red: { color: '#ff4b3e' },
  ink: { color: 'ink' },
  blue: { color: 'blue' },
  purple: { color: '#b79bff' },
  cream: { color: '#f4ead6' },
} as const satisfies Record<string, { color: Color }>;

export type CaptionColorSample = keyof typeof CAPTION_COLOR_SAMPLES;
