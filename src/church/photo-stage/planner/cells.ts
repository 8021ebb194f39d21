/** Divides the photo window into cells for the photos of a scene. */
import type { Box } from '#geometry/crop-framing.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { Rect } from '../plan/stage-plan.ts';
import type { Look } from './arrange.ts';
import { headsFit, ratioOf, seenShare } from './views.ts';

const GAP = 12;
/**
 * Limits for the shape of a cropped print, as width divided by height. A wide print would be small on a vertical board.
 */
const PRINT_RATIOS: Record<'upright' | 'wide', [number, number]> = {
  upright: [2 / 3, 3 / 2],
  wide: [2 / 3, 16 / 9],
};
/** Wider limits, used when a person would otherwise be cut off. */
const WHOLE_RATIOS = [0.5, 3] as const;
/** A cell that is this many times longer than wide shows little of any subject. */
const STRIP_RATIO = 2.5;

type Share = [x: number, y: number, w: number, h: number];

/** Ways to divide a window from left to right, by the number of photos. Each is also used from top to bottom. */
const DIVISIONS: Record<number, Share[][]> = {
  1: [[[0, 0, 1, 1]]],
  2: [
    [
      [0, 0, 0.5, 1],
      [0.5, 0, 0.5, 1],
    ],
  ],
  3: [
    [
      [0, 0, 0.6, 1],
      [0.6, 0, 0.4, 0.5],
      [0.6, 0.5, 0.4, 0.5],
    ],
    [
      [0, 0, 1 / 3, 1],
      [1 / 3, 0, 1 / 3, 1],
      [2 / 3, 0, 1 / 3, 1],
    ],
  ],
};

export const cellRatio = (rect: Rect, board: Size) => (rect.w * board.width) / (rect.h * board.height);

function rounded({ x, y, w, h }: Box): Rect {
  return { x: roundTo(x, 5), y: roundTo(y, 5), w: roundTo(w, 5), h: roundTo(h, 5) };
}

/** Returns the division that crops the least, and in which the fewest photos cut off people. */
export function cellsIn(window: Rect, board: Size, looks: Look[]): Rect[] {
  const [gapX, gapY] = [GAP / board.width, GAP / board.height];
  const [across, down] = [window.w + gapX, window.h + gapY];
  const choices = DIVISIONS[looks.length]!.flatMap((shares) => [
    shares,
    shares.map(([x, y, w, h]): Share => [y, x, h, w]),
  ]).map((shares) =>
    shares.map(([x, y, w, h]) =>
      rounded({ x: window.x + x * across, y: window.y + y * down, w: w * across - gapX, h: h * down - gapY }),
    ),
  );
  const worthOf = (cells: Rect[]) =>
    looks.reduce((sum, look, index) => {
      const ratio = cellRatio(cells[index]!, board);
      const { w, h } = seenShare(look, ratio);
      const isStrip = Math.max(ratio, 1 / ratio) > STRIP_RATIO;
      return sum + w * h - (isStrip ? 0.15 : 0) - (headsFit(look, ratio) ? 0 : 1);
    }, 0);
  return choices.reduce((best, cells) => (worthOf(cells) > worthOf(best) ? cells : best));
}

/** Whether every photo of a scene can fill its cell without cutting off a person. */
export function haveRoom(window: Rect, board: Size, looks: Look[]): boolean {
  const cells = cellsIn(window, board, looks);
  return looks.every((look, index) => headsFit(look, cellRatio(cells[index]!, board)));
}

/** Returns the place of a single photo in its own shape, centred in the window. Its frame has the same shape. */
export function printIn(window: Rect, board: Size, look: Look): Rect {
  const cropped = clamp(ratioOf(look), ...PRINT_RATIOS[board.width < board.height ? 'upright' : 'wide']);
  const ratio = headsFit(look, cropped) ? cropped : clamp(ratioOf(look), ...WHOLE_RATIOS);
  const shape = ratio / cellRatio(window, board);
  const [w, h] = [window.w * Math.min(1, shape), window.h * Math.min(1, 1 / shape)];
  return rounded({ x: window.x + (window.w - w) / 2, y: window.y + (window.h - h) / 2, w, h });
}
