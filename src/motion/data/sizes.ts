/** Fits numbers and labels to their space. */

import type { MotionKit } from '../kit/motion-kit.ts';
import { DATA, INFO, infoFit, infoWidth, numberParts, roomOf, splitNumber } from '../style/index.ts';

/** Options of a text that is measured with the letter spacing of titles. */
export const TRACKED = { track: INFO.titleTrack };

/** Returns the width of a text as `countUp` writes it. */
export function numberWidth(text: string, px: number, unitScale = DATA.unit): number {
  const number = splitNumber(text);
  return number ? numberParts(number, number.value, px, unitScale).width : infoWidth(text, px);
}

type Measure = (text: string, px: number) => number;

export const widest = (texts: readonly string[], px: number, widthOf: Measure = numberWidth) =>
  Math.max(0, ...texts.map((text) => widthOf(text, px)));

/** Returns one font size for all numbers: `base` units, or less until they fit. */
export function numberFit(
  k: MotionKit,
  texts: readonly string[],
  base: number,
  maxW: number,
  widthOf: Measure = numberWidth,
): number {
  let px = base * k.U;
  while (px > 10 * k.U && widest(texts, px, widthOf) > maxW) px *= 0.95;
  return px;
}

/** Returns one font size for all labels. */
export function fitAll(
  k: MotionKit,
  texts: readonly string[],
  base: number,
  maxW: number,
  { track = 0 } = {},
) {
  return Math.min(base * k.U, ...texts.map((text) => infoFit(k, text, base, maxW, { track })));
}

/** Returns the font size of a line. A missing line takes no space. */
export const optionalFit = (k: MotionKit, text: string, base: number, maxW: number) =>
  text ? infoFit(k, text, base, maxW) : 0;

/** Returns the largest width for a centred drawing without a chart's card. */
export const usableWidth = (k: MotionKit) => Math.min(roomOf(k), INFO.maxShare * k.W);
