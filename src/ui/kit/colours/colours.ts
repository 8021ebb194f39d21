import { clamp } from '#shared/numbers.ts';

/** `#rrggbb` in lower case from `#rgb`, `#rrggbb` or `rgb(r, g, b)`; null for anything else. */
export function normalHex(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const text = value.trim().toLowerCase();
  if (/^#[0-9a-f]{6}$/.test(text)) return text;
  if (/^#[0-9a-f]{3}$/.test(text)) return `#${[...text.slice(1)].map((digit) => digit + digit).join('')}`;
  const parts = /^rgba?\((\d+),\s*(\d+),\s*(\d+)/.exec(text)?.slice(1).map(Number);
  return parts?.every((part) => part <= 255) ? hexOf(parts) : null;
}

const hexOf = (parts: number[]) =>
  `#${parts.map((part) => Math.round(part).toString(16).padStart(2, '0')).join('')}`;

/** Hue in degrees, saturation and value from 0 to 1. */
interface Hsv {
  h: number;
  s: number;
  v: number;
}

export function hsvFromHex(hex: string): Hsv {
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255);
  const max = Math.max(r, g, b);
  const span = max - Math.min(r, g, b);
  if (span === 0) return { h: 0, s: 0, v: max };
  const sixth = max === r ? (g - b) / span : max === g ? (b - r) / span + 2 : (r - g) / span + 4;
  return { h: (sixth * 60 + 360) % 360, s: span / max, v: max };
}

export function hexFromHsv({ h, s, v }: Hsv): string {
  const channel = (offset: number) => {
    const k = (offset + h / 60) % 6;
    return 255 * v * (1 - s * clamp(Math.min(k, 4 - k), 0, 1));
  };
  return hexOf([channel(5), channel(3), channel(1)]);
}
