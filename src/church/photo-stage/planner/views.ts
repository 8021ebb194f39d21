/**
 * Computes the slow movement of a picture in its cell. At both ends the picture covers the cell and every face is
 * inside. The movement is linear, so the same is true in between.
 */
import type { Box } from '#geometry/crop-framing.ts';
import type { Random } from '#layers/effects/seeded-random.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { Point } from '#shared/render/caption-types.ts';
import { outerOf } from '../kit/board.ts';
import type { StageMedia, View } from '../plan/stage-plan.ts';
import type { Look } from './arrange.ts';

/** Detected faces don't include hair and chin. This share of the face's box is added for them. */
const HEADROOM = 0.3;
const CHIN = 0.1;
/**
 * Share of the space around heads that may be cut off at the edge. Otherwise a photo might be shown whole with thin
 * stripes beside it.
 */
const HEADS_SPARE = 0.03;
/** Keeps the picture's own edge outside the cell, because it is drawn slightly blurred. */
const MIN_SCALE = 1.008;
const EDGE = 0.002;
/** Shares of the cell: how far a view pans, and how far above the middle faces stand. */
const PAN = 0.04;
const FACE_LIFT = 0.1;

export const ratioOf = (look: Look) => (look.video ?? look).width / (look.video ?? look).height;

/** Returns the share of the picture's width and height that a cell shows at scale 1. */
export function seenShare(look: Look, cellRatio: number) {
  const ratio = ratioOf(look);
  return { w: Math.min(1, cellRatio / ratio), h: Math.min(1, ratio / cellRatio) };
}

/** Returns the largest scale at which the cell still contains a box of the picture. */
const scaleFor = (box: Box, seen: { w: number; h: number }) => Math.min(seen.w / box.w, seen.h / box.h);

const fits = (box: Box | null, look: Look, cellRatio: number, spare = 0) =>
  !box || scaleFor(box, seenShare(look, cellRatio)) >= 1 - spare;

/** Enlarges a box on each side, up to the edge of the picture. */
function grown({ x, y, w, h }: Box, across: number, down: number): Box {
  const [left, top] = [Math.max(0, x - across), Math.max(0, y - down)];
  return { x: left, y: top, w: Math.min(1, x + w + across) - left, h: Math.min(1, y + h + down) - top };
}

const headsOf = ({ faces }: Look) =>
  outerOf(faces.map((face) => grown(face, HEADROOM * face.w, HEADROOM * face.h)));

/** Whether a cell can be filled without cutting off a person's head, including hair and chin. */
export const headsFit = (look: Look, cellRatio: number) =>
  fits(outerOf(look.faces), look, cellRatio) && fits(headsOf(look), look, cellRatio, HEADS_SPARE);

/** Returns a face with its hair and chin, in pixels. */
export const headAround = ({ x, y, w, h }: Box): Box => ({
  x: x - HEADROOM * w,
  y: y - HEADROOM * h,
  w: (1 + 2 * HEADROOM) * w,
  h: (1 + HEADROOM + CHIN) * h,
});

/** Limits a value to a range. Returns the middle when the range is empty. */
const within = (value: number, low: number, high: number) =>
  low > high ? (low + high) / 2 : clamp(value, low, high);

/**
 * Returns a view's centre along one axis. Each range in `stretches` is [start, length], and later ones are more
 * important.
 */
function centreOn(wanted: number, seen: number, stretches: [number, number][]): number {
  let centre = within(wanted, seen / 2 + EDGE, 1 - seen / 2 - EDGE);
  for (const [start, length] of stretches)
    centre = within(centre, start + length - seen / 2, start + seen / 2);
  return roundTo(within(centre, seen / 2, 1 - seen / 2), 5);
}

interface Move {
  /** Scale at the end of the movement, if the faces allow it. */
  zoom: number;
  /** Factor by which a transition may further enlarge the picture. */
  settle: number;
  random: Random;
}

export function viewsOf(look: Look, cellRatio: number, move: Move): Pick<StageMedia, 'fit' | 'from' | 'to'> {
  if (!headsFit(look, cellRatio)) return { fit: 'contain' };
  const seen = seenShare(look, cellRatio);
  const faces = outerOf(look.faces);
  const spare = (move.settle - 1) / 2;
  const heads = headsOf(look);
  const roomy = heads && grown(heads, spare * seen.w, spare * seen.h);
  const kept = faces && roomy ? [roomy, faces] : [];

  const floor3 = (scale: number) => Math.floor(scale * 1000) / 1000;
  const far = floor3(Math.min(MIN_SCALE, faces ? scaleFor(faces, seen) : MIN_SCALE));
  const near = Math.max(far, floor3(Math.min(move.zoom, roomy ? scaleFor(roomy, seen) : move.zoom)));
  const viewAt = (scale: number, { x, y }: Point): View => ({
    scale,
    x: centreOn(
      x,
      seen.w / scale,
      kept.map((box) => [box.x, box.w]),
    ),
    y: centreOn(
      y,
      seen.h / scale,
      kept.map((box) => [box.y, box.h]),
    ),
  });

  const subject = faces
    ? { x: faces.x + faces.w / 2, y: faces.y + faces.h / 2 + FACE_LIFT * seen.h }
    : (look.person ?? { x: 0.5, y: 0.5 });
  const to = viewAt(near, subject);
  const turn = 2 * Math.PI * move.random();
  const from = viewAt(far, {
    x: to.x + PAN * seen.w * Math.cos(turn),
    y: to.y + PAN * seen.h * Math.sin(turn),
  });
  return { fit: 'cover', from, to };
}

/** Returns where a cell shows the faces at both ends of its movement, in shares of the cell. */
export function facesInCell(
  look: Look,
  cellRatio: number,
  { fit, from, to }: Pick<StageMedia, 'fit' | 'from' | 'to'>,
): Box[] {
  const seen = seenShare(look, cellRatio);
  const views = fit === 'contain' ? [{ scale: Math.min(seen.w, seen.h), x: 0.5, y: 0.5 }] : [from!, to!];
  return views.flatMap((view) => {
    const [across, down] = [view.scale / seen.w, view.scale / seen.h];
    return look.faces.map(({ x, y, w, h }) => ({
      x: 0.5 + (x - view.x) * across,
      y: 0.5 + (y - view.y) * down,
      w: w * across,
      h: h * down,
    }));
  });
}

/** Whether no face reaches below `top`, in shares of the cell, while the photo moves as little as possible. */
export function facesStayAbove(top: number, look: Look, cellRatio: number): boolean {
  const views = viewsOf(look, cellRatio, { zoom: 1, settle: 1, random: () => 0.25 });
  return facesInCell(look, cellRatio, views).every(({ y, h }) => y + h * (1 + CHIN) <= top);
}
