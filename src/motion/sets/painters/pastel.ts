/** Draws a round cream-coloured panel among pulsating blobs and twinkling stars. */

import type { MotionKit } from '../../kit/motion-kit.ts';
import {
  appear,
  blur,
  breathe,
  clipRect,
  every,
  isLight,
  scaleKeys,
  stroke,
  swell,
  WHITE,
} from '../../style/index.ts';
import { chipAt, type SetBox } from '../layout.ts';
import { type Painter, putCentred, rise, writeRows } from '../pieces.ts';

const PLUM = '#5a4a6b';
const [PINK, MINT, LEMON] = ['#ffd6e7', '#c9f2e4', '#fff1b8'];

/**
 * The size is in units and is multiplied by U only when the ornament is drawn, while x and y are
 * already positions in the frame.
 */
type Ornament = [x: number, y: number, units: number, color: string];

/**
 * Scales a shape from nothing to beyond its size, slightly below it and then to 100%, in 440 ms
 * altogether.
 */
const pop = (k: MotionKit, d: number, over = 106) =>
  scaleKeys(k, d, 0, [
    [200, over, 0.6],
    [140, 98],
    [100, 100],
  ]);

/**
 * Paints from back to front: blobs around the corners, the shadow, the cream card, its tint and
 * then the sparkles. The card covers the inner part of the blobs, so they must come first.
 */
function panel(k: MotionKit, { x0, y0, x1, y1, w, h, cx, cy, u }: SetBox, key: string): void {
  const { U } = k;
  const blobs: Ornament[] = [
    [x0 + 6 * U, y0 + 10 * U, 130, key],
    [x1 - 30 * U, y0 - 4 * U, 90, PINK],
    [x1 - 10 * U, y1 - 20 * U, 150, MINT],
    [x0 + 20 * U, y1 - 10 * U, 84, LEMON],
  ];
  for (const [i, [x, y, size, color]] of blobs.entries()) {
    // The blobs pop 70 ms apart, and the last has settled at 650 ms. Breathing starts at 900 ms or
    // later, so the two changes of scale do not overlap.
    const tags = pop(k, 70 * i, 112) + breathe(k, 900 + 300 * i, { period: 2200, amount: 5 });
    k.shape(x, y, k.disc(size * U), { an: 5, color, tags });
  }

  const path = k.rrect(w, h, 72 * u);
  // Shadow, card and tint share one path and one pop, so they grow as a single body. Only the
  // shadow is moved down.
  const layer = (color: string, tags = '', dy = 0) =>
    k.shape(cx, cy + dy, path, { an: 5, color, tags: tags + pop(k, 60) });
  layer(k.mixColor(key, '#b06aa8', 0.3), blur(34 * U) + appear(k, 60, 300, { fill: '90' }), 26 * U);
  layer('#fffaf6');
  // Several pale copies, each ending lower, add up to a tint that fades downwards.
  for (let copy = 1; copy <= 6; copy += 1) {
    // Copy number n covers the top 6n% of the card. A point at 10% of the height lies under five
    // copies, one at 33% under a single copy, and below 36% there is no tint.
    layer(
      k.mixColor(key, WHITE, 0.7),
      clipRect(x0, y0, x1, y0 + 0.06 * copy * h) + appear(k, 60, 1, { fill: 'D0' }),
    );
  }

  const pale = k.mixColor(key, WHITE, 0.2);
  const sparkles: Ornament[] = [
    [x0 + 0.12 * w, y0 - 20 * U, 46, pale],
    [x1 + 4 * U, cy, 38, WHITE],
    [x0 - 4 * U, cy + 0.2 * h, 30, pale],
    [x1 - 0.2 * w, y1 + 16 * U, 34, WHITE],
  ];
  for (const [i, [x, y, size, color]] of sparkles.entries()) {
    // The later start for each star keeps them out of step. A pop is over before its star first
    // swells: the first ends at 740 ms, the last at 1010 ms.
    const tags = pop(k, 300 + 90 * i, 130) + every(k, 900, 900 + 200 * i, 8, (at) => swell(at, 600, 60));
    k.shape(x, y, k.sparkleStar(size * U), { an: 5, color, tags });
  }
}

export const pastel: Painter = (k, _kind, box, key) => {
  panel(k, box, key);
  const pills = [PINK, MINT, LEMON, k.mixColor(key, WHITE, 0.5), '#e4d9ff'];
  writeRows(box, 240, 110, {
    kicker: rise(k, k.mixColor(key, PLUM, 0.5), 18),
    head: rise(k, k.mixColor(key, PLUM, 0.35), 26, stroke(k, WHITE, 6 * k.U)),
    title: rise(k, PLUM),
    sub: rise(k, '#9a8fa8'),
    item(row, d) {
      // The radius is half the height, which makes the ends fully round. At px 40 the pill is 60
      // high and leaves 32 on both sides of the text.
      const path = k.rrect(row.w + 1.6 * row.px, 1.5 * row.px, 0.75 * row.px);
      k.shape(box.cx, row.cy, path, { an: 5, color: pills[row.index], tags: pop(k, d, 110) });
      putCentred(k, row, box.cx, row.cy, PLUM, appear(k, d + 80, 160));
    },
    cta(row, d) {
      // The chip gains half a px at either end. The heart sits at the left, and the label moves
      // right by 0.3 px to make room for it.
      const [c, { px }] = [chipAt(row), row];
      k.shape(c.cx, c.cy, k.rrect(c.w + px, c.h, c.h / 2), { an: 5, color: key, tags: pop(k, d, 112) });
      k.shape(c.x + 0.5 * px, c.cy, k.heart(0.7 * px), { an: 5, color: WHITE, tags: pop(k, d + 80, 130) });
      // On a light key white text would be hard to read, so the label turns plum there.
      putCentred(k, row, c.cx + 0.3 * px, c.cy, isLight(key) ? PLUM : WHITE, appear(k, d + 100, 160));
    },
  });
};
