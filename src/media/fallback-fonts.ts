/** The built-in fonts that draw what a text's own font lacks. */

export interface FallbackFont {
  readonly family: string;
  readonly file: string;
}

/** Chinese characters and rarer signs. */
const HANJA_FONT: FallbackFont = { family: 'Noto Sans KR', file: 'NotoSansKR-Bold.ttf' };
/** In the text's colour: libass draws no coloured glyphs. */
export const EMOJI_FONT: FallbackFont = { family: 'Noto Emoji', file: 'NotoEmoji-Bold.ttf' };

/** The first one that has a letter draws it. */
export const FALLBACK_FONTS: readonly FallbackFont[] = [
  { family: 'Pretendard', file: 'Pretendard-Bold.otf' },
  HANJA_FONT,
  EMOJI_FONT,
];

/** The stage loads these only when a text needs them. */
export const ON_DEMAND_FONTS: readonly FallbackFont[] = [HANJA_FONT, EMOJI_FONT];
