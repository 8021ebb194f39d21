/** What the people in the sample videos look like. */
const SKIN = {
  light: '#f7c9a0',
  base: '#eeb488',
  dark: '#d8956b',
  line: '#c47d55',
  lips: '#b8424a',
  blush: 'rgba(226,110,92,0.24)',
};

/**
 * Only the lips differ; the other colours follow SKIN.
 */
const MAN_SKIN = { ...SKIN, lips: '#a9584e' };

/**
 * Shares the SKIN object itself with HOST, so changing it in place would alter both.
 */
export const REVIEWER = {
  skin: SKIN,
  hair: 'bob',
  hairLight: '#4a3436',
  hairDark: '#2b1d22',
  brow: '#3a262a',
  top: { kind: 'round', light: '#f3b65a', base: '#e79c3c', dark: '#c27a25' },
};

/**
 * The only look here with glasses, given as a colour; the others leave the key out.
 */
export const TEACHER = {
  skin: MAN_SKIN,
  hair: 'side',
  hairLight: '#3d2c33',
  hairDark: '#22181e',
  brow: '#2b1e23',
  glasses: '#2b2d35',
  top: { kind: 'collar', light: '#3a6f86', base: '#2b566c', dark: '#1b3b4d' },
};

export const HOST = {
  skin: SKIN,
  hair: 'bun',
  hairLight: '#7a4b35',
  hairDark: '#55301f',
  brow: '#5c3826',
  top: { kind: 'shirt', light: '#ff9a78', base: '#f57f5b', dark: '#cc5b3b' },
};

/**
 * The beard's colour is half transparent, so what is painted beneath shows through. The apron's
 * colour belongs to the top.
 */
export const BOOKSELLER = {
  skin: MAN_SKIN,
  hair: 'wavy',
  hairLight: '#4a3a33',
  hairDark: '#2b211d',
  brow: '#33261f',
  beard: 'rgba(60,42,34,0.5)',
  top: { kind: 'round', light: '#efe9dc', base: '#ddd5c4', dark: '#b8ae9a', apron: '#2f5d4e' },
};
