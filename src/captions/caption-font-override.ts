/** The font that the user picked for a clip's captions, in place of the preset's. */
import { onlyTranslationFamilyFor, sanitizeFontFamily } from '#media/shorts-font-presets.ts';
import { BOX_ANIMATIONS, normalizeCaptionAnimation } from '#shared/project/caption-animations.ts';
import type { CaptionRenderOptions } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { getCaptionFontMetrics } from './caption-font-table.ts';

export interface CaptionFontOverride {
  /** Laid over the caption options of the payload. */
  extra: Pick<CaptionRenderOptions, 'captionFontFamily' | 'captionAnimation'>;
  warnings: ('box-unavailable' | 'invalid-font-family')[];
}

/** `installed` are the families of the renderer's fonts. */
export function resolveCaptionFontOverride(
  { captionFontFamily, captionAnimation }: Pick<RenderPayload, 'captionFontFamily' | 'captionAnimation'>,
  installed: readonly string[],
): CaptionFontOverride {
  if (typeof captionFontFamily !== 'string' || !captionFontFamily.trim()) return { extra: {}, warnings: [] };
  const chosen = sanitizeFontFamily(captionFontFamily);
  if (!chosen) return { extra: {}, warnings: ['invalid-font-family'] };
  const family = onlyTranslationFamilyFor(chosen, installed);
  // Boxes are placed by the widths of words, which only the built-in fonts have.
  if (getCaptionFontMetrics(family) || !BOX_ANIMATIONS.has(normalizeCaptionAnimation(captionAnimation))) {
    return { extra: { captionFontFamily: family }, warnings: [] };
  }
  return { extra: { captionFontFamily: family, captionAnimation: 'none' }, warnings: ['box-unavailable'] };
}
