/** Draws a lined page with a spiral binding, on which the text is written line by line. */

import type { MotionKit } from '../../kit/motion-kit.ts';
import {
  appear,
  drawStroke,
  type Pair,
  paper,
  spiralRings,
  stepsFrom,
  tape,
  times,
} from '../../style/index.ts';
import { chipAt, rowsOf, type SetBox } from '../layout.ts';
import {
  bar,
  hair,
  loopAround,
  type Painter,
  put,
  putCentred,
  type RowWriter,
  ruling,
  turn,
  writeRows,
} from '../pieces.ts';

const PAPER = '#fffdf6';
const NAVY = '#1f2a44';
const BLUE_PEN = '#2b4c9b';
const RED_PEN = '#e25555';

/**
 * Returns the heights of the page's lines. Every text stands on a line, and the lines between them are evenly spaced.
 */
function ruledHeights({ U }: MotionKit, { rows, h, pt, u }: SetBox): number[] {
  const step = 70 * u;
  // Puts a line just under the letters of each row, measured from the page's top. A row with top
  // 100, line height 60 and px 50 gets its line at 156.
  const heights = rows.map((row) => Math.round(row.top + row.lh - 0.08 * row.px));
  for (const y of stepsFrom(pt - 8 * U, step, (at) => at < h - 20 * U).map(Math.round)) {
    // A filler line needs 0.6 of a step to all lines kept so far. At scale 1 that is 42, so with a
    // text line at 156 the candidates at 120 and 190 are dropped and 260 stays.
    if (heights.every((other) => Math.abs(other - y) >= 0.6 * step)) heights.push(y);
  }
  // This also removes text lines that lie too near the top or bottom. The result is not sorted:
  // text lines come first, then the fillers.
  return heights.filter((y) => y > 0.6 * pt && y < h - 16 * U);
}

function page(k: MotionKit, box: SetBox, key: string): void {
  const { U } = k;
  const { x0, y0, w, h } = box;
  paper(k, x0, y0, w, h, { color: PAPER, radius: 10, fade: 160, seed: 9 });
  k.shape(x0, y0, ruling(ruledHeights(k, box), w, 20 * U, hair(k, 2.5)), {
    color: '#b9d3ee',
    tags: appear(k, 80, 200),
  });
  k.shape(x0 + 104 * box.u, y0, bar(hair(k, 3), h), {
    color: '#ef6f6c',
    tags: appear(k, 80, 200, { fill: '30' }),
  });
  // There is about one ring per 70 units of width, but at least six: 980 units give 14, and 350
  // units give 6 instead of 5.
  spiralRings(k, x0 + 40 * U, y0, w - 80 * U, Math.max(6, Math.round(w / (70 * U))), { delay: 60 });
  // The tape is placed at and turned about the same point, so it tilts without moving away from
  // the corner.
  const [x, y] = [box.x1 - 90 * U, y0 + 44 * U];
  tape(k, x, y, 190 * U, 48 * U, { color: key, alpha: '30', delay: 200, tags: turn(x, y, -24) });
}

export const notebook: Painter = (k, _kind, box, key) => {
  const { U } = k;
  page(k, box, key);
  const written =
    (color: string): RowWriter =>
    (row, d) => {
      // Longer text takes longer to write, up to a limit. Ten characters take 420 ms, and from 16
      // characters on it is 560 ms.
      const length = Math.min(560, 160 + 26 * row.text.length);
      const wipe = k.wipe(row.x - 4 * U, row.y - 10 * U, row.w + 30 * U, row.lh + 20 * U, d, length);
      put(k, row, color, appear(k, d, 60) + wipe);
    };
  writeRows(box, 240, 200, {
    kicker: written('#8a8f99'),
    // Writes the head and then circles it in the same red. The circle starts after 300 ms, when a
    // head of up to five characters is complete. Its 2.15 π is more than a full turn, so the ends
    // overlap like a loop drawn by hand.
    head(row, d) {
      written(RED_PEN)(row, d);
      const half = row.w / 2;
      const circle = loopAround(
        [row.x + half, row.cy],
        [half + 24 * U, row.lh / 2],
        28,
        -0.6,
        2.15 * Math.PI,
      );
      drawStroke(k, circle, {
        color: RED_PEN,
        width: 7 * U,
        delay: d + 300,
        dur: 420,
        seed: 2,
        shadow: false,
      });
    },
    title: written(NAVY),
    sub: written(BLUE_PEN),
    item(row, d) {
      // The dash ends 16 units before the text and rises by 2 units, so it looks drawn rather than
      // ruled.
      const dash: Pair[] = [
        [row.x - 44 * U, row.mid],
        [row.x - 16 * U, row.mid - 2 * U],
      ];
      drawStroke(k, dash, { color: BLUE_PEN, width: 6 * U, delay: d, dur: 120, taper: false, shadow: false });
      written(BLUE_PEN)(row, d);
    },
    cta(row, d) {
      const c = chipAt(row);
      tape(k, c.cx, c.cy, c.w + 30 * U, c.h, { color: key, alpha: '20', delay: d });
      putCentred(k, row, c.cx, c.cy, NAVY, appear(k, d + 100, 200));
    },
  });

  const title = rowsOf(box, 'title').at(-1);
  if (!title) return;
  // Twenty-one points make 20 equal steps, so the first lies at the title's left edge and the last
  // at its right. The height swings between 6 units above the row's bottom and 2 below it.
  const wave = times(
    21,
    (j): Pair => [title.x + (title.w * j) / 20, title.y + title.lh + (4 * Math.sin(0.9 * j) - 2) * U],
  );
  const color = k.mixColor(key, PAPER, 0.25);
  drawStroke(k, wave, { color, width: 14 * U, delay: 700, dur: 420, seed: 5, shadow: false });
};
