/**
 * Finds moving areas other than faces in a source: a held object moves with the hands, while the face stays in place.
 */

import { type Box, DEFAULT_SOURCE_ASPECT } from '#geometry/crop-framing.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { decimalText, roundTo } from '#shared/numbers.ts';

const GRID_W = 64;
const GRID_H = 36;
export const MOTION_FRAME_BYTES = GRID_W * GRID_H;
export const MOTION_FPS = 4;
/** This many frames before and after each one are added to it. */
const STACK = 2;
/** A cell counts as moving when the sum of its differences is above this value. */
const MOVE_MIN = 40;
/** The area around a face is ignored by this factor, because hair, mouth and nodding belong to the face. */
const FACE_GROW = 1.6;
/** Seconds. Face rows this close in time are from the same frame, which shows several people. */
const FACE_SAME_TIME = 0.13;
const BLOB_MIN = 20;
/** An area that begins lower than this is a gesture at the bottom edge. */
const SHOWN_TOP = 0.65;

export type FaceRow = readonly [t: SourceSeconds, cx: number, cy: number, h: number];
export type ObjectBox = Box & { t: SourceSeconds };

/** Each frame of ffmpeg's output is the difference between two samples. */
export const motionArgs = (path: string, from: SourceSeconds, to: SourceSeconds) => [
  ...[
    '-v',
    'error',
    '-ss',
    decimalText(roundTo(from, 3)),
    '-t',
    decimalText(roundTo(Math.max(0.5, to - from), 3)),
  ],
  ...['-i', path, '-map', '0:v:0'],
  ...['-vf', `fps=${MOTION_FPS},scale=${GRID_W}:${GRID_H},format=gray,tblend=all_mode=difference`],
  ...['-f', 'rawvideo', '-pix_fmt', 'gray', '-'],
];

export const motionTimes = (frames: Uint8Array, from: SourceSeconds): SourceSeconds[] =>
  Array.from({ length: Math.floor(frames.length / MOTION_FRAME_BYTES) }, (_, index) =>
    roundTo(from + (index + 1) / MOTION_FPS, 3),
  );

export type FaceTimes = ReturnType<typeof faceTimes>;

/**
 * Finds face rows by their time. It is optimised, because a long clip has thousands of rows and every frame is looked
 * up.
 */
export function faceTimes(rows: readonly FaceRow[]) {
  const sorted = rows.toSorted((one, other) => one[0] - other[0]);
  /** Returns the index of the first row at or after a moment. */
  const placeOf = (t: SourceSeconds) => {
    let [from, to] = [0, sorted.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      if (sorted[middle]![0] < t) from = middle + 1;
      else to = middle;
    }
    return from;
  };
  return {
    /** Returns the first row of the nearest sample. */
    nearest(t: SourceSeconds): FaceRow | undefined {
      const place = placeOf(t);
      const after = sorted[place];
      const last = sorted[place - 1];
      if (!last || (after && after[0] - t < t - last[0])) return after;
      return sorted[placeOf(last[0])];
    },
    within(from: SourceSeconds, to: SourceSeconds): FaceRow[] {
      const found: FaceRow[] = [];
      for (let place = placeOf(from); place < sorted.length && sorted[place]![0] <= to; place += 1)
        found.push(sorted[place]!);
      return found;
    },
  };
}

function stackAt(frames: Uint8Array, index: number): Uint16Array {
  const stack = new Uint16Array(MOTION_FRAME_BYTES);
  const last = Math.min(index + STACK, Math.floor(frames.length / MOTION_FRAME_BYTES) - 1);
  for (let frame = Math.max(0, index - STACK); frame <= last; frame += 1)
    for (let cell = 0; cell < MOTION_FRAME_BYTES; cell += 1)
      stack[cell]! += frames[frame * MOTION_FRAME_BYTES + cell]!;
  return stack;
}

function removeFaces(stack: Uint16Array, faces: FaceTimes, t: SourceSeconds, aspect: number): void {
  const reach = Math.abs((faces.nearest(t)?.[0] ?? t) - t) + FACE_SAME_TIME;
  const cellsOf = (centre: number, size: number, count: number) => [
    Math.max(0, Math.floor((centre - size / 2) * count)),
    Math.min(count, Math.ceil((centre + size / 2) * count)),
  ];
  for (const [, cx, cy, h] of faces.within(t - reach, t + reach)) {
    const [left, right] = cellsOf(cx, (h / aspect) * FACE_GROW, GRID_W);
    const [top, bottom] = cellsOf(cy, h * FACE_GROW, GRID_H);
    for (let y = top!; y < bottom! && left! < right!; y += 1)
      stack.fill(0, y * GRID_W + left!, y * GRID_W + right!);
  }
}

/** Removes the connected area around a cell from the stack, and returns it. */
function takeBlob(stack: Uint16Array, first: number) {
  const blob = { area: 0, mass: 0, x0: GRID_W, x1: 0, y0: GRID_H, y1: 0 };
  const open: number[] = [];
  const take = (cell: number) => {
    if (stack[cell]! <= MOVE_MIN) return;
    blob.area += 1;
    blob.mass += stack[cell]!;
    stack[cell] = 0;
    open.push(cell);
  };
  take(first);
  for (const cell of open) {
    const x = cell % GRID_W;
    const y = (cell - x) / GRID_W;
    blob.x0 = Math.min(blob.x0, x);
    blob.x1 = Math.max(blob.x1, x);
    blob.y0 = Math.min(blob.y0, y);
    blob.y1 = Math.max(blob.y1, y);
    for (let row = Math.max(0, y - 1); row <= Math.min(GRID_H - 1, y + 1); row += 1)
      for (let column = Math.max(0, x - 1); column <= Math.min(GRID_W - 1, x + 1); column += 1)
        take(row * GRID_W + column);
  }
  return blob;
}

/** Returns the place of the object in one frame of `motionArgs`, or null while it isn't visible. */
export function productBox(
  frames: Uint8Array,
  index: number,
  t: SourceSeconds,
  faces: FaceTimes,
  aspect = DEFAULT_SOURCE_ASPECT,
): ObjectBox | null {
  const stack = stackAt(frames, index);
  removeFaces(stack, faces, t, aspect);
  let heaviest: ReturnType<typeof takeBlob> | null = null;
  for (let cell = 0; cell < stack.length; cell += 1) {
    if (stack[cell]! <= MOVE_MIN) continue;
    const blob = takeBlob(stack, cell);
    if (blob.area >= BLOB_MIN && blob.mass > (heaviest?.mass ?? 0)) heaviest = blob;
  }
  if (!heaviest || heaviest.y0 / GRID_H > SHOWN_TOP) return null;
  const { x0, x1, y0, y1 } = heaviest;
  const share = (cells: number, count: number) => roundTo(cells / count, 3);
  return {
    t,
    x: share(x0, GRID_W),
    y: share(y0, GRID_H),
    w: share(x1 - x0 + 1, GRID_W),
    h: share(y1 - y0 + 1, GRID_H),
  };
}
