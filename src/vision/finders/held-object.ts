/**
 * Interprets the boxes of moving areas: whether they are one held object, where it usually is, and when it is out of
 * sight.
 */

import type { SourceSeconds } from '#shared/clocks.ts';
import { growingMedian, median, roundTo } from '#shared/numbers.ts';
import { type FaceTimes, MOTION_FPS, type ObjectBox } from './motion-map.ts';
import type { ProductBox, ProductFinding, Span } from './requests.ts';

const SHOWN_SHARE = 0.3;
const AWAY_MIN_SECONDS = 2;
/** A box is held up to the camera when it is larger than usual by more than this factor. */
const HELD_GROWTH = 1.5;
const HELD_MIN_SECONDS = 1;
/**
 * A place counts as new when it is farther away than this share of the frame, for longer than the hold time, and the
 * previous place had lasted long enough.
 */
const PLACE_SHIFT = 0.1;
const PLACE_HOLD_SECONDS = 1.5;
const PLACE_MIN_SECONDS = 3;
const MAX_PLACES = 4;
/** An area whose movement correlates this strongly with a face is the person's body. */
const WITH_FACE_CORR = 0.6;
const WITH_FACE_SPREAD = 0.04;
const MIN_FACE_PAIRS = 10;
const MIN_SIDE = 0.05;

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;

const middleOf = ({ x, y, w, h }: ObjectBox) => ({ cx: x + w / 2, cy: y + h / 2 });

const centreOf = (boxes: readonly ObjectBox[]) => ({
  cx: median(boxes.map((box) => middleOf(box).cx)),
  cy: median(boxes.map((box) => middleOf(box).cy)),
});

function growingCentre(boxes: readonly ObjectBox[]) {
  const [across, down] = [growingMedian(), growingMedian()];
  const add = (box: ObjectBox) => {
    const { cx, cy } = middleOf(box);
    across.add(cx);
    down.add(cy);
  };
  boxes.forEach(add);
  return { add, centre: () => ({ cx: across.median(), cy: down.median() }) };
}

function productSummary(boxes: readonly ObjectBox[]): ProductBox {
  const { cx, cy } = centreOf(boxes);
  const side = (key: 'w' | 'h') => roundTo(Math.max(MIN_SIDE, median(boxes.map((box) => box[key]))), 3);
  return { cx: roundTo(cx, 3), cy: roundTo(cy, 3), w: side('w'), h: side('h') };
}

function followsFace(boxes: readonly ObjectBox[], faces: FaceTimes): boolean {
  const pairs = boxes.flatMap(({ t, x, w }) => {
    const row = faces.nearest(t);
    return row && Math.abs(row[0] - t) < 0.5 ? { box: x + w / 2, face: row[1] } : [];
  });
  if (pairs.length < MIN_FACE_PAIRS) return false;
  const deviations = (key: 'box' | 'face') => {
    const middle = mean(pairs.map((pair) => pair[key]));
    return pairs.map((pair) => pair[key] - middle);
  };
  const covariance = (one: number[], other: number[]) => mean(one.map((value, at) => value * other[at]!));
  const [box, face] = [deviations('box'), deviations('face')];
  const spread = Math.sqrt(covariance(face, face));
  const corr = covariance(box, face) / (spread * Math.sqrt(covariance(box, box)));
  return spread > WITH_FACE_SPREAD && corr > WITH_FACE_CORR;
}

/** Returns places that follow one another without gaps and cover the whole range. */
function productPlaces(boxes: readonly ObjectBox[], range: Span): ProductFinding['places'] {
  const starts = [0];
  let suspect: number | null = null;
  let before = growingCentre([]);
  for (const [at, { t }] of boxes.entries()) {
    if (at > 0) before.add(boxes[at - 1]!);
    if (t - boxes[starts.at(-1)!]!.t <= PLACE_MIN_SECONDS) continue;
    const place = before.centre();
    const near = boxes.slice(Math.max(0, at - MOTION_FPS), at + MOTION_FPS + 1);
    const here = centreOf(near.filter((box) => Math.abs(box.t - t) <= 1));
    const isOff = Math.max(Math.abs(here.cx - place.cx), Math.abs(here.cy - place.cy)) > PLACE_SHIFT;
    suspect = isOff ? (suspect ?? at) : null;
    if (suspect === null || t - boxes[suspect]!.t <= PLACE_HOLD_SECONDS) continue;
    starts.push(suspect);
    before = growingCentre(boxes.slice(suspect, at));
    suspect = null;
  }
  return starts.map((start, index) => {
    const end = starts[index + 1];
    return {
      from: roundTo(index === 0 ? range.from : boxes[start]!.t, 3),
      to: roundTo(end === undefined ? range.to : boxes[end]!.t, 3),
      ...productSummary(boxes.slice(start, end)),
    };
  });
}

/** Returns the ranges of frames for which `holds` is true, if they are longer than the given seconds. */
function spansOf(holds: readonly boolean[], times: readonly SourceSeconds[], longerThan: number): Span[] {
  const spans: Span[] = [];
  for (const [at, t] of times.entries()) {
    if (!holds[at]) continue;
    const to = roundTo(t + 1 / MOTION_FPS, 3);
    if (holds[at - 1]) spans.at(-1)!.to = to;
    else spans.push({ from: t, to });
  }
  return spans.filter(({ from, to }) => roundTo(to - from, 3) > longerThan);
}

/** `frames` has a box or null for each of `times`. */
export function productFind(
  frames: readonly (ObjectBox | null)[],
  times: readonly SourceSeconds[],
  faces: FaceTimes,
  range: Span,
): ProductFinding {
  const boxes = frames.filter((box) => box !== null);
  const share = boxes.length / Math.max(1, frames.length);
  const shown = roundTo(share, 3);
  const declined = (reason: ProductFinding['reason']) => ({
    product: null,
    held: [],
    away: [],
    places: [],
    reason,
    shown,
  });
  if (share <= SHOWN_SHARE) return declined('few');
  if (followsFace(boxes, faces)) return declined('with-face');
  const places = productPlaces(boxes, range);
  if (places.length > MAX_PLACES) return declined('places');

  const usualArea = median(boxes.map(({ w, h }) => w * h));
  const isHeldUp = frames.map((box) => box !== null && box.w * box.h > HELD_GROWTH * usualArea);
  const isAway = frames.map((box) => box === null);
  return {
    product: productSummary(boxes),
    held: spansOf(isHeldUp, times, HELD_MIN_SECONDS),
    away: spansOf(isAway, times, AWAY_MIN_SECONDS),
    places,
    reason: null,
    shown,
  };
}
