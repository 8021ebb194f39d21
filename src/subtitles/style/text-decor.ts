/** The background of captions and the decoration of title letters, as values of ASS styles. */

import { getAssColor, getBackgroundAssColor } from '#ass/ass-colour.ts';
import { getSafeCaptionBoxOutline } from '#ass/ass-text.ts';
import { clamp } from '#shared/numbers.ts';
import type { CaptionRenderOptions, CaptionStyleOptions } from '#shared/render/caption-types.ts';
import type { TitleLike } from '../titles/title-style.ts';

/** The decoration of a title. Null leaves the value to the title's background, box or canvas. */
export interface TitleDecor {
  /** ASS style flags: -1 is on, 0 is off. */
  italic: -1 | 0;
  underline: -1 | 0;
  spacing: number;
  outlineWidth: number | null;
  outlineColor: string | null;
  shadowDepth: number;
  shadowColor: string | null;
}

export function titleDecorOf({
  italic,
  underline,
  letterSpacing = 0,
  outline = null,
  shadow,
}: TitleLike): TitleDecor {
  const shadowDepth = shadow?.depth ?? 0;
  return {
    italic: italic ? -1 : 0,
    underline: underline ? -1 : 0,
    spacing: letterSpacing,
    outlineWidth: outline?.width ?? null,
    outlineColor: outline && getAssColor(outline.color),
    shadowDepth,
    shadowColor: shadow && shadowDepth > 0 ? getAssColor(shadow.color) : null,
  };
}

/** Applies the chosen background to a caption style on the 1080×1920 grid. */
export function applyCaptionBackgroundStyle(
  options: CaptionStyleOptions,
  background: CaptionRenderOptions['captionBackground'],
  strength: CaptionRenderOptions['backgroundStrength'],
): CaptionStyleOptions {
  const color = getBackgroundAssColor(strength);
  // libass fills the box of border style 3 with the outline colour.
  const box = (padding: number) =>
    ({
      borderStyle: 3,
      outline: getSafeCaptionBoxOutline(options.fontSize, padding),
      shadow: 0,
      outlineColor: color,
      backColor: color,
    }) as const;
  const sidesFrom = (margin: number) => ({
    marginL: Math.max(margin, options.marginL),
    marginR: Math.max(margin, options.marginR),
  });
  switch (background ?? 'none') {
    case 'none':
      // Without a background, a style that normally has a box gets an outline instead.
      return options.borderStyle === 3 ? { ...options, borderStyle: 1, outline: 8, shadow: 3 } : options;
    case 'bar':
      return {
        ...options,
        ...sidesFrom(74),
        alignment: 2,
        borderStyle: 1,
        outline: Math.max(9, options.outline),
        shadow: Math.max(3, options.shadow),
        marginV: clamp(options.marginV, 136, 210),
        backColor: color,
      };
    case 'card':
      return { ...options, ...box(22), ...sidesFrom(68) };
    case 'box':
      return { ...options, ...box(18) };
  }
}
