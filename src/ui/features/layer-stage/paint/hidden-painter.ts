// Hides the places of the source's picture that lie under a mosaic, before the picture is framed.
import { blurSigma, getHiddenGeometry } from '#layers/model/blur-geometry.ts';
import { type HiddenBox, hiddenAt, placesHidden } from '#layers/model/hidden-places.ts';
import { clamp } from '#shared/numbers.ts';
import type { Layer } from '#shared/project/project-types.ts';
import type { StageSpan } from '#subtitles/stage/stage-time-map.ts';
import { createSurface, fitSurface } from '#ui/features/stage/picture/draw-plan.ts';
import { workSize } from '#ui/features/stage/picture/stage-plan.ts';
import type { PaintedMoment, Painter } from '#ui/places/stage-parts.ts';
import { createMosaicPainter } from './draw-mosaic.ts';

/** The film hides whole pairs of pixels, since its colours have half the resolution. */
const cornerOf = (share: number, side: number, whole: number) =>
  2 * Math.floor(clamp(share * whole, 0, Math.max(0, whole - side)) / 2);

export function createHiddenPainter(): Painter {
  const copy = createSurface();
  const drawMosaic = createMosaicPainter();
  const known = new WeakMap<StageSpan, { layers?: readonly Layer[]; angle?: string; boxes: HiddenBox[] }>();

  function boxesOf({ payload: { layers }, map, spanIndex, scene }: PaintedMoment): HiddenBox[] {
    const span = map.spans[spanIndex]!;
    const angle = scene.otherCamera ? scene.cut.angle?.path : undefined;
    const kept = known.get(span);
    if (kept && kept.layers === layers && kept.angle === angle) return kept.boxes;
    const { sourceStart: start, sourceEnd: end } = span;
    const boxes = placesHidden(layers, { start, end, angle });
    known.set(span, { layers, angle, boxes });
    return boxes;
  }

  return {
    picture(picture, moment) {
      const { scene, sourceSeconds } = moment;
      const shown = boxesOf(moment).flatMap((box) => {
        const place = hiddenAt(box, sourceSeconds);
        return place ? { ...place, strength: box.strength } : [];
      });
      if (shown.length === 0) return picture;
      const { natural } = scene;
      const { width, height } = workSize(scene);
      const scale = width / natural.width;
      fitSurface(copy, width, height);
      copy.imageSmoothingQuality = 'medium';
      copy.drawImage(picture, 0, 0, width, height);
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
