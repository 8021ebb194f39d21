import type { Box } from '#geometry/crop-framing.ts';
import {
  blurAsFilm,
  blurReach,
  createSurface,
  fitSurface,
  type Surface,
} from '#ui/features/stage/picture/draw-plan.ts';

/** Stronger blurs are computed on a smaller copy. */
const WIDEST_SIGMA_PX = 4;

/** Returns a function that blurs a box of the drawn picture. Edges are mirrored, as in the export's filter. */
export function createMosaicPainter() {
  const [cell, tile, around, out] = [createSurface(), createSurface(), createSurface(), createSurface()];

  return function drawBlurLayer(target: Surface, { x, y, w, h }: Box, sigma: number): void {
    const scale = Math.min(1, WIDEST_SIGMA_PX / sigma);
    const [width, height] = [Math.max(1, Math.round(w * scale)), Math.max(1, Math.round(h * scale))];
    const blurPx = (sigma * width) / w;
    fitSurface(cell, width, height);
    cell.imageSmoothingQuality = 'high';
    cell.drawImage(target.canvas, x, y, w, h, 0, 0, width, height);

    fitSurface(tile, 2 * width, 2 * height);
    for (const across of [1, -1]) {
      for (const down of [1, -1]) {
        tile.setTransform(across, 0, 0, down, (1 - across) * width, (1 - down) * height);
        tile.drawImage(cell.canvas, 0, 0);
      }
    }
    const pad = blurReach(blurPx) + 1;
    fitSurface(around, width + 2 * pad, height + 2 * pad);
    around.setTransform(1, 0, 0, 1, pad, pad);
    around.fillStyle = around.createPattern(tile.canvas, 'repeat')!;
    around.fillRect(-pad, -pad, width + 2 * pad, height + 2 * pad);

    // Includes a border of one pixel, which is needed when scaling the edges.
    fitSurface(out, width + 2, height + 2);
    blurAsFilm(out, around.canvas, pad - 1, blurPx);
    target.imageSmoothingQuality = 'low';
    target.drawImage(out.canvas, 1, 1, width, height, x, y, w, h);
  };
}
