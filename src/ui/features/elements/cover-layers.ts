// Where a band of the source's picture lies on the frame, cut by cut, as mosaics that cover it.
import type { Box } from '#geometry/crop-framing.ts';
import { roundTo } from '#shared/numbers.ts';
import { same } from '#shared/project/fields.ts';
import { roundSeconds } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { LayerSpan } from '#ui/editor/layer-actions.ts';
import {
  filmSize,
  type StageScene,
  shownSize,
  stageSceneAt,
  turnedRect,
} from '#ui/features/stage/live-stage.ts';
import { mapOf } from '#ui/features/stage/stage-document.ts';

/** `band` is in shares of the stored picture. A layout that shows the source twice may show it twice. */
function bandOnFrame(band: Box, natural: Size, { plan, turn, mirrored }: StageScene): Box[] {
  const { width, height } = natural;
  const pixels = { x: band.x * width, y: band.y * height, w: band.w * width, h: band.h * height };
  const shown = turnedRect(pixels, turn, natural);
  const left = mirrored ? shownSize(natural, turn).width - shown.x - shown.w : shown.x;
  return plan.parts.flatMap(({ source, dest }) => {
    const [x, y] = [Math.max(left, source.x), Math.max(shown.y, source.y)];
    const w = Math.min(left + shown.w, source.x + source.w) - x;
    const h = Math.min(shown.y + shown.h, source.y + source.h) - y;
    if (w <= 0 || h <= 0) return [];
    const [scaleX, scaleY] = [dest.w / source.w, dest.h / source.h];
    return {
      x: roundTo((dest.x + (x - source.x) * scaleX) / plan.frame.width, 3),
      y: roundTo((dest.y + (y - source.y) * scaleY) / plan.frame.height, 3),
      w: roundTo((w * scaleX) / plan.frame.width, 3),
      h: roundTo((h * scaleY) / plan.frame.height, 3),
    };
  });
}

/** Cuts that follow each other and show the band in one place share a piece. */
export function coverPieces(band: Box, natural: Size, payload: RenderPayload): (LayerSpan & Box)[] {
  const pieces: { box: Box; span: LayerSpan }[] = [];
  const map = mapOf(payload);
  for (const [index, { outputStart, outputEnd }] of map.spans.entries()) {
    const [from, to] = [roundSeconds(outputStart), roundSeconds(outputEnd)];
    const scene = stageSceneAt(payload, map, index, natural, filmSize(payload));
    for (const box of bandOnFrame(band, natural, scene)) {
      const before = pieces.find((piece) => piece.span.to === from && same(piece.box, box));
      if (before) before.span.to = to;
      else pieces.push({ box, span: { from, to } });
    }
  }
  return pieces.map(({ box, span }) => ({ ...span, ...box }));
}
