/** The place of the channel's logo and name on the frame. Title and name row both use it. */

import { getAssColor } from '#ass/ass-colour.ts';
import { resolveCaptionFontConfig } from '#ass/ass-text.ts';
import type { TextColumn } from '#geometry/backgrounds.ts';
import { presentFamily } from '#media/font-coverage.ts';
import { type AssBold, FONT_PRESET_ORDER, getShortsFontConfig } from '#media/shorts-font-presets.ts';
import type { BrandOverlay } from '#shared/render/render-types.ts';
import type { BrandRow, BrandRowLayout, DocumentContext, TextWidth } from './context.ts';

export interface PlacedBrandRow {
  row: BrandRow;
  overlay: BrandOverlay | null;
  captionFamily: string;
  /** Null when the name's font can't be measured. */
  measureText: TextWidth | null;
}

export function brandRowOf({ options, services }: DocumentContext): PlacedBrandRow {
  const row = services.brandRow;
  const overlay = options.brandOverlay ?? null;
  const captionFamily = resolveCaptionFontConfig(options).family;
  return { row, overlay, captionFamily, measureText: row.brandNameMeasurer(overlay, captionFamily) };
}

export function layOutBrandRow(
  { row, measureText }: PlacedBrandRow,
  { markPath, brandName, placement, template, size, markPx, namePx }: BrandOverlay,
  { layout, playRes }: Pick<DocumentContext, 'layout' | 'playRes'>,
  column: TextColumn | null,
): BrandRowLayout {
  return row.getBrandOverlayLayout({
    layout,
    placement,
    template,
    size,
    hasMark: markPath !== null,
    hasName: brandName !== '',
    brandName,
    playRes,
    column,
    markPx,
    namePx,
    measureText,
  });
}

interface BrandNameFont {
  fontFamily: string;
  /** Set only when the name has its own font. */
  bold?: AssBold;
  /** An ASS style colour. Set only when the name has its own colour. */
  primaryColor?: string;
}

/** The font and colour of the brand's name. The place of the logo is measured with the same font. */
export function brandNameFontArgs(
  { nameFont: chosen, nameColor }: Pick<BrandOverlay, 'nameFont' | 'nameColor'>,
  captionFamily: string,
): BrandNameFont {
  const nameFont = presentFamily(chosen);
  const builtIn = FONT_PRESET_ORDER.map(getShortsFontConfig).find(({ family }) => family === nameFont);
  return {
    fontFamily: nameFont ?? captionFamily,
    // A font that the user installed has a single weight, and artificial bold would only blur it.
    ...(nameFont && { bold: builtIn?.captionBold ?? 0 }),
    ...(nameColor && { primaryColor: getAssColor(nameColor) }),
  };
}
