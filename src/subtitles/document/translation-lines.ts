/** Writes the translation above or below each caption, in its own style. */

import { styleLine } from '#ass/ass-lines.ts';
import { dialogueLine, escapeAssText, scalePlayResPx } from '#ass/ass-text.ts';
import { alignmentCell } from '#ass/caption-decoration.ts';
import { assEncodingFor, isRtlLanguage } from '#ass/rtl-text.ts';
import { emsMeasurer } from '#ass/word-advance.ts';
import { positionTag } from '#captions/caption-line-split.ts';
import { presentFamily } from '#media/font-coverage.ts';
import { getTranslationFontFamily } from '#media/shorts-font-presets.ts';
import { estimateCharEm } from '#shared/char-width.ts';
import type { CaptionEvent, CaptionStyleOptions, TitleLineMeasure } from '#shared/render/caption-types.ts';
import { sizeBoostOf } from '#shared/translation.ts';
import { brandRowBox } from '../style/text-over-video.ts';
import { getCaptionAnchor } from '../style/text-style.ts';
import { sizeForWidth } from '../titles/title-fit.ts';
import { wrapTitleRows } from '../titles/title-rows.ts';
import { brandRowOf, layOutBrandRow } from './brand-row.ts';
import { captionBoxTexts, WITHOUT_BOX } from './caption-boxes.ts';
import type { DrawnCaption } from './caption-lines.ts';
import type { DocumentContext } from './context.ts';

export const TRANSLATION_STYLE = 'Translation';
/** The least margin below translations, on the 1080×1920 grid. */
const SAFE_BOTTOM = 78;

interface Translation {
  style: string;
  rightToLeft: boolean;
  /** The events of a caption's translation. Empty for a caption without one. */
  eventsFor: (event: CaptionEvent, caption: DrawnCaption) => string[];
}

type Side = 'above' | 'below';

/** The style of the translations and the place of their first row. */
function translationStyle(
  side: Side,
  events: readonly CaptionEvent[],
  caption: CaptionStyleOptions,
  { options, services }: DocumentContext,
) {
  const language = events.find((event) => event.translationLanguage)?.translationLanguage ?? 'en';
  const family = getTranslationFontFamily(
    language,
    presentFamily(options.translationFontFamily),
    services.fontFamilies(),
  );
  const fontSize = Math.max(12, Math.round(caption.fontSize * 0.78));
  const marginV =
    side === 'above'
      ? caption.marginV + Math.round(caption.fontSize * 1.25)
      : Math.max(0, caption.marginV - Math.round(fontSize * 1.25));
  return { language, family, style: { ...caption, fontSize, marginV } };
}

/** The height that the channel's logo and name take at the bottom of the frame. */
function brandHeight(document: DocumentContext): number {
  const brand = brandRowOf(document);
  const row = brand.overlay && layOutBrandRow(brand, brand.overlay, document, document.column);
  return row?.placement.startsWith('bottom-') ? document.playRes.y - brandRowBox(row, '', () => 0).top : 0;
}

/**
 * How much captions at the bottom are raised, so that the longest translation ends clear of the frame's edge and of the
 * channel's name.
 */
export function translationLift(
  events: readonly CaptionEvent[],
  caption: CaptionStyleOptions,
  document: DocumentContext,
): number {
  if (document.options.captionBilingual !== 'below' || alignmentCell(caption.alignment).row !== 'bottom')
    return 0;
  const { family, style } = translationStyle('below', events, caption, document);
  const lowest = Math.max(scalePlayResPx(SAFE_BOTTOM, document.scale), brandHeight(document));
  const lifts = events.map(({ translationText }) => {
    const text = escapeAssText(translationText);
    if (!text) return 0;
    const { rows, size } = foldTranslation(text, style, family, document);
    return lowest - (caption.marginV - Math.round(style.fontSize * 1.25) - (rows.length - 1) * size);
  });
  return Math.max(0, ...lifts);
}

/** Null unless captions are shown in two languages. */
export function settleTranslation(
  events: readonly CaptionEvent[],
  caption: CaptionStyleOptions,
  document: DocumentContext,
): Translation | null {
  const side = document.options.captionBilingual;
  if (side !== 'above' && side !== 'below') return null;
  const { language, family, style } = translationStyle(side, events, caption, document);
  const { fontSize, marginV } = style;
  const rightToLeft = isRtlLanguage(language);
  const atBottom = alignmentCell(caption.alignment).row === 'bottom';

  return {
    rightToLeft,
    style: styleLine({
      name: TRANSLATION_STYLE,
      font: family,
      size: fontSize,
      primary: style.primaryColor,
      outlineColour: style.outlineColor,
      backColour: style.backColor,
      borderStyle: style.borderStyle,
      outline: style.outline,
      shadow: style.shadow,
      alignment: style.alignment,
      marginL: style.marginL,
      marginR: style.marginR,
      marginV,
      encoding: assEncodingFor(rightToLeft),
    }),
    eventsFor: ({ start, end, translationText }, drawn) => {
      const text = escapeAssText(translationText);
      if (!text) return [];
      const { rows, size: fitted } = foldTranslation(text, style, family, document);
      // Boxes were measured for the fitted size, so text with a box isn't enlarged.
      const size = style.borderStyle === 3 ? fitted : Math.round(fitted * sizeBoostOf(family));
      // The translation's upper edge stays in place. If it reached into the caption, the renderer would move it above
      // the caption.
      const below = Math.max(0, marginV - (rows.length - 1) * size - (size - fitted));
      const above = Math.round(drawn.marginV + drawn.height + caption.fontSize * 0.2);
      const place = atBottom ? (side === 'above' ? above : below) : marginV;
      const sizeTag = size === fontSize ? '' : `{\\fs${size}}`;
      const write = (line: string) =>
        dialogueLine({ layer: 2, start, end, style: TRANSLATION_STYLE, marginV: place, text: line });
      const line = sizeTag + rows.join('\\N');
      const anchor = getCaptionAnchor(style, place, document.playRes);
      const pin = positionTag(anchor);
      // When the outlines of caption and translation may touch, a position tag keeps the renderer from moving the
      // translation above the caption.
      const gap = drawn.marginV - place - rows.length * size;
      const isClose = atBottom && side === 'below' && gap < caption.fontSize / 2;
      if (rows.length === 1 || style.borderStyle !== 3) return [write((isClose ? pin : '') + line)];

      const boxes = captionBoxTexts({
        lines: rows,
        tops: null,
        y: anchor.y,
        style: { ...style, fontSize: size },
        playRes: document.playRes,
        lead: '',
      });
      return [...boxes.map((box) => write(pin + sizeTag + box)), write(`${pin}{${WITHOUT_BOX}}${line}`)];
    },
  };
}

/**
 * Wraps a translation into two rows, and makes its letters smaller when even that isn't enough. Sentences are often
 * longer in another language.
 */
function foldTranslation(
  text: string,
  { fontSize, marginL, marginR }: CaptionStyleOptions,
  family: string,
  { playRes, services: { fonts } }: DocumentContext,
): { rows: string[]; size: number } {
  const estimate = (part: string) =>
    Array.from(part).reduce((sum, letter) => sum + estimateCharEm(letter), 0);
  const measured: TitleLineMeasure = {
    text,
    measure: emsMeasurer(fonts, family) ?? estimate,
    upem: 1,
    emPx: 103,
  };
  const available = playRes.x - marginL - marginR;
  const rows = text.includes('\\N') ? text.split('\\N') : wrapTitleRows(measured, fontSize, available, 2);
  const sizes = rows.map((row) => Math.floor(sizeForWidth({ ...measured, text: row }, available, 0)));
  return { rows, size: Math.min(fontSize, ...sizes) };
}
