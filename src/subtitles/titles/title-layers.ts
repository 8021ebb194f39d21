/**
 * Title looks that need more than one ASS style: a second and third outline, a glow, a soft or turned shadow, or a box
 * behind a single line. For each of them the text is drawn once more below, in its own style. Without such a look the
 * plan is null, and every line keeps its values.
 */

import { getAssColor, styleColor } from '#ass/ass-colour.ts';
import { type AssStyle, styleLine } from '#ass/ass-lines.ts';
import { decimalText, roundTo } from '#shared/numbers.ts';
import type { Stroke, TitleLine } from '#shared/project/project-types.ts';
import type { TitleLineLook, TitleLookBase, TitleUnderLayer } from '#shared/render/caption-types.ts';
import type { TitleLike } from './title-style.ts';

/** Degrees: to the bottom right, where an ASS shadow normally lies. */
const DEFAULT_SHADOW_ANGLE = 45;

const TRANSPARENT = '&HFF000000';
/** An almost invisible colour. The shadow of completely transparent letters would be hollow. */
const SHADOW_ONLY = '&HFE000000';

/** An outline. `color` is an ASS style colour. */
interface Ring {
  color: string;
  width: number;
}

export interface TitleLayerPlan {
  outline2: Ring | null;
  outline3: Ring | null;
  glow: Ring | null;
  shadowBlur: number;
  /** The only line with a box; null when all lines have one. */
  boxOn: TitleLine | null;
  line2BoxColor: string | null;
  /** Degrees clockwise; 0 is to the right, 90 is down. */
  shadowAngle: number | null;
}

const ringOf = (stroke: Stroke | undefined): Ring | null =>
  stroke && stroke.width > 0 ? { color: getAssColor(stroke.color), width: stroke.width } : null;

function shadowAngleOf({ shadow }: TitleLike): number | null {
  const angle = shadow?.angle;
  if (angle === undefined) return null;
  const turned = ((Math.round(angle) % 360) + 360) % 360;
  return turned === DEFAULT_SHADOW_ANGLE ? null : turned;
}

/**
 * The shadow's offset at a given angle. Its distance is that of an ASS shadow, which lies `depth` pixels to the right
 * and `depth` down.
 */
export function shadowOffset(depth: number, angle: number): { dx: number; dy: number } {
  const radians = (angle * Math.PI) / 180;
  const distance = depth * Math.SQRT2;
  return { dx: roundTo(distance * Math.cos(radians), 2), dy: roundTo(distance * Math.sin(radians), 2) };
}

export function titleLayerPlan(title: TitleLike): TitleLayerPlan | null {
  const outline2 = ringOf(title.outline2);
  const plan: TitleLayerPlan = {
    outline2,
    outline3: outline2 && ringOf(title.outline3),
    glow: ringOf(title.glow),
    shadowBlur: title.shadowBlur ?? 0,
    boxOn: title.boxOn ?? null,
    line2BoxColor: styleColor(title.line2BoxColor),
    shadowAngle: shadowAngleOf(title),
  };
  const { glow, shadowBlur, boxOn, line2BoxColor, shadowAngle } = plan;
  const chosen = outline2 || glow || shadowBlur || boxOn || line2BoxColor || shadowAngle !== null;
  return chosen ? plan : null;
}

/** The look of one line: its own style values, and the copies below it. */
export function titleLineLook(
  line: TitleLine,
  base: TitleLookBase,
  plan: TitleLayerPlan | null,
): TitleLineLook {
  const { shadow, backColour, plainOutline } = base;
  if (!plan) {
    const { outlineColour, borderStyle, outline } = base;
    return { outlineColour, borderStyle, outline, shadow, under: [] };
  }
  if (base.boxed && (!plan.boxOn || plan.boxOn === line)) {
    const fill = (line === 'line2' && plan.line2BoxColor) || base.boxFill || base.plainOutlineColour;
    // A line with a box has no copies, since the box would cover them.
    return { outlineColour: fill, borderStyle: 3, outline: base.boxOutline, shadow, under: [] };
  }

  const { outline2, outline3, glow, shadowBlur, shadowAngle } = plan;
  const edge = plainOutline + (outline2?.width ?? 0);
  const outermost = edge + (outline3?.width ?? 0);
  const soft = shadow > 0 && (shadowBlur > 0 || shadowAngle !== null);
  // The hard shadow is drawn with the outermost outline. Otherwise it would fall on the outlines outside it.
  const hardShadow = soft ? 0 : shadow;

  const under: TitleUnderLayer[] = [];
  if (soft) {
    const turned = shadowAngle === null ? null : shadowOffset(shadow, shadowAngle);
    under.push({
      suffix: 'Shade',
      primary: SHADOW_ONLY,
      outlineColour: TRANSPARENT,
      backColour,
      // libass draws no shadow for transparent text without an outline, so the outline is at least 1 pixel wide.
      outline: Math.max(1, outermost),
      shadow,
      tags:
        (turned ? `\\xshad${decimalText(turned.dx)}\\yshad${decimalText(turned.dy)}` : '') +
        (shadowBlur > 0 ? `\\blur${shadowBlur}` : ''),
    });
  }
  if (glow) {
    under.push({
      suffix: 'Glow',
      primary: TRANSPARENT,
      outlineColour: glow.color,
      backColour: TRANSPARENT,
      outline: outermost + glow.width,
      shadow: 0,
      tags: `\\blur${Math.max(2, Math.round(glow.width * 0.8))}`,
    });
  }
  const ring = (suffix: 'Edge2' | 'Edge', { color }: Ring, outline: number, ringShadow: number) =>
    under.push({
      suffix,
      primary: null,
      outlineColour: color,
      backColour,
      outline,
      shadow: ringShadow,
      tags: '',
    });
  if (outline3) ring('Edge2', outline3, outermost, hardShadow);
  if (outline2) ring('Edge', outline2, edge, outline3 ? 0 : hardShadow);

  return {
    outlineColour: base.plainOutlineColour,
    borderStyle: 1,
    outline: plainOutline,
    shadow: outline2 ? 0 : hardShadow,
    under,
  };
}

/** The ASS styles of the copies. `common` holds the values of the line's own style. */
export function titleUnderStyleLines(
  name: string,
  look: TitleLineLook,
  common: Omit<AssStyle, 'name'>,
): string[] {
  return look.under.map(({ suffix, primary, tags: _tags, ...border }) =>
    styleLine({
      ...common,
      ...border,
      name: name + suffix,
      primary: primary ?? common.primary,
      borderStyle: 1,
    }),
  );
}

export function titleUnderLayers(name: string, look: TitleLineLook): { style: string; tags: string }[] {
  return look.under.map(({ suffix, tags }) => ({ style: name + suffix, tags }));
}

/** How many pixels the copies add to the text's width on each side. */
export function titleLayersExtraOutline(plan: TitleLayerPlan | null): number {
  const rings = plan ? [plan.outline2, plan.outline3, plan.glow] : [];
  return rings.reduce((sum, ring) => sum + (ring?.width ?? 0), 0);
}

/** How many pixels a line's look reaches beyond its letters. */
export function titleLookExtent(look: TitleLineLook | null | undefined): number {
  if (!look) return 0;
  const blurOf = (tags: string) => Number(/\\blur([\d.]+)/.exec(tags)?.[1] ?? 0);
  return Math.max(
    look.outline + look.shadow,
    ...look.under.map(({ outline, shadow, tags }) => outline + blurOf(tags) + shadow),
  );
}
