// Blurs or dims the background behind a person on the stage. As in the export, the changed background is drawn over the
// original picture.

import {
  blurPlane,
  blurSigma,
  dimKeep,
  monoStrength,
  personBlurFor,
} from '#layers/person-blur/person-look.ts';
import type { Size } from '#shared/render/render-types.ts';
import { createSurface, fitSurface, liftHdr, type Surface } from '#ui/features/stage/picture/draw-plan.ts';
import { workSize } from '#ui/features/stage/picture/stage-plan.ts';
import { stageMask } from '#ui/features/stage/video/mask-state.ts';
import type { Painter, StageHost } from '#ui/places/stage-parts.ts';
import { createMaskFrames } from './mask-frames.ts';

const OPAQUE_ID = 'opaque-alpha';

/**
 * An SVG filter that makes every pixel opaque, which divides a weighted colour by its weight. Created once per page.
 */
function opaqueFilter(): string {
  if (!document.getElementById(OPAQUE_ID)) {
    const add = (parent: Element, name: string, attributes: Record<string, string> = {}) => {
      const element = document.createElementNS('http://www.w3.org/2000/svg', name);
      for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value);
      return parent.appendChild(element);
    };
    const svg = add(document.body, 'svg', { width: '0', height: '0', 'aria-hidden': 'true' });
    svg.style.position = 'absolute';
    const filter = add(svg, 'filter', { id: OPAQUE_ID, 'color-interpolation-filters': 'sRGB' });
    add(add(filter, 'feComponentTransfer'), 'feFuncA', { type: 'linear', slope: '0', intercept: '1' });
  }
  return `url(#${OPAQUE_ID})`;
}

function replace(surface: Surface, picture: CanvasImageSource, { width, height }: Size, filter = 'none') {
  fitSurface(surface, width, height);
  surface.clearRect(0, 0, width, height);
  surface.imageSmoothingQuality = 'medium';
  surface.filter = filter;
  surface.drawImage(picture, 0, 0, width, height);
  surface.filter = 'none';
  return surface;
}

function keepWhere(surface: Surface, weight: OffscreenCanvas): HTMLCanvasElement {
  const { canvas } = surface;
  surface.globalCompositeOperation = 'destination-in';
  surface.drawImage(weight, 0, 0, canvas.width, canvas.height);
  surface.globalCompositeOperation = 'source-over';
  return canvas;
}

export function createPersonPainter({ invalidate }: StageHost): Painter {
  const masks = createMaskFrames(invalidate);
  let { searches } = stageMask.get();
  const unsubscribe = stageMask.subscribe(() => {
    if (searches === stageMask.get().searches) return;
    ({ searches } = stageMask.get());
    masks.askAgain();
  });
  const [small, blur, background, out] = [createSurface(), createSurface(), createSurface(), createSurface()];

  /** Blurs the background without the person, whose colours would otherwise form a halo. */
  const blurred = (picture: CanvasImageSource, weight: OffscreenCanvas, amount: number) => {
    const plane = blurPlane(weight);
    const weighted = keepWhere(replace(small, picture, plane), weight);
    replace(blur, weighted, plane, `blur(${blurSigma(amount, plane)}px) ${opaqueFilter()}`);
    return keepWhere(replace(background, blur.canvas, weight), weight);
  };

  return {
    picture(picture, { payload, scene, sourceSeconds, map, spanIndex }) {
      const look = scene.otherCamera ? null : personBlurFor(payload.personBlur, scene.cut.personBlur);
      const { id: cutId, sourceStartSeconds = 0, sourceEndSeconds = 0 } = scene.cut;
      const { sourceStart, sourceEnd } = map.spans[spanIndex]!;
      // The film may show more of the source than the cut in the editor, since pauses are trimmed to an even length.
      const [start, end] = [Math.min(sourceStart, sourceStartSeconds), Math.max(sourceEnd, sourceEndSeconds)];
      const weight = look && masks.at(payload, { start, end, cutId }, sourceSeconds);
      stageMask.set({ maskMissing: weight === 'missing' });
      if (!look || !weight || weight === 'missing') return picture;

      const size = workSize(scene);
      const { canvas } = replace(out, picture, size);
      liftHdr(out, picture, { x: 0, y: 0, w: size.width, h: size.height });
      const { mode, amount } = look;
      let layer: CanvasImageSource = weight;
      if (mode === 'blur') layer = blurred(canvas, weight, amount);
      if (mode === 'mono')
        layer = keepWhere(replace(background, canvas, size, `grayscale(${monoStrength(amount)})`), weight);
      // The mask itself is black, so it can be drawn to dim the background.
      out.globalAlpha = mode === 'dim' ? 1 - dimKeep(amount) : 1;
      out.drawImage(layer, 0, 0, size.width, size.height);
      out.globalAlpha = 1;
      return canvas;
    },
    end() {
      unsubscribe();
      stageMask.set({ maskMissing: false });
    },
  };
}
