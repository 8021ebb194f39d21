// Returns where a clip's own texts stand, so that a new element can avoid them.
import type { Box } from '#geometry/crop-framing.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { StageTextRects } from '#subtitles/stage/stage-text-rects.ts';

/** Share of the frame's height. Captions spread over more than this are avoided one by one, not as one band. */
const MAX_CAPTION_BAND = 0.4;

/**
 * Returns the boxes of title and captions as shares of the frame. Returns none while the measurement belongs to another
 * frame shape.
 */
export function stageAvoidBoxes(rects: StageTextRects | null | undefined, canvas: Size): Box[] {
  if (!rects || Math.abs(rects.playRes.x / rects.playRes.y - canvas.width / canvas.height) > 0.01) return [];
  const { x: width, y: height } = rects.playRes;
  const shares = ({ x, y, w, h }: Box) => ({ x: x / width, y: y / height, w: w / width, h: h / height });
  const captions = rects.captions.filter(({ w, h }) => w > 0 && h > 0).map(shares);
  const top = captions.reduce((least, { y }) => Math.min(least, y), 1);
  const bottom = captions.reduce((most, { y, h }) => Math.max(most, y + h), 0);
  const isBand = captions.length > 0 && bottom - top <= MAX_CAPTION_BAND;
  return [
    ...(rects.title ? [shares(rects.title)] : []),
    ...(isBand ? [{ x: 0, y: top, w: 1, h: bottom - top }] : captions),
  ];
}
