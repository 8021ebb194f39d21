// The colours offered for looks: the named colours of captions and titles, and some more.

import { assColorHex, CAPTION_TEXT_COLOR_NAMES } from '#ass/ass-colour.ts';
import type { Color, PaletteColor } from '#shared/project/project-types.ts';

/** Returns the colour in the exported video. Named colours have their own shades. */
export function faceOf(color: string): string {
  return (
    (color in CAPTION_TEXT_COLOR_NAMES && assColorHex(CAPTION_TEXT_COLOR_NAMES[color as PaletteColor])) ||
    color
  );
}

/** Colours with a sample picture of captions. The pictures have the same names. */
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
