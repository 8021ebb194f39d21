// Places the channel's name and logo as layers. They keep their corner whatever the frame's shape and the name's
// length.
import { estimateCharEm } from '../../char-width.ts';
import { roundTo } from '../../numbers.ts';
import { same } from '../checks/fields.ts';
import type { Aspect, BrandPlacement, Clip, Layer } from '../project-types.ts';

/** Sizes in pixels of the subtitle grid. They equal those of the brand row that the film draws from the design. */
export const BRAND_ROW = {
  /** Sizes on portrait frames, for 1080×1920. */
  high: { mark: 68, name: 44, smallMark: 56, smallName: 36 },
  /** Sizes on square and wide frames, for a height of 1080. */
  wide: { mark: 64, name: 36, smallMark: 53, smallName: 30 },
  edge: 40,
  wideEdgeShare: 0.05,
  gap: 12,
  /** A row that takes more than this share of the frame's width gets the small sizes. */
  longShare: 0.6,
} as const;

/** The distance from a text's top edge to its middle, as a share of the font size. */
const TEXT_MIDDLE = 0.6;

function brandRowGeometry(aspect: Aspect, spot: BrandPlacement, name: string, hasMark: boolean) {
  const [across, down] = aspect.split(':').map(Number) as [number, number];
  const isWide = across >= down;
  const [width, height] = isWide ? [(1080 * across) / down, 1080] : [1080, 1920];
  const edgeOf = (side: number) => (isWide ? BRAND_ROW.wideEdgeShare * side : BRAND_ROW.edge);
  const nameEm = [...name].reduce((sum, character) => sum + estimateCharEm(character), 0);
  const rowOf = (mark: number, size: number) => {
    const indent = hasMark ? mark + BRAND_ROW.gap : 0;
    return { mark, size, indent, length: indent + Math.round(nameEm * size) };
  };
  const sizes = isWide ? BRAND_ROW.wide : BRAND_ROW.high;
  const normal = rowOf(sizes.mark, sizes.name);
  const { mark, size, indent, length } =
    normal.length > BRAND_ROW.longShare * width ? rowOf(sizes.smallMark, sizes.smallName) : normal;

  const placement = spot === 'auto' && isWide ? 'top-right' : spot;
  const rowHeight = hasMark ? mark : size;
  const top = placement.startsWith('bottom-') ? height - edgeOf(height) - rowHeight : edgeOf(height);
  const inRow = placement.endsWith('-center') ? (width - length) / 2 : edgeOf(width);
  const left = placement === 'top-right' ? width - edgeOf(width) - length : inRow;
  const share = (pixels: number, side: number) => roundTo(Math.max(0, pixels / side), 4);
  return {
    name: {
      x: share(left + indent, width),
      y: share(top + rowHeight / 2 - TEXT_MIDDLE * size, height),
      size,
    },
    mark: { x: share(left, width), y: share(top, height), w: share(mark, width) },
  };
}

/** Moves the brand layers to their places after every edit of a clip. Layers already in place keep their records. */
export function layoutBrandRows(clip: Clip): Clip {
  const { layers = [], aspect = '9:16' } = clip.design;
  const name = layers.find(({ kind, brandRow }) => kind === 'text' && brandRow?.part === 'name');
  if (name?.kind !== 'text') return clip;
  const mark = layers.find(({ kind, brandRow }) => kind === 'image' && brandRow?.part === 'mark');
  const places = brandRowGeometry(aspect, name.brandRow!.spot, name.text.trim(), mark !== undefined);
  const placed = layers.map((layer): Layer => {
    if (layer !== name && layer !== mark) return layer;
    const moved = { ...layer, ...(layer === name ? places.name : places.mark) };
    return same(moved, layer) ? layer : moved;
  });
  return placed.every((layer, at) => layer === layers[at])
    ? clip
    : { ...clip, design: { ...clip.design, layers: placed } };
}
