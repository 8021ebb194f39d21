/**
 * Whether text lies over the video or on the canvas around it. Text is dark on a light canvas, and would be invisible
 * over dark footage.
 */

import { isPadLayout, type PadVideoOptions, padVideoAcross, padVideoBand } from '#geometry/aspects.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { placeApplies, placedBox } from '#geometry/video-place.ts';
import type { CaptionRenderOptions, PlayRes, Point } from '#shared/render/caption-types.ts';

/** Top and bottom in pixels of the document's grid, from the top of the frame. */
interface TextBox {
  top: number;
  bottom: number;
}

interface BrandRowBox extends TextBox {
  left: number;
  right: number;
}

type TextOverVideoOptions = Pick<
  CaptionRenderOptions,
  'videoPlace' | 'videoCard' | 'dualFrame' | 'placeAspect' | 'title' | 'sourceAspectRatio' | 'squareRoom'
> & {
  /** How many pixels of the document's grid a video card removes from each side of the video. */
  cardInset?: number;
};

const sourceAspectOf = ({ title, sourceAspectRatio }: TextOverVideoOptions) =>
  title?.sourceAspectRatio || sourceAspectRatio;

/** The box of a video that isn't at its layout's usual place; null when it is. */
function placedForText(layout: string, options: TextOverVideoOptions, playRes: PlayRes): Box | null {
  const { videoPlace, videoCard, dualFrame, placeAspect, squareRoom } = options;
  if (!isPadLayout(layout)) return null;
  // Two pictures above each other cover the whole canvas.
  if (dualFrame) return { x: 0, y: 0, w: playRes.x, h: playRes.y };
  if (!videoPlace || !placeApplies({ videoPlace, videoCard })) return null;
  const frame = { width: playRes.x, height: playRes.y };
  return placedBox(layout, frame, videoPlace, {
    sourceAspect: placeAspect || sourceAspectOf(options),
    room: squareRoom,
  });
}

function videoOptions(layout: string, options: TextOverVideoOptions, playRes: PlayRes): PadVideoOptions {
  return {
    sourceAspectRatio: sourceAspectOf(options),
    inset: options.cardInset,
    room: options.squareRoom,
    placed: placedForText(layout, options, playRes),
  };
}

/**
 * The layout whose canvas has the same place and size as the margins around the video. Those of a blurred background
 * count only on frames other than 9:16, for which the places of texts were made.
 */
const marginsOf = (layout: string, { x, y }: PlayRes) =>
  layout === 'blur-background' && x * 16 !== y * 9 ? 'original-fit' : layout;

/** The top and bottom of the video on the frame; null in a layout without margins. */
export function videoBandOf(layout: string, options: TextOverVideoOptions, playRes: PlayRes): TextBox | null {
  const margins = marginsOf(layout, playRes);
  return padVideoBand(margins, playRes, videoOptions(margins, options, playRes));
}

/** The left and right edge of the video on the frame; null in a layout without margins. */
export function videoAcrossOf(layout: string, options: TextOverVideoOptions, playRes: PlayRes) {
  const margins = marginsOf(layout, playRes);
  return padVideoAcross(margins, playRes, videoOptions(margins, options, playRes));
}

/** Whether more than half of a stretch lies inside another. */
const mostlyInside = (from: number, to: number, start: number, end: number) =>
  to > from && Math.min(to, end) - Math.max(from, start) > (to - from) / 2;

/**
 * Whether any of the boxes lies mostly over the video, as all do in a layout without a canvas. Captions and titles are as
 * wide as the frame, so only heights are compared.
 */
export function padTextOverVideo(
  layout: string,
  options: TextOverVideoOptions,
  playRes: PlayRes,
  boxes: readonly TextBox[],
): boolean {
  const video = videoOptions(layout, options, playRes);
  const band = padVideoBand(layout, playRes, video);
  return band === null || boxes.some(({ top, bottom }) => mostlyInside(top, bottom, band.top, band.bottom));
}

/** The place of the brand's logo and name: the logo's top left corner, the name's left end and vertical middle. */
export interface BrandRowPlace {
  mark: Point | null;
  markSize: number;
  text: Point | null;
  fontSize: number;
}

export function brandRowBox(
  { mark, markSize, text, fontSize }: BrandRowPlace,
  brandName: string,
  measureText: (text: string, fontSize: number) => number,
): BrandRowBox {
  const start = mark ?? text;
  if (!start) return { top: 0, bottom: 0, left: 0, right: 0 };
  return {
    top: mark ? mark.y : start.y - fontSize / 2,
    bottom: mark ? mark.y + markSize : start.y + fontSize / 2,
    left: start.x,
    right: text ? text.x + measureText(brandName, fontSize) : start.x + markSize,
  };
}

/** Whether the brand row lies over the video. The row is in a corner, so on a wide frame it may be beside the video. */
export function brandRowOverVideo(
  layout: string,
  options: TextOverVideoOptions,
  playRes: PlayRes,
  box: BrandRowBox,
): boolean {
  if (!isPadLayout(layout)) return true;
  if (!padTextOverVideo(layout, options, playRes, [box])) return false;
  const across = padVideoAcross(layout, playRes, videoOptions(layout, options, playRes));
  return across !== null && mostlyInside(box.left, box.right, across.left, across.right);
}
