/** The channel's mark and name as they stand on the frame. Title and name row ask the same questions here. */

import { getAssColor } from '#ass/ass-colour.ts';
import { resolveCaptionFontConfig } from '#ass/ass-text.ts';
import type { TextColumn } from '#geometry/backgrounds.ts';
import {
  type AssBold,
  FONT_PRESET_ORDER,
  getShortsFontConfig,
  sanitizeFontFamily,
} from '#media/shorts-font-presets.ts';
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
  /** Only with a font of its own. */
  bold?: AssBold;
  /** Style colour, only with a colour of its own. */
  primaryColor?: string;
}

/** How the brand name is written. The mark's place is measured with the same font. */
export function brandNameFontArgs(
  { nameFont, nameColor }: Pick<BrandOverlay, 'nameFont' | 'nameColor'>,
  captionFamily: string,
): BrandNameFont {
  const chosen = sanitizeFontFamily(nameFont);
  const builtIn = FONT_PRESET_ORDER.map(getShortsFontConfig).find(({ family }) => family === chosen);
  return {
    fontFamily: chosen ?? captionFamily,
    // A font of the user's has one weight, which would only be smeared.
    ...(chosen && { bold: builtIn?.captionBold ?? 0 }),
    ...(nameColor && { primaryColor: getAssColor(nameColor) }),
  };
}
