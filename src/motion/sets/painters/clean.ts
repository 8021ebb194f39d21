/** Draws a white card with two soft shadows, and a bar that fills during the motion. */

import { appear, blur, WHITE } from '../../style/index.ts';
import { chipAt, rowsOf } from '../layout.ts';
import {
  arriving,
  bar,
  hair,
  onBlack,
  type Painter,
  putCentred,
  rise,
  spring,
  twoDigits,
  writeRows,
} from '../pieces.ts';

export const clean: Painter = (k, _kind, box, key) => {
  const { U } = k;
  const { x0, y0, w, u } = box;
  const card = k.rrect(w, box.h, 44 * u);
  // The two shadows and the card share this one movement. With different values they would drift
  // apart while the card comes in.
  const lift = arriving(k, 0, 36, 420);
  lift(x0, y0 + 26 * U, card, '#0b1020', blur(36 * U) + appear(k, 0, 300, { fill: '90' }));
  lift(x0, y0 + 4 * U, card, '#0b1020', blur(6 * U) + appear(k, 0, 300, { fill: 'B8' }));
  lift(x0, y0, card, WHITE, appear(k, 0, 200));

  // The roles are written in separate calls because each group has its own start and its own delay
  // between rows.
  writeRows(box, 120, 0, {
    kicker(row, d) {
      const dot = 0.42 * row.px;
      const dotX = row.x - row.w / 2 - dot / 2 - 14 * U;
      k.shape(dotX, row.cy - 2 * U, k.disc(dot), { an: 5, color: key, tags: spring(k, 160) });
      rise(k, '#8a8f99', 18)({ ...row, x: row.x + dot / 2 + 7 * U }, d);
    },
  });
  writeRows(box, 200, 0, { head: rise(k, key, 30) });
  writeRows(box, 240, 90, { title: rise(k, '#111318') });
  writeRows(box, 380, 0, { sub: rise(k, '#6b7280') });
  writeRows(box, 420, 110, {
    item(row, d) {
      const x = x0 + box.pl;
      const title = rowsOf(box, 'title').at(-1);
      // The dividing line belongs to the list and not to an item, so it is drawn with the first
      // item, and left out when there is no title to place it under.
      if (row.index === 0 && title) {
        k.shape(x, title.y + title.lh + 18 * u, bar(box.inner, hair(k)), {
          color: '#e5e7eb',
          tags: k.growX(320, 420),
        });
      }
      rise(k, key, 22)({ ...row, x, text: twoDigits(row), track: 0 }, d);
      rise(k, '#1f2329')(row, d);
    },
    cta(row) {
      const c = chipAt(row);
      // The pill is wider than the chip by half its height to make room for the dot. For a chip
      // 100 high, the pill gains 50, the dot of 22 sits 50 from the left end, and the text moves
      // 22 to the right.
      const pillW = c.w + 0.5 * c.h;
      k.shape(c.cx, c.cy, k.rrect(pillW, c.h, c.h / 2), { an: 5, color: '#111318', tags: spring(k, 420) });
      k.shape(c.cx - pillW / 2 + 0.5 * c.h, c.cy, k.disc(0.22 * c.h), {
        an: 5,
        color: onBlack(key),
        tags: spring(k, 520),
      });
      putCentred(k, row, c.cx + 0.22 * c.h, c.cy, WHITE, appear(k, 480, 160));
    },
  });

  const progress = (color: string, tags = '') =>
    k.shape(box.cx - 0.18 * w, box.y1 - 40 * u, k.rrect(0.36 * w, 5 * U, 2.5 * U), {
      color,
      tags: tags + appear(k, 300, 200),
    });
  progress('#eceef2');
  // Lies over the pale bar and grows to full width from 400 ms until 300 ms before the end, so to
  // 2700 in a motion of 3000. The minimum of 800 keeps the end after the start in very short
  // motions.
  progress(key, `\\fscx0\\t(400,${Math.max(800, k.ms - 300)},\\fscx100)`);
};
