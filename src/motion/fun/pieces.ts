/** Parts that several templates of the fun drawer use. */

import type { MotionKit } from '../kit/motion-kit.ts';
import { BLACK, bigTextWidth, drop, FONTS, palette, stroke, themeId, WHITE } from '../style/index.ts';

export const onInk = (k: MotionKit) => themeId(k) === 'ink';

/** Returns white where the ink theme would use yellow letters. */
export const whiteFace = (k: MotionKit) => (onInk(k) ? WHITE : palette(k).face);

/** Returns the font size at which a text has this width. */
export const sizeFor = (text: string, width: number) => width / Math.max(0.3, bigTextWidth(text, 1));

/** Writes big letters with an outline and a hard shadow below them. Both are shares of the font size. */
export function boldLetters(
  k: MotionKit,
  px: number,
  outline: number,
  shadow: number,
  color = BLACK,
): string {
  return FONTS.big + stroke(k, color, outline * px) + drop(k, color, 0, shadow * px);
}
