/** Draws a green board in a wooden frame with chalk writing. */

import { fixedText } from '#shared/numbers.ts';
import type { MotionKit } from '../../kit/motion-kit.ts';
import {
  appear,
  blur,
  clipRect,
  drawStroke,
  inkGrain,
  type Pair,
  type StrokeOptions,
  scaleKeys,
  seeded,
  speckle,
  stroke,
  times,
  woodFrame,
} from '../../style/index.ts';
import { chipAt, rowsOf, type SetBox, type SetRow } from '../layout.ts';
import { leftOf, loopAround, type Painter, put, putCentred, type RowWriter, writeRows } from '../pieces.ts';

const WHITE_CHALK = '#f4f1e8';
/**
 * Softens the edges of strokes and rings so that they look like chalk.
 */
const DUSTY = '\\blur1';
/** Thickness of the frame in units. */
const FRAME = 30;

/**
 * Paints from back to front: frame, board, smudges, specks. The frame lies outside the box by its
 * own thickness on each side, which fits into the 34 units that the look reserves. The clip keeps
 * the blurred smudges off the wood.
 */
function board(k: MotionKit, { x0, y0, x1, y1, w, h }: SetBox): void {
  const { U } = k;
  const t = FRAME * U;
  const clip = clipRect(x0, y0, x1, y1);
  woodFrame(k, x0 - t, y0 - t, w + 2 * t, h + 2 * t, t);
  k.shape(x0, y0, k.rrect(w, h, 4 * U), { color: '#21382c', tags: appear(k, 0, 160) });
  // The fixed seed gives the same smudges on each drawing. Each pass draws the width first and the
  // offset second, so an extra call would change the smudges after it.
  const rand = seeded(23);
  const smudges = times(4, (i) => {
    const width = w * (0.3 + 0.3 * rand());
    // The offset is a share of the space left over, so a smudge stays inside the board. For a draw
    // of 0.5 the width is 0.45 w, and 0.55 w is left to shift in. The lowest smudge ends at 0.86
    // h.
    return k.shiftPath(k.rrect(width, 0.16 * h, 0.08 * h), (w - width) * rand(), (0.1 + 0.2 * i) * h);
  });
  k.shape(x0, y0, smudges.join(' '), {
    color: '#e9efe6',
    tags: clip + blur(30 * U) + appear(k, 60, 300, { fill: 'E6' }),
  });
  const specks = speckle(0, 0, w, h, { count: 90, seed: 4, size: 1.6 * U });
  k.shape(x0, y0, specks, { color: '#dfe7dc', tags: clip + appear(k, 60, 300, { fill: 'C8' }) });
}

/** Draws the ledge with two sticks of chalk and an eraser. */
function ledge(k: MotionKit, { x0, x1, y1, w }: SetBox, key: string): void {
  const { U } = k;
  const t = FRAME * U;
  // The height is counted up from near the lower edge of the frame. With a thickness of 30 the
  // ledge starts 24 units below the board. The eraser starts 30 higher and is 30 high, so it
  // stands exactly on the ledge.
  const lay = (x: number, above: number, path: string, color: string, delay: number) =>
    k.shape(x, y1 + t - (6 + above) * U, path, { color, tags: appear(k, delay, 160) });
  lay(x0 - 0.6 * t, 0, k.rrect(w + 1.2 * t, 18 * U, 4 * U), '#7a4c2a', 80);
  lay(x0 + 0.12 * w, 12, k.rrect(80 * U, 14 * U, 6 * U), WHITE_CHALK, 140);
  lay(x0 + 0.24 * w, 12, k.rrect(60 * U, 14 * U, 6 * U), key, 160);
  lay(x1 - 0.26 * w, 30, k.rrect(120 * U, 30 * U, 6 * U), '#3b3f4a', 180);
  // Covers the upper 12 units of the block drawn just before, so it has to come second.
  lay(x1 - 0.26 * w, 30, k.rrect(120 * U, 12 * U, 5 * U), '#c99a63', 180);
}

/** Returns a hand-drawn box around the row's chip, slightly tilted and not quite closed. */
function boxAround({ U }: MotionKit, row: SetRow): Pair[] {
  const { x, y, w, h } = chipAt(row);
  const corners: Pair[] = [
    [x, y + 4 * U],
    [x + w, y],
    [x + w + 4 * U, y + h],
    [x - 2 * U, y + h + 2 * U],
    [x + 2 * U, y + 6 * U],
  ];
  // Each side gives six points and leaves out its end, because the next side starts there. The
  // last corner is added afterwards, which makes 25 points without duplicates.
  const sides = times(4, (side) => {
    const [[ax, ay], [bx, by]] = [corners[side]!, corners[side + 1]!];
    return times(6, (step): Pair => [ax + ((bx - ax) * step) / 6, ay + ((by - ay) * step) / 6]);
  });
  return [...sides.flat(), corners[4]!];
}

export const chalk: Painter = (k, _kind, box, key) => {
  const { U } = k;
  board(k, box);
  ledge(k, box, key);
  const soft = `\\blur${fixedText(0.8 * U, 1)}`;
  // Shadow and tags come after the spread, so the options of a call cannot replace them.
  const line = (points: Pair[], options: StrokeOptions) =>
    drawStroke(k, points, { ...options, shadow: false, tags: DUSTY });
  const chalked =
    (color: string): RowWriter =>
    (row, d) => {
      // The number of grains grows with the row: a width of 400 units gives 50 + 20 = 70. The seed
      // depends on the row's y, so rows at different heights get different grain.
      const grain = inkGrain(k, leftOf(row) - 6 * U, row.y, row.w + 12 * U, row.lh, {
        count: Math.round(row.w / (8 * U)) + 20,
        seed: 3 + Math.round(row.y),
        size: (0.55 * row.px) / (60 * U),
      });
      put(k, row, color, soft + grain + appear(k, d, 260) + scaleKeys(k, d, 96, [[260, 100]]));
    };
  writeRows(box, 220, 180, {
    kicker: chalked('#c9d6c6'),
    head(row, d) {
      chalked(key)(row, d);
      // The sweep of 2.1 π is slightly more than a full turn, so the ends of the circle overlap
      // like a line drawn by hand. Using row.x as the centre relies on the centred align of chalk.
      const circle = loopAround([row.x, row.cy], [row.w / 2 + 34 * U, row.lh / 2], 30, -1.2, 2.1 * Math.PI);
      line(circle, { color: WHITE_CHALK, width: 6 * U, delay: d + 280, dur: 480, seed: 4 });
    },
    title: chalked('#f6f3ea'),
    sub: chalked('#cfdccb'),
    item(row, d) {
      // The fill is fully transparent, so just the outline shows. The ring begins 40 units before
      // the text, inside the indent of 60.
      const ring = stroke(k, key, 3 * U) + DUSTY + appear(k, d, 200, { fill: 'FF' });
      k.shape(row.x - 40 * U, row.mid - 9 * U, k.disc(18 * U), { color: key, tags: ring });
      chalked('#f1eee5')(row, d);
    },
    cta(row, d) {
      line(boxAround(k, row), { color: key, width: 6 * U, delay: d, dur: 520, taper: false, seed: 7 });
      putCentred(k, row, row.x, row.cy, key, soft + appear(k, d + 200, 260));
    },
  });

  // This has to stay the last step, because a set without a title returns here. A title of several
  // rows is underlined at its last one.
  const title = rowsOf(box, 'title').at(-1);
  if (!title) return;
  const width = title.w;
  // Nineteen points make 18 steps, so the last point reaches the full width. The line waves by 3
  // units and climbs 6 units from start to end.
  const underline = times(
    19,
    (j): Pair => [
      leftOf(title, width) + (width * j) / 18,
      title.y + title.lh + (2 + 3 * Math.sin(0.7 * j) - j / 3) * U,
    ],
  );
  line(underline, { color: key, width: 9 * U, delay: 700, dur: 460, seed: 3 });
};
