/** Lists the built-in fonts that draw characters missing from a text's own font. */

export interface FallbackFont {
  readonly family: string;
  readonly file: string;
}

/** For Chinese characters and rare symbols. */
const HANJA_FONT: FallbackFont = { family: 'Noto Sans KR', file: 'NotoSansKR-Bold.ttf' };
/** Draws emoji in the text's colour, because libass draws no coloured glyphs. */
export const EMOJI_FONT: FallbackFont = { family: 'Noto Emoji', file: 'NotoEmoji-Bold.ttf' };

/** The first font in this list that has a character draws it. */
export const FALLBACK_FONTS: readonly FallbackFont[] = [
  { family: 'Pretendard', file: 'Pretendard-Bold.otf' },
  HANJA_FONT,
  EMOJI_FONT,
];

/** The stage loads these fonts only when a text needs them. */
export const ON_DEMAND_FONTS: readonly FallbackFont[] = [HANJA_FONT, EMOJI_FONT];
