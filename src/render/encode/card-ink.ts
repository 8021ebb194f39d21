import { assColorHex, getAssColor, isLightCanvasBackground } from '#ass/ass-colour.ts';
import { contrastRatio, MIN_LIGHT_CONTRAST } from '#ass/light-ink.ts';

/**
 * Returns what becomes of the letters' colours on a light card, or null on any other, where they keep their colour and
 * outline. On a light card no letter has an outline, which would fill its gaps. Those that the ground would swallow are
 * dark: merely darkened, white would be grey and yellow olive. `ground` is in ffmpeg's colour format.
 */
export function cardInk(ground = 'black'): (<Name extends string>(color: Name) => Name | 'ink') | null {
  const hex = ground.replace('0x', '#');
  if (!isLightCanvasBackground(hex)) return null;
  return (color) =>
    contrastRatio(assColorHex(getAssColor(color))!, hex) < MIN_LIGHT_CONTRAST ? 'ink' : color;
}
