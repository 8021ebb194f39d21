// What of a clip's own texts a new element has to keep clear of.
import type { Box } from '#geometry/crop-framing.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { StageTextRects } from '#subtitles/stage/stage-text-rects.ts';

/** Captions that lie farther apart are avoided one by one. */
const MAX_CAPTION_BAND = 0.4;

/** The title and the captions, as shares of the frame. None while the answer is about another shape of frame. */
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
