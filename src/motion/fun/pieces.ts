/** What several of the fun drawer's templates are made of. */

import type { MotionKit } from '../kit/motion-kit.ts';
import { BLACK, bigTextWidth, drop, FONTS, palette, stroke, themeId, WHITE } from '../style/index.ts';

export const onInk = (k: MotionKit) => themeId(k) === 'ink';

/** The ink theme's face is yellow; some texts want white there. */
export const whiteFace = (k: MotionKit) => (onInk(k) ? WHITE : palette(k).face);

/** The size at which a text is `width` wide. */
export const sizeFor = (text: string, width: number) => width / Math.max(0.3, bigTextWidth(text, 1));

/** Big letters with an outline and a hard shadow below them, both as shares of the size. */
export function boldLetters(
  k: MotionKit,
  px: number,
  outline: number,
  shadow: number,
  color = BLACK,
): string {
  return FONTS.big + stroke(k, color, outline * px) + drop(k, color, 0, shadow * px);
}
