/**
 * The shadow and the outlines that the user chose for caption letters. An ASS style has only one outline, so all but
 * the innermost are drawn as copies of the text below it, with wider outlines. Without a choice nothing is added. An
 * invalid choice is dropped.
 */

import { looseNumber, roundTo } from '#shared/numbers.ts';
import { isColor } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import type { CaptionDecoration, DecorationLayer, OutlineRing, Point } from '#shared/render/caption-types.ts';

const MAX_OUTLINES = 3;
const MIN_OUTLINE_WIDTH = 0.5;
export const MAX_OUTLINE_WIDTH = 8;
const MAX_SHADOW_DEPTH = 40;
const MAX_SHADOW_BLUR = 20;

/** Converts a palette name or hex colour to the form of override tags. */
type ColorConverter = (color: string) => string;

function colorOf(value: unknown, getAssColor: ColorConverter): string | null {
  if (typeof value !== 'string') return null;
  const key = value.trim();
  return isColor(key) ? getAssColor(key) : null;
}

function shadowTags(value: unknown, getAssColor: ColorConverter): string {
  const shadow = asRecord(value);
  if (!shadow) return '';
  const depth = looseNumber(shadow.depth);
  const radians = (looseNumber(shadow.angle) * Math.PI) / 180;
  const color = colorOf(shadow.color, getAssColor);
  if (!(depth > 0 && depth <= MAX_SHADOW_DEPTH) || !Number.isFinite(radians) || !color) return '';
  const right = roundTo(depth * Math.cos(radians), 1);
  const down = roundTo(depth * Math.sin(radians), 1);
  const blur = looseNumber(shadow.blur);
  const blurTag = blur > 0 && blur <= MAX_SHADOW_BLUR ? `\\blur${roundTo(blur, 1)}` : '';
  // The shadow of the style is translucent, and `\4c` doesn't change that, so `\4a` is needed, too.
  return `\\xshad${right}\\yshad${down}\\4a&H00&\\4c${color}${blurTag}`;
}

function outlineRings(value: unknown, getAssColor: ColorConverter): OutlineRing[] {
  if (!Array.isArray(value)) return [];
  const rings: OutlineRing[] = [];
  for (const entry of value) {
    const width = looseNumber(asRecord(entry)?.width);
    const color = colorOf(asRecord(entry)?.color, getAssColor);
    if (!color || !(width >= MIN_OUTLINE_WIDTH && width <= MAX_OUTLINE_WIDTH)) continue;
    rings.push({ width: roundTo(width, 1), color });
    if (rings.length === MAX_OUTLINES) break;
  }
  return rings;
}

const ringTags = (width: number, color: string) => `\\bord${width}\\3a&H00&\\3c${color}`;

export function buildCaptionDecorationTags({
  shadow,
  outlines,
  getAssColor,
  borderStyle,
}: {
  shadow?: unknown;
  /** The outlines that the user chose, the innermost first. */
  outlines?: unknown;
  getAssColor: ColorConverter;
  borderStyle?: number;
}): CaptionDecoration {
  const prefixTags = shadowTags(shadow, getAssColor);
  const rings = outlineRings(outlines, getAssColor);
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
  return text.replace(/\{[^}]*\}/g, (block) => block.replace(/\\r[^\\}]*/g, (reset) => reset + tags));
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
