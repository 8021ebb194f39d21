// Draws the round brand mark on the stage, at the position that the core has computed for the export.
import { MARK_OPACITY } from '#render/picture/brand-row.ts';
import { mediaSrc } from '#shared/media-src.ts';
import type { Painter, StageHost } from '#ui/places/stage-parts.ts';

export function createMarkPainter({ invalidate }: StageHost): Painter {
  const picture = new Image();
  picture.onload = invalidate;
  let shownUrl = '';

  return {
    paintOnTop(getTarget, { payload, captions }) {
      if (!captions?.brandMark) return;
      const { url, places } = captions.brandMark;
      if (url !== shownUrl) {
        shownUrl = url;
        picture.src = mediaSrc(url);
      }
      const place = places[payload.layout ?? 'blur-background'];
      const { naturalWidth: width, naturalHeight: height } = picture;
      if (!place || !picture.complete || width === 0) return;

      const target = getTarget();
      const { x, y, size } = place;
      const side = Math.min(width, height);
      target.save();
      target.scale(target.canvas.width / captions.playRes.x, target.canvas.height / captions.playRes.y);
      target.beginPath();
      target.arc(x + size / 2, y + size / 2, size / 2, 0, 2 * Math.PI);
      target.clip();
      target.globalAlpha = MARK_OPACITY;
      target.imageSmoothingQuality = 'high';
      target.drawImage(picture, (width - side) / 2, (height - side) / 2, side, side, x, y, size, size);
      target.restore();
    },
  };
}
