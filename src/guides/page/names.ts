// Names a chapter in the reader and in print, and computes colours from a book's accent.

/** Can be used in an id, a link and the name of a printed page. */
export const chapterSlug = (id: string) => id.toLowerCase().replace(/[^a-z0-9]+/g, '-');

/** Also used for the steps of a figure. */
export const chapterNoText = (no: number) => String(no).padStart(2, '0');

function mix(colour: string, other: string, share: number): string {
  const level = (hex: string, at: number) => Number.parseInt(hex.slice(at, at + 2), 16);
  const levels = [1, 3, 5].map((at) =>
    Math.round(level(colour, at) * share + level(other, at) * (1 - share)),
  );
  return `#${levels.map((each) => each.toString(16).padStart(2, '0')).join('')}`;
}

export interface Shades {
  /** Dark enough for white text on it. */
  ink: string;
  tint: string;
}

export const accentShades = (accent: string): Shades => ({
  ink: mix(accent, '#0b1020', 0.55),
  tint: mix(accent, '#ffffff', 0.15),
});

export function ebookAccentVars(accent: string): Record<string, string> {
  const { ink, tint } = accentShades(accent);
  return { '--eb-accent': accent, '--eb-accent-ink': ink, '--eb-accent-tint': tint };
}
