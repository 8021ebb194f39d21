/** Draws white text on a photo, with a black gradient that makes it readable. */
import type { Box } from '#geometry/crop-framing.ts';
import type { Drawing, NodeSpec } from '../stage-nodes.ts';
import { boxNode, grouped, joined, r1, r3, still } from './board.ts';
import { isWide, type SceneContext } from './scene-context.ts';
import { PHOTO_SHADOW, type TextBlock, textSpan } from './text-block.ts';

/** Pixels at the bottom of a vertical film that short-video platforms cover with their controls. */
const SAFE_BOTTOM_916 = 360;
const SCRIM_FADE = 280;

export const ON_PHOTO = { color: '#FFFFFF', shadow: PHOTO_SHADOW };

type Side = 'top' | 'bottom';
/** Distance from the attached edge in percent, and the opacity of the black at that place. */
type Stop = [percent: number, alpha: number];

function gradientNode(key: string, box: Box, h: number, side: Side, stops: Stop[]): NodeSpec {
  const colours = stops.map(([percent, alpha]) => `rgba(0, 0, 0, ${r3(alpha)}) ${r1(percent)}%`);
  const background = `linear-gradient(to ${side === 'top' ? 'bottom' : 'top'}, ${colours.join(', ')})`;
  return boxNode(key, { ...box, y: side === 'top' ? box.y : box.y + box.h - h, h }, { background });
}

/** Covers a fixed share of the box, from its bottom. */
function scrimNode(key: string, box: Box, share: number, strength: number): NodeSpec {
  return gradientNode(key, box, r1(box.h * share), 'bottom', [
    [0, strength],
    [45, strength * 0.45],
    [100, 0],
  ]);
}

/** The gradient has its full strength up to the far end of the text. */
export function fitScrim(
  key: string,
  box: Box,
  strength: number,
  side: Side,
  text: { top: number; bottom: number },
) {
  const reach = (side === 'top' ? text.bottom - box.y : box.y + box.h - text.top) + 36;
  const h = Math.min(box.h, reach + SCRIM_FADE);
  const hold = 100 * Math.min(0.95, reach / h);
  const stops: Stop[] = [
    [0, strength],
    [hold, strength],
    [hold + (100 - hold) * 0.45, strength * 0.45],
    [100, 0],
  ];
  return gradientNode(key, box, r1(h), side, stops);
}

export function safeBottom(ctx: Pick<SceneContext, 'aspect' | 'height'>, y: number): number {
  return isWide(ctx) ? y : Math.min(y, ctx.height - SAFE_BOTTOM_916);
}

/** Returns the group `<key>-text`: texts in the lower part of a photo, with a gradient behind them. */
export function lowerTexts(
  ctx: SceneContext,
  box: Box,
  { share, strength }: { share: number; strength: number },
  given: (TextBlock | null)[],
): Drawing | null {
  const blocks = given.filter((block) => block !== null);
  if (blocks.length === 0) return null;
  const key = `${ctx.key}-scrim`;
  const scrim = isWide(ctx)
    ? scrimNode(key, box, share, strength)
    : fitScrim(key, box, strength, 'bottom', textSpan(blocks));
  return grouped(`${ctx.key}-text`, ctx, joined(still(scrim), ...blocks));
}
