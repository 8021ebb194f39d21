/**
 * Lists the available emoji and where their pictures come from. `scripts/stickers/make-emoji-table.mjs` makes the
 * table.
 */
import { PACKAGE_SOURCES } from '../fetch-asset.ts';
import generated from './emoji-table.json' with { type: 'json' };
import { stickerIdOf } from './own-stickers.ts';
import type { EmojiCatalog, EmojiRow, StillStyle } from './requests.ts';
import { STYLE_BITS } from './style-bits.ts';

const table = generated as unknown as {
  emoji: readonly EmojiRow[];
  groups: EmojiCatalog['groups'];
  tones: EmojiCatalog['animated']['tones'];
  extra: readonly (readonly [code: string, name: string, words: string, base: string])[];
  /** Package names with versions. */
  packages: readonly string[];
  animated: Record<string, readonly [packageIndex: number, file: string, sha256: string]>;
};

export const { emoji: EMOJI, groups: EMOJI_GROUPS, tones: SKIN_TONES, extra: ANIMATED_EXTRA } = table;
export const ANIMATED_SHA256: ReadonlyMap<string, string> = new Map(
  Object.entries(table.animated).map(([code, [, , sha256]]) => [code, sha256]),
);
const KINDS = new Map(EMOJI.map(([code, , , kinds]) => [code, kinds]));

/** Still pictures come from this fixed commit, so a downloaded picture never becomes outdated. */
const NOTO_COMMIT = 'e20cbc2bbec1926686be9f9bee7d1d2cfa1fea0e';
/** The sources serve identical files and are tried in this order. */
const SOURCES = [
  `https://cdn.jsdelivr.net/gh/googlefonts/noto-emoji@${NOTO_COMMIT}`,
  `https://raw.githubusercontent.com/googlefonts/noto-emoji/${NOTO_COMMIT}`,
];

/** Returns 0 for a code that isn't in the catalogue. */
export const emojiKinds = (code: string): number => KINDS.get(code) ?? 0;

/** Returns the wanted style if the emoji has it, else its other style. */
export function emojiStyleFor(code: string, wanted: unknown): StillStyle | null {
  const styles: StillStyle[] = wanted === '3d' ? ['3d', '2d'] : ['2d', '3d'];
  return styles.find((style) => emojiKinds(code) & STYLE_BITS[style]) ?? null;
}

/** Returns the code of the moving picture for a skin tone from 1 to 5. Any other tone returns the plain one. */
export function animatedCodeFor(code: string, tone = 0): string | null {
  if (stickerIdOf(code)) return code;
  return ANIMATED_SHA256.has(code) ? (SKIN_TONES[code]?.[tone - 1] ?? code) : null;
}

export const emojiUrls = (code: string, style: StillStyle, size: number): string[] =>
  SOURCES.map((base) => `${base}/${style.toUpperCase()}/png/${size}/emoji_u${code}.png`);

export function animatedUrls(code: string): string[] {
  const [packageIndex, file] = table.animated[code]!;
  return PACKAGE_SOURCES.map((base) => `${base}/${table.packages[packageIndex]}/assets/${file}`);
}
