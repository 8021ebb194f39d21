// Draws pictures, videos and mosaics on the stage, in the same order and at the same pixels as the export.
import type { Box } from '#geometry/crop-framing.ts';
import { blurSigma, getBlurGeometry } from '#layers/model/blur-geometry.ts';
import { layersOnFrame } from '#layers/model/hidden-places.ts';
import { type ImageMotion, imageMotionAt, mostHeight } from '#layers/model/image-motion.ts';
import { isLayerOn } from '#layers/model/layers-at-moment.ts';
import { fillsFrame, isAssLayer } from '#shared/project/layers/layer-kinds.ts';
import type { ImageLayer, VideoLayer } from '#shared/project/project-types.ts';
import type { Size } from '#shared/render/render-types.ts';
import { filmLayers, pictureRatios } from '#ui/editor/layers/shown-layers.ts';
import { createSurface, fitSurface, liftHdr, type Surface } from '#ui/features/stage/picture/draw-plan.ts';
import { documentSecond } from '#ui/features/stage/picture/stage-document.ts';
import { filmSize } from '#ui/features/stage/picture/stage-plan.ts';
import { isHdrVideo } from '#ui/kit/films/hdr-video.ts';
import type { Painter, StageHost } from '#ui/places/stage-parts.ts';
import { createMosaicPainter } from './draw-mosaic.ts';
import { createLayerPictures, hasFile, type LayerPicture } from './layer-pictures.ts';

/** A layer's file is opened this long before the layer appears, and closed this long after. */
const NEAR_SECONDS = 2;

/** The export places pictures on even pixels, because its colour channels have half the resolution. */
const even = (value: number) => 2 * Math.floor(value / 2);

/** The place of a picture without animation, in pixels of the exported video. */
function restingBox(layer: ImageLayer | VideoLayer, picture: Size, { width, height }: Size): Box {
  if (layer.fill) return { x: 0, y: 0, w: width, h: height };
  const w = Math.max(2, Math.round(layer.w * width));
  const whole = Math.max(2, Math.round((w * picture.height) / picture.width));
  const h =
    'round' in layer ? w : Math.min(whole, mostHeight('anim' in layer ? layer.anim : undefined, height));
  return { x: Math.round(layer.x * width), y: Math.round(layer.y * height), w, h };
}

/** The place during an animation before rotation, rounded like the export's filters. */
function movedBox({ x, y, w, h }: Box, { dx, dy, scale, angle }: ImageMotion): Box {
  const width = scale === 1 ? w : Math.max(2, even(w * scale));
  const height = scale === 1 ? h : Math.max(2, 2 * Math.round((width * h) / w / 2));
  // A rotating picture is drawn in the square that surrounds it.
  const side = Math.round(Math.hypot(w, h));
  const [outerW, outerH] = angle === 0 ? [width, height] : [side, side];
  const restH = angle === 0 ? (height * w) / width : Math.sqrt(side ** 2 - w ** 2);
  return {
    x: even(x + dx * w + (w - outerW) / 2) + (outerW - width) / 2,
    y: even(y + dy * w + (restH - outerH) / 2) + (outerH - height) / 2,
    w: width,
    h: height,
  };
}

function drawCovering(target: Surface, { image, width, height }: LayerPicture, { x, y, w, h }: Box): void {
  const scale = Math.min(width / w, height / h);
  target.drawImage(
    image,
    (width - w * scale) / 2,
    (height - h * scale) / 2,
    w * scale,
    h * scale,
    x,
    y,
    w,
    h,
  );
}

export function createLayerPainter({ invalidate }: StageHost): Painter {
  const pictures = createLayerPictures(invalidate);
  const drawBlurLayer = createMosaicPainter();
  /**
   * Caches photos at the size in which they are shown, because scaling them down is slow. Also contains the brightened
   * picture of each HDR video.
   */
  const shrunk = new WeakMap<CanvasImageSource, { surface: Surface; width: number }>();

  const atWidth = (picture: LayerPicture, wanted: number): LayerPicture => {
    const { image } = picture;
    const width = Math.min(Math.ceil(wanted), picture.width);
    const isHdr = isHdrVideo(image);
    if (!isHdr && (!(image instanceof HTMLImageElement) || width === picture.width)) return picture;
    const height = Math.max(1, Math.round((width * picture.height) / picture.width));
    const kept = shrunk.get(image) ?? { surface: createSurface(), width: 0 };
    const { surface } = kept;
    if (kept.width !== width || isHdr) {
      fitSurface(surface, width, height);
      surface.imageSmoothingQuality = 'high';
      surface.drawImage(image, 0, 0, width, height);
      liftHdr(surface, image, { x: 0, y: 0, w: width, h: height });
      shrunk.set(image, { surface, width });
    }
    return { image: surface.canvas, width, height };
  };

  const drawPicture = (
    target: Surface,
    layer: ImageLayer | VideoLayer,
    whole: LayerPicture,
    since: number,
    film: Size,
  ) => {
    const { anim, flip, round }: Partial<ImageLayer> = layer.kind === 'image' ? layer : {};
    const rest = restingBox(layer, whole, film);
    const motion = imageMotionAt(anim, since);
    const { x, y, w, h } = movedBox(rest, motion);
    const [across, down] = [target.canvas.width / film.width, target.canvas.height / film.height];
    const picture = atWidth(whole, Math.max(rest.w, (rest.h * whole.width) / whole.height) * across);
    target.save();
    target.scale(across, down);
    target.translate(x + w / 2, y + h / 2);
    target.rotate(motion.angle);
    if (flip) target.scale(-1, 1);
    if (round && !layer.fill) {
      target.beginPath();
      target.arc(0, 0, w / 2, 0, 2 * Math.PI);
      target.clip();
    }
    target.globalAlpha = layer.opacity ?? 1;
    target.imageSmoothingQuality = 'medium';
    const box = { x: -w / 2, y: -h / 2, w, h };
    if (round || layer.fill) drawCovering(target, picture, box);
    else {
      const isCut = rest.h === mostHeight(anim, film.height);
      const shown = isCut ? (picture.width * rest.h) / rest.w : picture.height;
      target.drawImage(picture.image, 0, 0, picture.width, shown, box.x, box.y, w, h);
    }
    target.restore();
  };

  return {
    paint(target, { payload, captions, map, spanIndex, sourceSeconds, playing }) {
      const layers = layersOnFrame(filmLayers(payload.layers, captions));
      const second = documentSecond(captions, spanIndex, sourceSeconds);
      if (second === null) return;
      const near = layers.filter(
        ({ from, to }) => from - NEAR_SECONDS <= second && second <= to + NEAR_SECONDS,
      );
      pictures.keepOnly(near.filter(hasFile));
      const film = filmSize(payload);

      for (const layer of [...near.filter(fillsFrame), ...near.filter((each) => !fillsFrame(each))]) {
        if (isAssLayer(layer)) continue;
        const isOn = isLayerOn(layer, second);
        if (layer.kind === 'blur') {
          if (!isOn) continue;
          const { cropX, cropY, cropW, cropH, radius } = getBlurGeometry(layer, film.width, film.height);
          const scale = target.canvas.width / film.width;
          const box = { x: even(cropX) * scale, y: even(cropY) * scale, w: cropW * scale, h: cropH * scale };
          drawBlurLayer(target, box, blurSigma(radius) * scale);
          continue;
        }
        // A video that isn't visible yet waits at its start.
        const since = isOn ? Math.max(0, second - layer.from) : 0;
        const picture = pictures.at(layer, since, isOn && playing ? map.playbackSpeed : undefined);
        if (!picture) continue;
        pictureRatios.set({ [layer.path]: picture.height / picture.width });
        if (isOn) drawPicture(target, layer, picture, since, film);
      }
    },
    end: () => pictures.keepOnly([]),
  };
}
