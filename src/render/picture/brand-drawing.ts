/** Draws the brand row: the name in the subtitle document, and the round logo above everything else. */

import { colorChannels } from '#ass/ass-colour.ts';
import { textWidthMeasurer } from '#captions/caption-font-metrics.ts';
import { exifTurnSuffix, pictureSource } from '#geometry/picture-source.ts';
import { roundPicture } from '#media/ffmpeg/round-picture.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { decimalText } from '#shared/numbers.ts';
import { brandNameFontArgs } from '#subtitles/document/brand-row.ts';
import type { BrandRow } from '#subtitles/document/context.ts';
import { brandRowPlaces, MARK_OPACITY } from './brand-row.ts';
import type { BrandMarkDrawing } from './filter-overlays.ts';

/** Seconds at the end of the clip during which the call to action is shown. */
const CTA_SECONDS = 4;
export const isCallShown = (at: JoinedSeconds, bodySeconds: JoinedSeconds) => at >= bodySeconds - CTA_SECONDS;
const MIN_MARK_PX = 8;

/** Names with a higher brightness get a dark outline. */
const BRIGHT = 140 / 255;
const DARK_EDGE = '&H7A000000,&H7A000000';
const LIGHT_EDGE = '&H7AFFFFFF,&H7AFFFFFF';
const SECONDARY = '&H000000FF';
const FADED = '\\alpha&H26&\\1a&H26&\\3a&H80&\\4a&H80&';

/** Returns an outline that contrasts with a text colour; null for an invalid colour. */
function edgeFor(styleColour: string | undefined): string | null {
  const [, blue, green, red] =
    /^&H[\da-f]{2}([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(styleColour ?? '') ?? [];
  if (!red) return null;
  const [r, g, b] = colorChannels(`#${red}${green}${blue}`);
  return 0.2126 * r + 0.7152 * g + 0.0722 * b > BRIGHT ? DARK_EDGE : LIGHT_EDGE;
}

const buildBrandOverlayAss: BrandRow['buildBrandOverlayAss'] = (options) => {
  const { overlayLayout, brandName, fontFamily, primaryColor, durationSeconds, onLight } = options;
  const { text, cta, fontSize } = overlayLayout;
  if (!text || !brandName) return null;
  const { formatAssTime, escapeAssText } = options;
  const [usual, usualEdge] = onLight ? ['&H00281C14', LIGHT_EDGE] : ['&H00FFFFFF', DARK_EDGE];
  const colours = `${primaryColor ?? usual},${SECONDARY},${edgeFor(primaryColor) ?? usualEdge}`;
  const bold = options.bold === 0 ? 0 : -1;
  const end = formatAssTime(durationSeconds);
  const line = (from: number, place: { an: number; x: number; y: number }, tags: string, words: string) =>
    `Dialogue: 3,${formatAssTime(from)},${end},BrandMark,,0,0,0,,` +
    `{\\an${place.an}\\pos(${Math.round(place.x)},${Math.round(place.y)})${tags}}${escapeAssText(words)}`;
  const call = options.cta?.trim();
  return {
    style: `Style: BrandMark,${fontFamily},${fontSize},${colours},${bold},0,0,0,100,100,0,0,1,1.5,2,7,0,0,0,1`,
    event: line(0, text, FADED, brandName),
    ctaEvent:
      call && cta
        ? line(
            Math.max(0, durationSeconds - CTA_SECONDS),
            cta,
            `\\fs${cta.fontSize}${FADED}${options.isStill ? '' : '\\fad(300,0)'}`,
            call,
          )
        : null,
  };
};

const applyBrandOverlayToFilter: BrandMarkDrawing['applyBrandOverlayToFilter'] = (filter, options) => {
  const { markPath, orientation, overlayLayout, renderSize, playRes, escapeFilterPath } = options;
  const { mark, markSize } = overlayLayout;
  if (!mark || !filter.endsWith('[v]')) return filter;
  const onFrame = (value: number) => Math.round((value * renderSize.width) / playRes.x);
  const side = Math.max(MIN_MARK_PX, onFrame(markSize));
  return [
    filter.replace(/\[v\]$/, '[v0]'),
    `${pictureSource(escapeFilterPath(markPath))}${exifTurnSuffix(orientation)},${roundPicture(side)},` +
      `colorchannelmixer=aa=${decimalText(MARK_OPACITY)}[brandmark]`,
    `[v0][brandmark]overlay=x=${onFrame(mark.x)}:y=${onFrame(mark.y)}:eof_action=repeat[v]`,
  ].join(';');
};

/**
 * Used by exports, stills, stage and titles. `getFontsDir` returns the folder with the fonts for measuring the name.
 */
export function createBrandDrawing(getFontsDir: () => string | null): BrandRow & BrandMarkDrawing {
  const brandNameMeasurer: BrandRow['brandNameMeasurer'] = (overlay, captionFamily) =>
    overlay?.brandName
      ? textWidthMeasurer(getFontsDir(), brandNameFontArgs(overlay, captionFamily).fontFamily)
      : null;
  return {
    ...brandRowPlaces,
    brandNameMeasurer,
    buildBrandOverlayAss,
    applyBrandOverlayToFilter,
    brandMarkLayout: (layout = '', overlay, playRes, column, captionFamily = '') =>
      brandRowPlaces.getBrandOverlayLayout({
        ...overlay,
        layout,
        playRes,
        column,
        hasMark: true,
        hasName: overlay.brandName !== '',
        measureText: brandNameMeasurer(overlay, captionFamily),
      }),
  };
}
