/**
 * The channel's logo and name on the frame, in pixels of the subtitle grid. Export, stage and titles share these places
 * and text widths.
 */

import type { TextColumn } from '#geometry/render-geometry.ts';
import { estimateCharEm } from '#shared/char-width.ts';
import { BRAND_ROW } from '#shared/project/looks/brand-rows.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { BrandOverlay } from '#shared/render/render-types.ts';
import type { BrandRow, BrandRowLayout, TextWidth } from '#subtitles/document/context.ts';

export const MARK_OPACITY = 0.85;

export const BRAND_ROW_PX = BRAND_ROW.high;
const { wide: WIDE, edge: EDGE, wideEdgeShare: WIDE_EDGE_SHARE, gap: GAP } = BRAND_ROW;
const CTA_GAP = 8;
const CTA_SHARE = 0.8;
/** Distance between the row and a title below it. */
const TITLE_GAP = 8;
/** A text this close to the name's position counts as aligned with it. */
const SNAP = 2;

/** Returns null when there is nothing to draw. The plan file stores the keys in this order. */
export function drawnBrand(
  brand: RenderPayload['brandOverlay'],
  isMarkPathAllowed: (path: string) => boolean,
): BrandOverlay | null {
  const {
    brandName = '',
    markPath: path,
    placement = 'auto',
    size = 'normal',
    template = null,
  } = brand ?? {};
  const markPath = path && isMarkPathAllowed(path) ? path : null;
  if (!brand || placement === 'off' || (!brandName && !markPath)) return null;
  const { cta, markPx, namePx, nameFont, nameColor } = brand;
  return {
    brandName,
    markPath,
    placement,
    size,
    template,
    ...(cta && { cta }),
    ...(markPx && { markPx }),
    ...(namePx && { namePx }),
    ...(nameFont && { nameFont }),
    ...(nameColor && { nameColor }),
  };
}

const isWide = ({ x, y }: PlayRes) => x >= y;

const BY_TEMPLATE: Readonly<Record<string, string>> = {
  'square-title': 'top-center',
  'square-black': 'top-center',
  'large-captions': 'bottom-center',
};
const BY_LAYOUT: Readonly<Record<string, string>> = {
  'square-title': 'top-center',
  'bottom-info': 'top-right',
  // This layout has a large title at the top.
  'top-gradient': 'bottom-center',
};

function resolvePlacement(options: RowOptions, wide: boolean): string {
  const { layout, placement: wanted, template, playRes } = options;
  let placement: string = wanted;
  if (wanted === 'auto') {
    placement = BY_TEMPLATE[template ?? ''] ?? BY_LAYOUT[layout] ?? 'top-left';
    // On wide frames the title is at the top, too, so the row moves to the right. Square ones have no room beside it.
    if (wide && placement.startsWith('top-')) placement = playRes.x > playRes.y ? 'top-right' : 'bottom-left';
  }
  // The lower band of this layout contains captions and title.
  return layout === 'bottom-info' && placement.startsWith('bottom-') ? 'top-right' : placement;
}

/** Returns whole pixels. If the text can't be measured, its width is estimated. */
function brandTextWidth(text: string, fontSize: number, measureText: TextWidth | null): number {
  const measured = measureText?.(text, fontSize) ?? 0;
  if (measured > 0 && Number.isFinite(measured)) return Math.round(measured);
  return Math.round(
    Array.from(text).reduce((sum, character) => sum + estimateCharEm(character), 0) * fontSize,
  );
}

type RowOptions = Parameters<BrandRow['getBrandOverlayLayout']>[0];

function getBrandOverlayLayout(options: RowOptions): BrandRowLayout {
  const { hasMark, hasName, brandName, playRes, markPx, namePx, measureText } = options;
  const column = options.column ?? null;
  const wide = !column && isWide(playRes);
  const placement = resolvePlacement(options, wide);
  const [width, height] = [column?.width ?? playRes.x, playRes.y];
  const px = (value: number) => Math.round((value * height) / 1920);
  const own = (value: number) => (wide ? Math.round((value * height) / 1080) : px(value));
  const edge = edgesOf(width, height);
  const gap = own(GAP);

  const sizes = wide ? WIDE : BRAND_ROW_PX;
  const measure = (small: boolean) => {
    const markSize = markPx ? px(markPx) : own(small ? sizes.smallMark : sizes.mark);
    const nameSize = namePx ? px(namePx) : own(small ? sizes.smallName : sizes.name);
    const nameWidth = (size: number) => (hasName ? brandTextWidth(brandName, size, measureText) : 0);
    const beside = (hasMark ? markSize : 0) + (hasMark && hasName ? gap : 0);
    // A long name gets smaller instead of leaving the frame.
    const room = width - 2 * edge.x - beside;
    const fontSize = Math.floor(nameSize * Math.min(1, room / nameWidth(nameSize)));
    return { markSize, fontSize, rowWidth: beside + nameWidth(fontSize) };
  };
  const wanted = measure(options.size === 'small');
  const isLong = !markPx && !namePx && wanted.rowWidth > BRAND_ROW.longShare * width;
  const { markSize, fontSize, rowWidth } = isLong ? measure(true) : wanted;

  const rowHeight = hasMark ? markSize : fontSize;
  const atBottom = placement.startsWith('bottom-');
  const top = atBottom ? height - edge.y - rowHeight : edge.y;
  const middle = top + rowHeight / 2;
  const atRight = placement === 'top-right';
  const inRow = placement.endsWith('-center') ? Math.round(width / 2 - rowWidth / 2) : edge.x;
  const left = (column?.x ?? 0) + (atRight ? width - edge.x - rowWidth : inRow);

  const ctaSize = Math.round(fontSize * CTA_SHARE);
  const away = px(CTA_GAP) + Math.round(ctaSize / 2);
  // Captions may be close above this row, so the call to action is at the other end of its line.
  const isInLine = wide && placement === 'bottom-left';
  const ctaY = isInLine ? middle : atBottom ? top - away : top + rowHeight + away;
  // The call to action may be longer than the name, so it is aligned to stay inside the frame.
  const ctaEdge = isInLine || (wide && atRight) ? { an: 6, x: width - edge.x } : { an: 4, x: left };
  return {
    placement,
    markSize,
    fontSize,
    mark: hasMark ? { x: left, y: top } : null,
    text: hasName ? { an: 4, x: left + (hasMark ? markSize + gap : 0), y: middle } : null,
    cta: { ...ctaEdge, y: ctaY, fontSize: ctaSize },
  };
}

/** Square frames have the edges of upright ones, so that a row at the bottom is below the captions. */
function edgesOf(width: number, height: number) {
  const high = Math.round((EDGE * height) / 1920);
  return width > height
    ? { x: Math.round(WIDE_EDGE_SHARE * width), y: Math.round(WIDE_EDGE_SHARE * height) }
    : { x: high, y: high };
}

const rowOptionsOf = ({ brandName, placement, template, size, markPx, namePx }: BrandOverlay) => ({
  brandName,
  placement,
  template,
  size,
  markPx,
  namePx,
});

/** Returns how far down a title must be to avoid the row. */
const brandTopReserve: BrandRow['brandTopReserve'] = (layout, overlay, playRes, column, measureText) => {
  if (!overlay) return 0;
  const [hasMark, hasName] = [overlay.markPath !== null, overlay.brandName !== ''];
  const row = getBrandOverlayLayout({
    ...rowOptionsOf(overlay),
    layout,
    hasMark,
    hasName,
    playRes,
    column,
    measureText,
  });
  if (!row.placement.startsWith('top-')) return 0;
  const { y } = edgesOf(column?.width ?? playRes.x, playRes.y);
  const { cta } = row;
  const bottom = y + (hasMark ? row.markSize : row.fontSize);
  const ctaBottom = hasName && overlay.cta && cta ? cta.y + Math.ceil(cta.fontSize / 2) : 0;
  return Math.max(bottom, ctaBottom) + Math.round((TITLE_GAP * playRes.y) / 1920);
};

/** Without a logo, the name is at the frame's edge, and a text aligned with the name moves there, too. */
const brandBodyX: BrandRow['brandBodyX'] = ({ layout, overlay, anchorX, playRes, column, measureText }) => {
  if (!Number.isFinite(anchorX)) return null;
  const room: TextColumn | null = column && { x: 0, width: column.width };
  const row = overlay
    ? rowOptionsOf(overlay)
    : ({ brandName: '', placement: 'top-left', template: null, size: 'normal' } as const);
  const withMark = (hasMark: boolean) =>
    getBrandOverlayLayout({
      ...row,
      layout,
      hasMark,
      hasName: true,
      playRes,
      column: room,
      measureText,
    });
  const bare = withMark(false);
  if (bare.placement !== 'top-left') return null;
  const beyond = anchorX - withMark(true).text!.x;
  if (beyond < -SNAP) return null;
  const x = overlay?.markPath ? anchorX : bare.text!.x + (beyond <= SNAP ? 0 : beyond);
  return Math.round(x) + (column?.x ?? 0);
};

export const brandRowPlaces = { getBrandOverlayLayout, brandTextWidth, brandTopReserve, brandBodyX };
