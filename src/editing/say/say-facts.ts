// Collects what typed requests need to know about the open clip.
import { clamp, roundTo } from '#shared/numbers.ts';
import { playedLength } from '#shared/project/cuts/cut-times.ts';
import { shownTitle } from '#shared/project/looks/shown-title.ts';
import {
  type BrandPlacement,
  type Clip,
  type Color,
  clipSpeed,
  type Layout,
  type ProjectSource,
  TITLE_LINES,
  TITLE_SIZE_PERCENT,
  TITLE_SIZES,
  type TitleBlock,
  type TitleSize,
} from '#shared/project/project-types.ts';
import type { SaySizeChange } from '#shared/say-types.ts';
import { getBaseCaptionStyleOptions } from '#subtitles/style/caption-style.ts';

export interface SayFacts {
  titleLines: string[];
  hasBgm: boolean;
  speed: number;
  captionShown: boolean;
  /** Null when the title is off. */
  titleLook: { size: TitleSize; scale: number | null; fit: boolean } | null;
  captionScale: number;
  /** Percent of the frame's height, from the top. */
  captionY: number;
  /** A colour of null is chosen automatically. */
  titleColor: Color | null;
  captionColor: Color | null;
  brandMark: boolean;
  brandLayout: Layout | undefined;
  brandPlacement: BrandPlacement | undefined;
  brandWide: boolean;
  /** `x` and `y` are the middle of the layer, in shares of the frame. */
  layers: { id: string; kind: string; selected: boolean; x: number; y: number }[];
  sfxCount: number;
  outputSeconds: number;
}

type SourceSize = Pick<ProjectSource, 'width' | 'height'> | undefined;
const GRID_HEIGHT = 1920;

/** Returns the height at which the film draws a clip's captions, in percent from the top. */
export function captionHeightOf(clip: Pick<Clip, 'design' | 'autoTitle'>, source: SourceSize): number {
  const { design } = clip;
  const { alignment, marginV, fontSize } = getBaseCaptionStyleOptions(design.layout, {
    captionStyle: design.captionStyle,
    captionOffsetY: design.captionOffsetY,
    textPositionPreset: shownTitle(clip)?.positionPreset,
    sourceAspectRatio: source?.height ? source.width / source.height : undefined,
  });
  const fromEdge = marginV + fontSize;
  return (100 * (alignment === 8 ? fromEdge : GRID_HEIGHT - fromEdge)) / GRID_HEIGHT;
}

export function sayFactsOf(clip: Clip, source: SourceSize, layers: SayFacts['layers'] = []): SayFacts {
  const { design } = clip;
  const { title = { mode: 'fixed' }, brand, aspect = '9:16' } = design;
  const [across, down] = aspect.split(':').map(Number) as [number, number];
  const isTitleOn = title.mode !== 'none';
  return {
    titleLines: isTitleOn ? TITLE_LINES.flatMap((line) => title[line]?.trim() || []) : [],
    hasBgm: design.bgm !== undefined,
    speed: clipSpeed(clip),
    captionShown: design.captionStyle !== 'none',
    titleLook: isTitleOn
      ? { size: title.size ?? 'normal', scale: title.scale ?? null, fit: title.fit === true }
      : null,
    captionScale: design.captionScale ?? 1,
    captionY: captionHeightOf(clip, source),
    titleColor: title.line1Color ?? null,
    captionColor: design.captionColor ?? null,
    brandMark: Boolean(brand?.markPath || brand?.name) && brand?.placement !== 'off',
    brandLayout: design.layout,
    brandPlacement: brand?.placement,
    brandWide: across > down,
    layers,
    sfxCount: design.sfx?.length ?? 0,
    outputSeconds: playedLength(clip),
  };
}

const CAPTION_SCALE = { min: 0.75, max: 2.5, step: 0.1, grid: 20 };
const TITLE_SCALE = { min: 50, max: 200, step: 10 };

export type SizeChange = { captionScale: number } | { title: Pick<TitleBlock, 'scale' | 'size' | 'fit'> };

export const titlePercentOf = ({ size, scale }: NonNullable<SayFacts['titleLook']>) =>
  scale ?? TITLE_SIZE_PERCENT[size];

function stepped(from: number, change: SaySizeChange, { min, max, step }: typeof TITLE_SCALE): number {
  return clamp({ up: from + step, down: from - step, max, min }[change], min, max);
}

/**
 * Changes a size by one step. Returns null when nothing would change. In `say` mode a title goes through its named
 * sizes first.
 */
export function nextSizeChange(
  target: 'title' | 'caption',
  { captionScale, titleLook }: Pick<SayFacts, 'captionScale' | 'titleLook'>,
  change: SaySizeChange,
  mode: 'say' | 'number',
): SizeChange | null {
  if (target === 'caption') {
    const snapped = (scale: number) =>
      roundTo(Math.round(scale * CAPTION_SCALE.grid) / CAPTION_SCALE.grid, 2);
    const next = snapped(stepped(snapped(captionScale), change, CAPTION_SCALE));
    return next === snapped(captionScale) ? null : { captionScale: next };
  }
  if (!titleLook) return null;
  if (titleLook.fit) {
    if (change === 'min') return { title: { fit: false, scale: TITLE_SCALE.min } };
    return change === 'down' ? { title: { fit: false } } : null;
  }
  if (mode === 'say' && titleLook.scale === null && (change === 'up' || change === 'down')) {
    const size = TITLE_SIZES[TITLE_SIZES.indexOf(titleLook.size) + (change === 'up' ? 1 : -1)];
    if (size) return { title: { size } };
  }
  const percent = titlePercentOf(titleLook);
  const scale = stepped(percent, change, TITLE_SCALE);
  return scale === percent ? null : { title: { scale } };
}
