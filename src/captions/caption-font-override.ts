/** Applies the font that the user chose for a clip's captions instead of the preset's font. */
import { onlyTranslationFamilyFor } from '#media/shorts-font-presets.ts';
import { sanitizeFontFamily } from '#shared/font-family.ts';
import { BOX_ANIMATIONS } from '#shared/project/captions/caption-animations.ts';
import type { CaptionRenderOptions } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { getCaptionFontMetrics } from './caption-font-table.ts';

export interface CaptionFontOverride {
  /** Options that replace the payload's caption options. */
  extra: Pick<CaptionRenderOptions, 'captionFontFamily' | 'captionAnimation'>;
  warnings: ('box-unavailable' | 'invalid-font-family')[];
}

/** `installed` lists the font families that the renderer has. */
export function resolveCaptionFontOverride(
  {
    captionFontFamily,
    captionAnimation = 'none',
  }: Pick<RenderPayload, 'captionFontFamily' | 'captionAnimation'>,
  installed: readonly string[],
): CaptionFontOverride {
  if (!captionFontFamily?.trim()) return { extra: {}, warnings: [] };
  const chosen = sanitizeFontFamily(captionFontFamily);
  if (!chosen) return { extra: {}, warnings: ['invalid-font-family'] };
  const family = onlyTranslationFamilyFor(chosen, installed);
  // Boxes are placed by the widths of words, which are known only for the built-in fonts.
  if (getCaptionFontMetrics(family) || !BOX_ANIMATIONS.has(captionAnimation)) {
    return { extra: { captionFontFamily: family }, warnings: [] };
  }
  return { extra: { captionFontFamily: family, captionAnimation: 'none' }, warnings: ['box-unavailable'] };
}
