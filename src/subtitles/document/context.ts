/**
 * What the parts of one subtitle document share, settled once per document and then only read. `ass-document` puts
 * the parts together; none of them imports it.
 */

import type { MeasuredFonts } from '#ass/word-advance.ts';
import type { TextColumn } from '#geometry/backgrounds.ts';
import type { CaptionRenderOptions, PlayRes, Point } from '#shared/render/caption-types.ts';
import type { BrandOverlay } from '#shared/render/render-types.ts';
import type { BrandRowPlace } from '../style/text-over-video.ts';

export interface DocumentContext {
  options: CaptionRenderOptions;
  layout: string;
  playRes: PlayRes;
  /** From the 1080×1920 grid, on which every length is set, to the document's. */
  scale: number;
  /** Length of the body in seconds, before the clip's speed. */
  duration: number;
  /** `#RRGGBB` of a light canvas that shows around the video; null when it is dark or hidden. */
  lightCanvas: string | null;
  /** The square room's column, in which title and brand name stand. */
  column: TextColumn | null;
  /** What a video card takes off the video on every side. */
  cardInset: number;
  services: DocumentServices;
}

/** What a document needs of others. */
export interface DocumentServices {
  fonts: MeasuredFonts;
  /** The families in the folder that the renderer takes its fonts from. */
  fontFamilies: () => readonly string[];
  brandRow: BrandRow;
}

/** Width of a text in grid pixels. */
export type TextWidth = (text: string, fontSize: number) => number;

// ---- Brand row --------------------------------------------------------------------------------------------

export interface BrandRowLayout extends BrandRowPlace {
  placement: string;
  text: (Point & { an: number }) | null;
  cta: (Point & { an: number; fontSize: number }) | null;
}

/** The channel's mark and name, and how the title makes room for them. */
export interface BrandRow {
  getBrandOverlayLayout(options: {
    layout: string;
    placement: BrandOverlay['placement'];
    template: string | null;
    size: BrandOverlay['size'];
    hasMark: boolean;
    hasName: boolean;
    brandName: string;
    playRes: PlayRes;
    column?: TextColumn | null;
    markPx?: number;
    namePx?: number;
    measureText: TextWidth | null;
  }): BrandRowLayout;
  brandTextWidth(text: string, fontSize: number, measureText: TextWidth | null): number;
  /** How far down the row reaches at the top of the frame; 0 when it isn't there. */
  brandTopReserve(
    layout: string,
    overlay: BrandOverlay | null,
    playRes: PlayRes,
    column: TextColumn | null,
    measureText: TextWidth | null,
  ): number;
  /** Where a text under the name lines up with it; null to leave it alone. */
  brandBodyX(options: {
    layout: string;
    overlay: BrandOverlay | null;
    anchorX: number;
    playRes: PlayRes;
    column: TextColumn | null;
    measureText: TextWidth | null;
  }): number | null;
  buildBrandOverlayAss(options: {
    overlayLayout: BrandRowLayout;
    brandName: string;
    cta?: string;
    fontFamily: string;
    bold?: number;
    primaryColor?: string;
    durationSeconds: number;
    isStill?: boolean;
    formatAssTime: (seconds: number) => string;
    escapeAssText: (text: unknown) => string;
    onLight: boolean;
  }): { style: string; event: string; ctaEvent: string | null } | null;
  /** Measures the name in the font it is drawn with; null when that font can't be measured. */
  brandNameMeasurer(overlay: BrandOverlay | null, captionFamily: string): TextWidth | null;
}
