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
  storedRect,
  turnedRect,
} from '#ui/features/stage/live-stage.ts';
import { mapOf } from '#ui/features/stage/stage-document.ts';

/** `band` is in shares of the stored picture. A layout that shows the source twice may show it twice. */
function sourceRectOnFrame(band: Box, natural: Size, scene: StageScene, parts = scene.plan.parts): Box[] {
  const { plan, turn, mirrored } = scene;
  const { width, height } = natural;
  const pixels = { x: band.x * width, y: band.y * height, w: band.w * width, h: band.h * height };
  const shown = turnedRect(pixels, turn, natural);
  const left = mirrored ? shownSize(natural, turn).width - shown.x - shown.w : shown.x;
  return parts.flatMap(({ source, dest }) => {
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

/** Boxes have three decimals. */
const ROUNDED = 0.002;

/** What ends where the shown part of the source does may go on behind that edge. */
function reach(at: number, length: number, edge: number, room: number, whole: number): [number, number] {
  const slack = ROUNDED * room;
  const from = at - edge < slack ? 0 : at;
  return [from, (edge + room - at - length < slack ? whole : at + length) - from];
}

/** The bands of the source that a box over the video may be made for, from this moment on. */
export function bandsUnder(box: Box, from: number, natural: Size, payload: RenderPayload): Box[] {
  const map = mapOf(payload);
  const index = map.spans.findIndex(({ outputStart }) => roundSeconds(outputStart) === from);
  if (index < 0) return [];
  const { plan, turn, mirrored } = stageSceneAt(payload, map, index, natural, filmSize(payload));
  const { width, height } = plan.frame;
  const whole = shownSize(natural, turn);
  return plan.parts.flatMap(({ source, dest }) => {
    const [scaleX, scaleY] = [source.w / dest.w, source.h / dest.h];
    const seen = {
      x: source.x + (box.x * width - dest.x) * scaleX,
      y: source.y + (box.y * height - dest.y) * scaleY,
      w: box.w * width * scaleX,
      h: box.h * height * scaleY,
    };
    const [x, w] = reach(seen.x, seen.w, source.x, source.w, whole.width);
    const [y, h] = reach(seen.y, seen.h, source.y, source.h, whole.height);
    return [{ x, y, w, h }, seen].map((shown) => {
      const stored = storedRect(shown, whole, turn, mirrored);
      return {
        x: stored.x / natural.width,
        y: stored.y / natural.height,
        w: stored.w / natural.width,
        h: stored.h / natural.height,
      };
    });
  });
}

/** Cuts that follow each other and show the band in one place share a piece. */
export function coverPieces(band: Box, natural: Size, payload: RenderPayload): (LayerSpan & Box)[] {
  const pieces: { box: Box; span: LayerSpan }[] = [];
  const map = mapOf(payload);
  for (const [index, { outputStart, outputEnd }] of map.spans.entries()) {
    const [from, to] = [roundSeconds(outputStart), roundSeconds(outputEnd)];
    const scene = stageSceneAt(payload, map, index, natural, filmSize(payload));
    for (const box of sourceRectOnFrame(band, natural, scene)) {
      const before = pieces.find((piece) => piece.span.to === from && same(piece.box, box));
      if (before) before.span.to = to;
      else pieces.push({ box, span: { from, to } });
    }
  }
  return pieces.map(({ box, span }) => ({ ...span, ...box }));
}

const TOLERANCE = 1e-6;
const LEAST_SIDE = 0.005;

/** The larger stretch of `from` … `to` beside a cover; the first on a tie. */
function beside(from: number, to: number, coverFrom: number, coverTo: number): [number, number] {
  return coverFrom - from >= to - coverTo ? [from, coverFrom - from] : [coverTo, to - coverTo];
}

/** What stays in sight of a rectangle. Null also where the rest wouldn't be one rectangle. */
function uncoveredRect(rect: Box, covers: readonly Box[]): Box | null {
  let { x, y, w, h } = rect;
  for (const cover of covers) {
    const [right, bottom] = [cover.x + cover.w, cover.y + cover.h];
    const across = Math.min(x + w, right) - Math.max(x, cover.x);
    const down = Math.min(y + h, bottom) - Math.max(y, cover.y);
    if (across <= TOLERANCE || down <= TOLERANCE) continue;
    if (across >= w - TOLERANCE) [y, h] = beside(y, y + h, cover.y, bottom);
    else if (down >= h - TOLERANCE) [x, w] = beside(x, x + w, cover.x, right);
    else return null;
  }
  if (w <= LEAST_SIDE || h <= LEAST_SIDE) return null;
  return { x: roundTo(x, 4), y: roundTo(y, 4), w: roundTo(w, 4), h: roundTo(h, 4) };
}

/** A blurred background shows the band once more, enlarged: the part of it that the video leaves in sight. */
export function bandInBackground(band: Box, natural: Size, payload: RenderPayload): Box | null {
  const scene = stageSceneAt(payload, mapOf(payload), 0, natural, filmSize(payload));
  const { base, frame, parts } = scene.plan;
  if (base.kind !== 'blur') return null;
  const { width, height } = frame;
  const behind = { source: base.source, dest: { x: 0, y: 0, w: width, h: height } };
  const [shown] = sourceRectOnFrame(band, natural, scene, [behind]);
  const covers = parts.map(({ dest: { x, y, w, h } }) => ({
    x: x / width,
    y: y / height,
    w: w / width,
    h: h / height,
  }));
  return shown ? uncoveredRect(shown, covers) : null;
}
