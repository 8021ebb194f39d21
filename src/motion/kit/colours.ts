/** Converts and compares colours given as `#rrggbb`. */

import { colorChannels } from '#ass/ass-colour.ts';

const AVATAR_COLORS = [
  '#e86a5f',
  '#f0a04b',
  '#5fb36b',
  '#4a9fd8',
  '#8a6fd1',
  '#d8649e',
  '#3fb3a8',
  '#7d8a99',
];

/** Returns the colour in the form of an override tag, `&HBBGGRR&`. */
export const ass = (hex: string) => `&H${hex.slice(5, 7)}${hex.slice(3, 5)}${hex.slice(1, 3)}&`.toUpperCase();

/** Returns `a` at t = 0 and `b` at t = 1. */
export function mixColor(a: string, b: string, t: number): string {
  const channels = [1, 3, 5].map((at) => {
    const from = Number.parseInt(a.slice(at, at + 2), 16);
    const to = Number.parseInt(b.slice(at, at + 2), 16);
    return Math.round(from + (to - from) * t)
      .toString(16)
      .padStart(2, '0');
  });
  return `#${channels.join('')}`;
}

/** Uses the weights of Rec. 709. The toolkit's `isLight` uses others on purpose. */
export function isLightColor(hex: string): boolean {
  const [red, green, blue] = colorChannels(hex);
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue > 0.6;
}

/** Returns the same colour for the same name. */
export function avatarColor(name = ''): string {
  const sum = [...name].reduce((sum, character) => (sum * 31 + character.codePointAt(0)!) % 9973, 0);
  return AVATAR_COLORS[sum % AVATAR_COLORS.length]!;
}
