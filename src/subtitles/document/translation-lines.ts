/** The translation that stands above or below each caption, in a style of its own. */
import { alignmentCell } from '../../captions/caption-decoration.ts';
import type { CaptionEvent, CaptionStyleOptions } from '../../captions/types.ts';
import { getTranslationFontFamily, sanitizeFontFamily } from '../../media/shorts-font-presets.ts';
import { styleLine } from '../ass-lines.ts';
import { dialogueLine, escapeAssText } from '../ass-text.ts';
import { assEncodingFor, isRtlLanguage } from '../rtl-text.ts';
import type { DrawnCaption } from './caption-lines.ts';
import type { DocumentContext } from './context.ts';

export const TRANSLATION_STYLE = 'Translation';

export interface Translation {
  style: string;
  rightToLeft: boolean;
  /** A caption's translation line; null for a caption without one. */
  lineFor: (event: CaptionEvent, caption: DrawnCaption) => string | null;
}

/** Null unless captions are shown in two languages. */
export function settleTranslation(
  events: readonly CaptionEvent[],
  caption: CaptionStyleOptions,
  { options, services }: DocumentContext,
): Translation | null {
  const side = options.captionBilingual;
  if (side !== 'above' && side !== 'below') return null;
  const language = events.find((event) => event.translationLanguage)?.translationLanguage ?? 'en';
  const family = getTranslationFontFamily(
    language,
    sanitizeFontFamily(options.translationFontFamily),
    services.fontFamilies?.(),
  );
  const size = Math.max(12, Math.round(caption.fontSize * 0.78));
  const marginV =
    side === 'above'
      ? caption.marginV + Math.round(caption.fontSize * 1.25)
      : Math.max(0, caption.marginV - Math.round(size * 1.25));
  const rightToLeft = isRtlLanguage(language);
  const { primaryColor, outlineColor, backColor, borderStyle, outline, shadow } = caption;
  const { alignment, marginL, marginR } = caption;
  return {
    rightToLeft,
    style: styleLine({
      name: TRANSLATION_STYLE,
      font: sanitizeFontFamily(family) ?? 'Pretendard',
      size,
      primary: primaryColor,
      outlineColour: outlineColor,
      backColour: backColor,
      borderStyle,
      outline,
      shadow,
      alignment,
      marginL,
      marginR,
      marginV,
      encoding: assEncodingFor(rightToLeft),
    }),
    lineFor: ({ start, end, translationText }, drawn) => {
      if (!translationText) return null;
      const onTop = side === 'above' && alignmentCell(alignment).row === 'bottom';
      return dialogueLine({
        layer: 2,
        start,
        end,
        style: TRANSLATION_STYLE,
        marginV: onTop ? Math.round(drawn.marginV + drawn.height + caption.fontSize * 0.2) : marginV,
        text: escapeAssText(translationText),
      });
    },
  };
}
