/**
 * Whether text stands over the video or on the canvas around it. On a light canvas text turns dark, which would
 * make it vanish where it reaches over dark footage.
 */

import { isPadLayout, type PadVideoOptions, padVideoAcross, padVideoBand } from '#geometry/aspects.ts';
import { type Box, DEFAULT_SOURCE_ASPECT } from '#geometry/crop-framing.ts';
import { cleanVideoPlace, placeApplies, placedBox } from '#geometry/video-place.ts';
import type { CaptionRenderOptions, PlayRes, Point } from '#shared/render/caption-types.ts';

/** Pixels of the document's grid, from the top of the frame. */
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
  /** What a video card takes off the video on every side, on the document's grid. */
  cardInset?: number;
};

const sourceAspectOf = ({ title, sourceAspectRatio }: TextOverVideoOptions) =>
  title?.sourceAspectRatio || sourceAspectRatio;

/** The box of a video that isn't where a layout with margins puts it; null when it is. */
function placedForText(layout: string, options: TextOverVideoOptions, playRes: PlayRes): Box | null {
  const { videoPlace, videoCard, dualFrame, placeAspect, squareRoom } = options;
  if (!isPadLayout(layout)) return null;
  // Two pictures one above the other leave nothing of the canvas.
  if (dualFrame) return { x: 0, y: 0, w: playRes.x, h: playRes.y };
  const place = cleanVideoPlace(videoPlace);
  if (!place || !placeApplies({ videoPlace, videoCard })) return null;
  const frame = { width: playRes.x, height: playRes.y };
  return placedBox(layout, frame, place, {
    sourceAspect: placeAspect || sourceAspectOf(options),
    room: squareRoom === true,
  });
}

function videoOptions(layout: string, options: TextOverVideoOptions, playRes: PlayRes): PadVideoOptions {
  return {
    sourceAspectRatio: sourceAspectOf(options),
    inset: options.cardInset,
    room: options.squareRoom === true,
    placed: placedForText(layout, options, playRes),
  };
}

/** From where to where the video reaches down the frame; null in a layout without margins. */
export function videoBandOf(layout: string, options: TextOverVideoOptions, playRes: PlayRes): TextBox | null {
  return padVideoBand(layout, playRes, videoOptions(layout, options, playRes));
}

/** Whether more than half of a stretch lies inside another. */
const mostlyInside = (from: number, to: number, start: number, end: number) =>
  to > from && Math.min(to, end) - Math.max(from, start) > (to - from) / 2;

/** Captions and titles span the frame, so only their height counts. */
export function padTextOverVideo(
  layout: string,
  options: TextOverVideoOptions,
  playRes: PlayRes,
  boxes: readonly TextBox[],
): boolean {
  const video = videoOptions(layout, options, playRes);
  // Frames of 9:16 and taller ones leave margins that hold their text, unless the whole of a high source fills them.
  const fills = layout === 'original-fit' && (video.sourceAspectRatio || DEFAULT_SOURCE_ASPECT) < 1.2;
  if (!video.placed && !fills && playRes.y * 1080 >= 1920 * playRes.x) return false;
  const band = padVideoBand(layout, playRes, video);
  return band !== null && boxes.some(({ top, bottom }) => mostlyInside(top, bottom, band.top, band.bottom));
}

/** Where the brand mark and name stand: the mark's top left corner, the name's left end and middle. */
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

/** The brand row stands in a corner: on a wide frame it may be beside the video. */
export function brandRowOverVideo(
  layout: string,
  options: TextOverVideoOptions,
  playRes: PlayRes,
  box: BrandRowBox,
): boolean {
  if (!padTextOverVideo(layout, options, playRes, [box])) return false;
  const across = padVideoAcross(layout, playRes, videoOptions(layout, options, playRes));
  return across !== null && mostlyInside(box.left, box.right, across.left, across.right);
}
