/** Draws recycled paper between two growing branches. */

import { appear, leafPath, leafSprig, paper, WHITE } from '../../style/index.ts';
import { chipAt } from '../layout.ts';
import { clipTo, type Painter, putCentred, rise, spring, turn, writeRows } from '../pieces.ts';

/**
 * Lays the sheet down first, then a faint leaf clipped to it, two sprigs at opposite corners and
 * two berries, and finally the text rows. Each text row brings its own leaf or chip through
 * writeRows.
 */
export const nature: Painter = (k, _kind, box, key) => {
  const { U } = k;
  const { x0, y0, x1, y1, w, h } = box;
  const deep = k.mixColor(key, '#14301a', 0.55);
  const pale = (share: number) => k.mixColor(key, WHITE, share);
  /** Draws a leaf. It is positioned and turned at its base. */
  const leaf = (x: number, y: number, length: number, degrees: number, color: string, tags: string) =>
    k.shape(x, y, leafPath(length), { color, tags: turn(x, y, degrees) + tags });

  const color = k.mixColor('#f2eddc', key, 0.06);
  const sheet = paper(k, x0, y0, w, h, {
    color,
    radius: 34 * box.s,
    seed: 21,
    curl: false,
    drop: [30 * U, 0, 380],
  });
  k.entered(380);
  // The leaf's base is 46% of the width in from the right, so on a sheet 1000 wide it sits at 540
  // and the leaf is 420 long. The clip needs the sheet's own corner, because the outline that
  // paper returns is measured from there.
  leaf(
    x1 - 0.46 * w,
    y1 - 0.12 * h,
    0.42 * w,
    -35,
    key,
    clipTo(k, sheet, x0, y0) + appear(k, 200, 400, { fill: 'EE' }),
  );
  leafSprig(k, x0 + 40 * U, y0 + 50 * U, 165 * U, -128, {
    count: 5,
    colors: [key, pale(0.25), deep],
    delay: 160,
  });
  // This sprig starts outside the right edge and 100 ms after the first one, with the colours in
  // another order.
  leafSprig(k, x1 + 24 * U, y1 - 70 * U, 190 * U, 168, {
    count: 6,
    colors: [pale(0.2), key, deep],
    delay: 260,
  });
  k.shape(x1 - 150 * U, y1 - 40 * U, k.disc(22 * U), { an: 5, color: '#d9534f', tags: spring(k, 700) });
  k.shape(x1 - 124 * U, y1 - 28 * U, k.disc(18 * U), { an: 5, color: '#e0716c', tags: spring(k, 760) });

  writeRows(box, 280, 120, {
    kicker: rise(k, k.mixColor(key, '#24361d', 0.4), 16),
    head: rise(k, key),
    title: rise(k, '#22351c'),
    sub: rise(k, '#5c6b52'),
    item(row, d) {
      // The leaf stands in the indent to the left of the text and shares its delay, so both arrive
      // together.
      leaf(row.x - row.indent + 4 * U, row.mid + 4 * U, 40 * box.u, 25, key, spring(k, d));
      rise(k, '#2f3a28')(row, d);
    },
    cta(row, d) {
      const [c, { px }] = [chipAt(row), row];
      // The chip grows by 0.4 px on both sides and the label moves right by the same amount, which
      // leaves room for the leaf. At px 50 the chip is 40 wider and the label shifts by 20.
      k.shape(c.cx, c.cy, k.rrect(c.w + 0.8 * px, c.h, c.h / 2), { an: 5, color: deep, tags: spring(k, d) });
      leaf(c.x - 0.1 * px, c.cy + 0.1 * px, 0.7 * px, 35, pale(0.4), spring(k, d + 80));
      putCentred(k, row, c.cx + 0.4 * px, c.cy, WHITE, appear(k, d + 100, 160));
    },
  });
};
