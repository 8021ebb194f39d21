/** The channel's mark and name as they stand on the frame. Title and name row ask the same questions here. */
import type { TextColumn } from '../../render/geometry/backgrounds.ts';
import type { BrandOverlay } from '../../render/types.ts';
import { resolveCaptionFontConfig } from '../ass/ass-text.ts';
import type { BrandRow, BrandRowLayout, DocumentContext, TextWidth } from './context.ts';

export interface PlacedBrandRow {
  row: BrandRow;
  overlay: BrandOverlay | null;
  captionFamily: string;
  /** Null when the name's font can't be measured. */
  measureText: TextWidth | null;
}

/** Null while nothing draws brand rows. */
export function brandRowOf({ options, services }: DocumentContext): PlacedBrandRow | null {
  const row = services.brandRow;
  if (!row) return null;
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
