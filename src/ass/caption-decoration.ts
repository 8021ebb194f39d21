/**
 * The shadow and the outlines that the user chose for caption letters. An ASS style has only one outline, so all but
 * the innermost are drawn as copies of the text below it, with wider outlines. Without a choice nothing is added.
 */

import { looseNumber, roundTo } from '#shared/numbers.ts';
import type { Stroke } from '#shared/project/project-types.ts';
import type { CaptionDecoration, DecorationLayer, Point } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { getAssOverrideColor } from './ass-colour.ts';
import { TAG_BLOCKS } from './tag-blocks.ts';

function shadowTags(shadow: RenderPayload['captionShadow']): string {
  if (!shadow) return '';
  const { depth, angle, blur } = shadow;
  const radians = (angle * Math.PI) / 180;
  const right = roundTo(depth * Math.cos(radians), 1);
  const down = roundTo(depth * Math.sin(radians), 1);
  const blurTag = blur ? `\\blur${roundTo(blur, 1)}` : '';
  // The shadow of the style is translucent, and `\4c` doesn't change that, so `\4a` is needed, too.
  return `\\xshad${right}\\yshad${down}\\4a&H00&\\4c${getAssOverrideColor(shadow.color)}${blurTag}`;
}

const ringTags = (width: number, color: string) => `\\bord${width}\\3a&H00&\\3c${color}`;

export function buildCaptionDecorationTags({
  shadow,
  outlines = [],
  borderStyle,
}: {
  shadow?: RenderPayload['captionShadow'];
  /** The outlines that the user chose, the innermost first. */
  outlines?: readonly Stroke[];
  borderStyle?: number;
}): CaptionDecoration {
  const prefixTags = shadowTags(shadow);
  const rings = outlines.map(({ width, color }) => ({ width, color: getAssOverrideColor(color) }));
  // In a caption with a background box, `\bord` sets the size of the box, so outlines aren't possible.
  const [inner, ...outer] = borderStyle === 3 ? [] : rings;
  if (!inner) {
    const warnings = rings.length > 0 ? ['outlines-unavailable'] : [];
    return { prefixTags, outerLayers: [], innerOutline: null, warnings };
  }
  let bord = inner.width;
  const outerLayers = outer.map(({ width, color }) => {
    bord = roundTo(bord + width, 1);
    return { bord, color };
  });
  return {
    prefixTags: prefixTags + ringTags(inner.width, inner.color),
    outerLayers,
    innerOutline: inner,
    warnings: [],
  };
}

/** The copies of a caption event, from bottom to top. Only the last one, the caption itself, has the shadow. */
export function decorationLayers(decoration?: CaptionDecoration | null): DecorationLayer[] {
  const rings = (decoration?.outerLayers ?? []).map(({ bord, color }) => ({
    tags: `${ringTags(bord, color)}\\shad0`,
    outline: { width: bord, color },
  }));
  return [
    ...rings.reverse(),
    { tags: decoration?.prefixTags ?? '', outline: decoration?.innerOutline ?? null },
  ];
}

/** Repeats the tags after every reset to a style, since the reset removes them. */
function reapplyLayerTags(text: string, tags: string): string {
  if (!tags) return text;
  return text.replace(TAG_BLOCKS, (block) => block.replace(/\\r[^\\}]*/g, (reset) => reset + tags));
}

/** Slightly softens the edges of every caption. */
export const CAPTION_BASE_BLUR = '\\blur0.35';

export function decorateLayerText({ tags, outline }: DecorationLayer, text: string): string {
  const decorated = (tags && `{${tags}}`) + reapplyLayerTags(text, tags);
  // The caption's text contains its own small blur, which would override that of a soft shadow, so it is replaced.
  // Copies with outlines keep the small blur, because a blurred outline would spread over its neighbours.
  const [blur] = (outline === null && /\\blur[\d.]+/.exec(tags)) || [];
  return blur ? decorated.replaceAll(CAPTION_BASE_BLUR, blur) : decorated;
}

/**
 * The row and column of an ASS alignment, which is numbered like a numeric keypad. Values other than 1 to 9 count as 2,
 * bottom centre.
 */
export function alignmentCell(value: unknown): {
  alignment: number;
  column: 'left' | 'centre' | 'right';
  row: 'bottom' | 'middle' | 'top';
} {
  const number = looseNumber(value);
  const alignment = number >= 1 && number <= 9 ? Math.round(number) : 2;
  return {
    alignment,
    column: (['left', 'centre', 'right'] as const)[(alignment - 1) % 3]!,
    row: (['bottom', 'middle', 'top'] as const)[Math.ceil(alignment / 3) - 1]!,
  };
}

/** The position from which libass draws a caption that is a single event. */
export function captionAnchor({
  alignment,
  marginL = 0,
  marginR = 0,
  marginV = 0,
  playResX = 1080,
  playResY = 1920,
}: {
  alignment?: number;
  marginL?: number;
  marginR?: number;
  marginV?: number;
  playResX?: number;
  playResY?: number;
}): Point {
  const { column, row } = alignmentCell(alignment);
  return {
    x: {
      left: marginL,
      centre: Math.round((marginL + playResX - marginR) / 2),
      right: playResX - marginR,
    }[column],
    y: { top: marginV, middle: Math.round(playResY / 2), bottom: playResY - marginV }[row],
  };
}
