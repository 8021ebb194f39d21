// Hides the places of the source's picture that lie under a mosaic, before the picture is framed.

import type { Box } from '#geometry/crop-framing.ts';
import { blurSigma, getHiddenGeometry } from '#layers/model/blur-geometry.ts';
import { type HiddenBox, hiddenAt, placesHidden } from '#layers/model/hidden-places.ts';
import { clamp } from '#shared/numbers.ts';
import type { Layer } from '#shared/project/project-types.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { StageSpan } from '#subtitles/stage/stage-time-map.ts';
import { createSurface, fitSurface, liftHdr } from '#ui/features/stage/picture/draw-plan.ts';
import { workSize } from '#ui/features/stage/picture/stage-plan.ts';
import type { PaintedMoment, Painter } from '#ui/places/stage-parts.ts';
import { createMosaicPainter } from './draw-mosaic.ts';

/** The film hides whole pairs of pixels, since its colours have half the resolution. */
const cornerOf = (share: number, side: number, whole: number) =>
  2 * Math.floor(clamp(share * whole, 0, Math.max(0, whole - side)) / 2);

const pixelsOf = ({ x, y, w, h }: Box, { width, height }: Size): Box => ({
  x: x * width,
  y: y * height,
  w: w * width,
  h: h * height,
});

const meet = (one: Box, other: Box) =>
  one.x < other.x + other.w &&
  other.x < one.x + one.w &&
  one.y < other.y + other.h &&
  other.y < one.y + one.h;

export function createHiddenPainter(): Painter {
  const copy = createSurface();
  const drawMosaic = createMosaicPainter();
  const known = new WeakMap<StageSpan, { layers?: readonly Layer[]; angle?: string; boxes: HiddenBox[] }>();

  function boxesOf({ payload: { layers }, map, spanIndex, scene }: PaintedMoment): HiddenBox[] {
    const span = map.spans[spanIndex]!;
    const angle = scene.otherCamera ? scene.cut.angle?.path : undefined;
    const kept = known.get(span);
    if (kept && kept.layers === layers && kept.angle === angle) return kept.boxes;
    // Mosaics know the cut as it was before its edges moved to the silence around it.
    const start = Math.max(span.sourceStart, scene.cut.sourceStartSeconds ?? 0);
    const end = Math.min(span.sourceEnd, scene.cut.sourceEndSeconds ?? Infinity);
    const boxes = placesHidden(layers, { start, end, angle });
    known.set(span, { layers, angle, boxes });
    return boxes;
  }

  return {
    picture(picture, moment) {
      const { scene, sourceSeconds } = moment;
      const { natural, drawn } = scene;
      const { base, parts } = drawn;
      const seen = [...parts.map(({ source }) => source), ...(base.kind === 'blur' ? [base.source] : [])];
      const shown = boxesOf(moment).flatMap((box) => {
        const place = hiddenAt(box, sourceSeconds);
        const isSeen = place && seen.some((part) => meet(part, pixelsOf(place, natural)));
        return isSeen ? { ...place, strength: box.strength } : [];
      });
      if (shown.length === 0) return picture;
      const { width, height } = workSize(scene);
      const scale = width / natural.width;
      fitSurface(copy, width, height);
      copy.imageSmoothingQuality = 'medium';
      // Copying a video's picture is slow, so only the part is copied that the frame shows or a mosaic blurs.
      const used = [...seen, ...shown.map((place) => pixelsOf(place, natural))];
      const [left, top] = [Math.min(...used.map(({ x }) => x)), Math.min(...used.map(({ y }) => y))];
      const right = Math.max(...used.map(({ x, w }) => x + w));
      const bottom = Math.max(...used.map(({ y, h }) => y + h));
      copy.save();
      copy.beginPath();
      copy.rect(left * scale - 2, top * scale - 2, (right - left) * scale + 4, (bottom - top) * scale + 4);
      copy.clip();
      copy.drawImage(picture, 0, 0, width, height);
      liftHdr(copy, picture, { x: 0, y: 0, w: width, h: height });
      copy.restore();
      for (const place of shown) {
        const { w, h, radius } = getHiddenGeometry(place, natural);
        const [x, y] = [cornerOf(place.x, w, natural.width), cornerOf(place.y, h, natural.height)];
        drawMosaic(
          copy,
          { x: x * scale, y: y * scale, w: w * scale, h: h * scale },
          blurSigma(radius) * scale,
        );
      }
      return copy.canvas;
    },
  };
}
