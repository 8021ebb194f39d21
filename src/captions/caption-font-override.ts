/** Applies the font that the user chose for a clip's captions instead of the preset's font. */
import { presentFamily } from '#media/font-coverage.ts';
import { onlyTranslationFamilyFor } from '#media/shorts-font-presets.ts';
import { sanitizeFontFamily } from '#shared/font-family.ts';
import { BOX_ANIMATIONS } from '#shared/project/captions/caption-animations.ts';
import type { CaptionRenderOptions } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { getCaptionFontMetrics } from './caption-font-table.ts';

export interface CaptionFontOverride {
  /** Options that replace the payload's caption options. */
  extra: Pick<CaptionRenderOptions, 'captionFontFamily' | 'captionAnimation' | 'captionEms'>;
  warnings: ('box-unavailable' | 'invalid-font-family' | 'font-unavailable')[];
}

type ChosenFonts = Pick<
  RenderPayload,
  'captionStyle' | 'captionAnimation' | 'captionFontFamily' | 'title' | 'brandOverlay' | 'layers'
>;

/** Whether a text should have a font that was deleted since, or that only another computer has. */
function lacksChosenFont({
  captionStyle,
  captionFontFamily,
  title,
  brandOverlay,
  layers = [],
}: ChosenFonts): boolean {
  const chosen = [
    captionStyle !== 'none' && captionFontFamily,
    title?.fontFamily,
    brandOverlay?.brandName && brandOverlay.nameFont,
    ...layers.map((layer) => layer.kind === 'text' && layer.fontFamily),
  ];
  return chosen.map(sanitizeFontFamily).some((family) => family !== null && !presentFamily(family));
}

/** `installed` lists the font families that the renderer has. */
export function resolveCaptionFontOverride(
  payload: ChosenFonts,
  installed: readonly string[],
): CaptionFontOverride {
  const { extra, warnings } = captionFontOf(payload, installed);
  return {
    extra,
    warnings: lacksChosenFont(payload) ? [...warnings, 'font-unavailable'] : warnings,
  };
}

function captionFontOf(
  { captionFontFamily, captionAnimation = 'none' }: ChosenFonts,
  installed: readonly string[],
): CaptionFontOverride {
  if (!captionFontFamily?.trim()) return { extra: {}, warnings: [] };
  const chosen = sanitizeFontFamily(captionFontFamily);
  if (!chosen) return { extra: {}, warnings: ['invalid-font-family'] };
  const family = presentFamily(onlyTranslationFamilyFor(chosen, installed));
  if (!family) return { extra: {}, warnings: [] };
  // Boxes are placed by the widths of words, which are known only for the built-in fonts.
  if (getCaptionFontMetrics(family) || !BOX_ANIMATIONS.has(captionAnimation)) {
    return { extra: { captionFontFamily: family }, warnings: [] };
  }
  return { extra: { captionFontFamily: family, captionAnimation: 'none' }, warnings: ['box-unavailable'] };
}
