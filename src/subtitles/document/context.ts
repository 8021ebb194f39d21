/**
 * The facts that all parts of one subtitle document share. They are decided once, and then only read. `ass-document`
 * joins the parts, and no part imports it.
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
  /** The factor from the 1080×1920 grid, on which all lengths are defined, to the document's grid. */
  scale: number;
  /** Length of the body in seconds, before the clip's speed. */
  duration: number;
  /** The colour of a light canvas, as `#RRGGBB`. Texts are coloured for it, even where the video hides it. */
  lightCanvas: string | null;
  /** The column beside a square video that contains title and brand name. */
  column: TextColumn | null;
  /** How many pixels a video card removes from each side of the video. */
  cardInset: number;
  services: DocumentServices;
}

/** What the document builder gets from other concerns. */
export interface DocumentServices {
  fonts: MeasuredFonts;
  /** The font families in the renderer's font folder. */
  fontFamilies: () => readonly string[];
  brandRow: BrandRow;
}

/** Measures the width of a text in pixels of the document's grid. */
export type TextWidth = (text: string, fontSize: number) => number;

// ---- Brand row --------------------------------------------------------------------------------------------

export interface BrandRowLayout extends BrandRowPlace {
  placement: string;
  text: (Point & { an: number }) | null;
  cta: (Point & { an: number; fontSize: number }) | null;
}

/** The channel's logo and name, and the room that the title leaves for them. */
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
  /** The lower edge of a brand row at the top of the frame; 0 when there is none. */
  brandTopReserve(
    layout: string,
    overlay: BrandOverlay | null,
    playRes: PlayRes,
    column: TextColumn | null,
    measureText: TextWidth | null,
  ): number;
  /** The x position at which text below the name is aligned with it. Null when the text keeps its own. */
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
  /** Measures the name in its own font. Null when that font can't be measured. */
  brandNameMeasurer(overlay: BrandOverlay | null, captionFamily: string): TextWidth | null;
}
