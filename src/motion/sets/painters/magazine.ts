/** Draws a cream-coloured magazine page with a masthead, a serif title, numbered contents and a footer. */

import type { SetKind } from '../../catalogue.ts';
import type { MotionKit } from '../../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  barcodePath,
  blur,
  INK,
  speckle,
  tracking,
  unveil,
  WHITE,
} from '../../style/index.ts';
import { chipAt, rowsOf, type SetBox, type SetRow } from '../layout.ts';
import { F } from '../looks.ts';
import {
  arriving,
  bar,
  hair,
  inscribe,
  onBlack,
  type Painter,
  put,
  slideIn,
  twoDigits,
  writeRows,
} from '../pieces.ts';

const PAGE_NUMBERS: Record<SetKind, string> = {
  intro: 'P.01',
  chapter: 'P.24',
  board: 'P.03',
  outro: 'P.98',
};
const GREY = '#4b5160';

/**
 * Begins at the left padding and covers the inner width, so the rules line up with the rows.
 */
function rule(k: MotionKit, box: SetBox, y: number, thickness: number, delay: number): void {
  k.shape(box.x0 + box.pl, y, bar(box.inner, thickness), { color: INK, tags: k.growX(delay, 420) });
}

function page(k: MotionKit, box: SetBox, key: string): void {
  const { U } = k;
  const { x0, y0, w, h, u } = box;
  // Shadow, sheet and grain share this slide, which keeps the grain fixed to the paper while the
  // page moves.
  const slide = arriving(k, -50, 0, 420);
  const sheet = k.rrect(w, h, 2 * U);
  slide(x0 + 8 * U, y0 + 22 * U, sheet, BLACK, blur(26 * U) + appear(k, 0, 300, { fill: '80' }));
  slide(x0, y0, sheet, '#f7f4ee', appear(k, 0, 160));
  const grain = speckle(0, 0, w, h, { count: 120, seed: 12, size: 1.2 * U });
  slide(x0, y0, grain, '#d9d2c4', appear(k, 0, 160, { fill: '60' }));
  // The exponent of 0.5 makes the bar grow fast at first and slow down towards the end.
  k.shape(x0, y0, bar(16 * U, h), { color: key, tags: '\\fscy0\\t(80,420,0.5,\\fscy100)' });

  // This is the middle line of the masthead. The two rules follow at 74 and 88 units from the top,
  // which leaves 42 before the first row at the padding of 130.
  const [mastY, px] = [y0 + 44 * u, 28 * u];
  const masthead = (x: number, text: string, an: number, delay: number) =>
    inscribe(k, x, mastY, { text, px, font: F.bold }, INK, tracking(px, 0.28) + appear(k, delay, 200), an);
  masthead(x0 + box.pl, 'MAGAZINE', 4, 200);
  masthead(box.x1 - box.pr, '특별호', 6, 240);
  rule(k, box, mastY + 30 * u, 6 * U, 260);
  rule(k, box, mastY + 44 * u, hair(k), 320);
}

function columnDivider(k: MotionKit, box: SetBox): void {
  const items = rowsOf(box, 'item');
  const second = items.find(({ col }) => col === 1);
  if (!second) return;
  // The index runs on across the columns, so the first item of the second column carries the
  // number of items in the first. With three items that index is 2, and the divider is two line
  // heights long, less 12 units.
  const divider = bar(hair(k), second.index * second.lh - 12 * k.U);
  // Starts from the left edge of the number, which stands one indent before the text, and goes 22
  // units further into the gap.
  k.shape(second.x - second.indent - 22 * box.u, second.y, divider, {
    color: '#c9c3b8',
    tags: appear(k, 500, 300),
  });
}

function foot(k: MotionKit, box: SetBox, text: string): void {
  const { u } = box;
  // The footer takes the lower 66 units of the bottom padding of 120, so 54 stay free below the
  // last row.
  const y = box.y1 - 66 * u;
  rule(k, box, y, hair(k), 420);
  inscribe(
    k,
    box.x0 + box.pl,
    y + 40 * u,
    { text, px: 28 * u, font: F.bold, spacing: 3 },
    GREY,
    appear(k, 500, 200),
    4,
  );
  // The barcode is 120 wide and starts that far before the right padding, so it ends level with
  // the rules.
  k.shape(box.x1 - box.pr - 120 * u, y + 18 * u, barcodePath(120 * u, 40 * u, 5), {
    color: INK,
    tags: appear(k, 520, 200),
  });
}

export const magazine: Painter = (k, kind, box, key) => {
  const { U } = k;
  page(k, box, key);
  // The uncovered area is larger than the row. It reaches 34 units past its right end, which
  // leaves room for the full stop that the title adds beyond the measured width.
  const uncovered = (row: SetRow, d: number) =>
    unveil(k, row.x - 6 * U, row.y - 10 * U, row.w + 40 * U, row.lh + 20 * U, d, 460);
  const lastTitle = rowsOf(box, 'title').at(-1);
  writeRows(box, 300, 120, {
    kicker(row, d) {
      k.shape(row.x, row.cy - 9 * U, bar(18 * U, 18 * U), { color: key, tags: appear(k, d, 160) });
      put(k, row, key, appear(k, d, 200), { x: row.x + 30 * U });
    },
    head: (row, d) => put(k, row, key, uncovered(row, d)),
    title(row, d) {
      // The comparison is by identity, so it relies on the writer getting the row objects of the
      // box and not copies. Just the last row of a title is closed, and not if it already ends in
      // a mark or was cut with an ellipsis.
      const isOpen = row === lastTitle && !/[.?!…]$/.test(row.text);
      const fullStop = isOpen ? [{ text: '.', tags: `\\1c${k.ass(key)}` }] : [];
      put(k, row, INK, uncovered(row, d), { text: [{ text: row.text }, ...fullStop] });
    },
    sub: slideIn(k, GREY, -30),
    item(row, d) {
      // The number stands in the indent. At an item size of 50 it is drawn at 45 and starts 4
      // lower, to sit well beside the larger text.
      const [x, y] = [row.x - row.indent, row.y + 0.08 * row.px];
      slideIn(
        k,
        key,
        -30,
      )({ ...row, x, y, text: twoDigits(row), px: 0.9 * row.px, font: F.serif, track: 0 }, d);
      slideIn(k, INK, -30)(row, d);
    },
    cta(row, d) {
      const c = chipAt(row);
      // The bar is longer than the chip by 0.6 of its height, and that end holds the arrow. For a
      // chip 100 high the text starts 50 from the left, and the arrow starts 50 before the right
      // end.
      k.shape(c.x, c.y, bar(c.w + 0.6 * c.h, c.h), { color: INK, tags: k.growX(d, 300) });
      put(k, row, WHITE, appear(k, d + 160, 200), { x: c.x + 0.5 * c.h, y: c.cy, an: 4 });
      inscribe(
        k,
        c.x + c.w + 0.1 * c.h,
        c.cy,
        { text: '→', px: row.px, font: F.bold },
        onBlack(key),
        appear(k, d + 220, 200),
      );
    },
  });
  // Does nothing when the items stand in one column, or when the set has none.
  columnDivider(k, box);
  foot(k, box, PAGE_NUMBERS[kind]);
};
