/** Tells how wide a caption is drawn, so that its lines stay inside the frame. */
import { resolveCaptionFontConfig } from '#ass/ass-text.ts';
import { usualCaptionEms } from '#captions/caption-font-table.ts';
import { BASE_SCALE } from '#captions/caption-karaoke/cue-text.ts';
import { getCaptionRenderMaxLineChars } from '#captions/caption-line-budget.ts';
import { captionOptionsIn } from '#captions/caption-render-options.ts';
import { getFilledBox } from '#geometry/aspects.ts';
import { traitsOf } from '#shared/project/captions/caption-animations.ts';
import type { CaptionRenderOptions, CaptionTextOptions } from '#shared/render/caption-types.ts';
import { type CaptionLook, getCaptionStyleOptions } from './caption-style.ts';

/** The least distance from the frame's sides, in pixels. */
const EDGE = 24;
/** Boxes around words reach beyond the letters by this share of the font size. */
const WORD_BOX = 0.16;

type WidthOptions = CaptionLook &
  CaptionTextOptions &
  Pick<
    CaptionRenderOptions,
    | 'captionAlign'
    | 'captionAnimation'
    | 'captionEms'
    | 'captionLetterSpacing'
    | 'captionOutlines'
    | 'squareRoom'
  >;

/** The width that captions may fill. Above its information, a video is narrower than a wide frame, and captions lie on it. */
function widthFor(
  layout: string | undefined,
  { playRes, squareRoom: room, captionAlign }: WidthOptions,
): number {
  const { x: width, y: height } = playRes ?? { x: 1080, y: 1920 };
  const isOnVideo = layout === 'bottom-info' && (captionAlign ?? 'center') === 'center';
  return (isOnVideo && getFilledBox(layout, { width, height }, { room })?.w) || width;
}

/**
 * Returns the share of the free width that a line takes. More than 1 means that the frame cuts it off, or that it reaches
 * beyond the video that it lies on.
 */
export function captionWidthShare(
  layout: string | undefined,
  options: WidthOptions,
): (line: string) => number {
  const style = getCaptionStyleOptions(layout, captionOptionsIn(layout, options));
  const { captionLetterSpacing = 0, captionAlign = 'center', captionAnimation = 'none' } = options;
  const { captionEms: emsOf = usualCaptionEms(resolveCaptionFontConfig(options).family) } = options;

  const rings = (options.captionOutlines ?? []).reduce((sum, { width }) => sum + width, 0);
  const side = EDGE + Math.max(style.outline, rings, style.fontSize * WORD_BOX);
  const begins = captionAlign === 'center' ? side : Math.max(side, style.marginL);
  const free = widthFor(layout, options) - begins - side;

  const { peakScale = BASE_SCALE } = traitsOf(captionAnimation);
  return (line) =>
    ((peakScale / 100) * (emsOf(line) * style.fontSize + captionLetterSpacing * Array.from(line).length)) /
    free;
}

/** The characters per line that controls show: the chosen or usual number, or what fits into the frame. */
export function captionLineChars(layout: string | undefined, options: WidthOptions): number {
  const fitting = Math.max(1, Math.floor(1 / captionWidthShare(layout, options)('가')));
  return Math.min(fitting, getCaptionRenderMaxLineChars(layout, options));
}
