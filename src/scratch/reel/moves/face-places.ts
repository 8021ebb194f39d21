/** Keeps faces inside the frame and below the title. */
import type { Box } from '#geometry/crop-framing.ts';
import { clamp } from '#shared/numbers.ts';
import type { Travel, WindowMove } from '#shared/scratch/shots.ts';
import { REEL, round3, TITLE_FLOOR } from '../reel-plan.ts';
import type { PictureSize } from '../reel-scene.ts';
import { bigBoxes } from './frame-places.ts';

/** A picture may be cropped closer by at most this factor to move a face down from under the title. */
const CLOSER_MAX = 1.5;
/** Largest share of the frame's width that a face may take after that, because close views enlarge it further. */
const FACE_WIDTH_MAX = 0.45;

const areaOf = ({ w, h }: Box) => w * h;

function around(boxes: readonly Box[]): Box {
  const [x, y] = [Math.min(...boxes.map((box) => box.x)), Math.min(...boxes.map((box) => box.y))];
  const [right, bottom] = [boxes.map(({ x, w }) => x + w), boxes.map(({ y, h }) => y + h)];
  return { x, y, w: Math.max(...right) - x, h: Math.max(...bottom) - y };
}

/**
 * Returns the part of a picture that a 9:16 frame should show: all faces, or else the largest one, below the title. It
 * may begin above the picture, with a negative `y`.
 */
export function cropFor(faces: readonly Box[], { w, h }: PictureSize): Box | undefined {
  const big = bigBoxes(faces);
  if (big.length === 0) return undefined;
  const frame = REEL.width / REEL.height;
  const whole = { w: Math.min(1, (frame * h) / w), h: Math.min(1, w / (frame * h)) };
  const group = around(big);
  const shown = group.w <= whole.w ? group : big.toSorted((one, other) => areaOf(other) - areaOf(one))[0]!;

  const room = Math.max(1, Math.min(CLOSER_MAX, (FACE_WIDTH_MAX * whole.w) / shown.w));
  const closer = clamp((TITLE_FLOOR * whole.h) / Math.max(shown.y, 0.01), 1, room);
  const size = { w: whole.w / closer, h: whole.h / closer };
  const top = Math.min((1 - size.h) / 2, shown.y - TITLE_FLOOR * size.h);
  return {
    x: round3(clamp(shown.x + (shown.w - size.w) / 2, 0, 1 - size.w)),
    y: round3(Math.min(top, 1 - size.h)),
    w: round3(size.w),
    h: round3(size.h),
  };
}

/** Returns the same movement, limited so that the faces stay below the title. */
export function belowTitle(move: WindowMove, faces: readonly Box[]): WindowMove {
  if (faces.length === 0) return move;
  const highest = Math.min(...faces.map(({ y }) => y));
  const held = (end: 0 | 1) => {
    const z = move.z[end];
    return round3(Math.max(0.5 / z, Math.min(move.cy[end], highest + (0.5 - TITLE_FLOOR) / z)));
  };
  const cy: Travel = [held(0), held(1)];
  return { ...move, cy };
}
