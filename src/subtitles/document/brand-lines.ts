/** ASS lines that use the drawings of layers: effects behind emphasised captions, and the channel's name. */

import { escapeAssText, formatAssTime } from '#ass/ass-text.ts';
import { splitEmphasisSpans } from '#ass/emphasis-spans.ts';
import { effectEvents } from '#layers/effects/effect-events.ts';
import { seedFrom } from '#layers/effects/seeded-random.ts';
import type { CaptionEvent } from '#shared/render/caption-types.ts';
import { brandRowBox, brandRowOverVideo } from '../style/text-over-video.ts';
import { brandNameFontArgs, brandRowOf, layOutBrandRow } from './brand-row.ts';
import type { BrandRow, DocumentContext, TextWidth } from './context.ts';

/**
 * Effects for captions with a coloured word. The same cue always gets the same drawing, and the next cue gets another.
 */
export function emphasisEffectLines(
  events: readonly CaptionEvent[],
  { options, playRes }: DocumentContext,
): string[] {
  if (!options.emphasisEffect) return [];
  const { effect, color = 'white' } = options.emphasisEffect;
  return events.flatMap(({ start, end, cueText, captionId, cueIndex }) => {
    const spans = splitEmphasisSpans(cueText, options.emphasisKeywords, 'caption');
    if (!spans.some((span) => span.color)) return [];
    const seed = seedFrom(`${captionId}:${cueIndex}`);
    return effectEvents({ effect, from: start, to: end, color, playRes, seed });
  });
}

/** The channel's name, with the call to action below it in the last seconds. Null without a name. */
export function brandRowLines(document: DocumentContext): ReturnType<BrandRow['buildBrandOverlayAss']> {
  const { options, layout, playRes, column, duration, lightCanvas, cardInset } = document;
  const brand = brandRowOf(document);
  if (!brand.overlay) return null;
  const { row, overlay, captionFamily, measureText } = brand;
  const { brandName, cta } = overlay;
  const overlayLayout = layOutBrandRow(brand, overlay, document, column);
  const overVideo = () => {
    const widthOf: TextWidth = (text, fontSize) => row.brandTextWidth(text, fontSize, measureText);
    const box = brandRowBox(overlayLayout, brandName, widthOf);
    return brandRowOverVideo(layout, { ...options, cardInset }, playRes, box);
  };
  return row.buildBrandOverlayAss({
    ...brandNameFontArgs(overlay, captionFamily),
    overlayLayout,
    brandName,
    cta: options.showsCall === false ? '' : cta,
    isStill: options.staticFrame === true,
    durationSeconds: duration,
    formatAssTime,
    escapeAssText,
    onLight: lightCanvas !== null && !overVideo(),
  });
}
