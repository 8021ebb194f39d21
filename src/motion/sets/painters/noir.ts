/** Draws a black band across the frame, with light from a window and dust on the film. */

import type { MotionKit } from '../../kit/motion-kit.ts';
import { appear, BLACK, blur, clipRect, lightBeams, stroke, WHITE } from '../../style/index.ts';
import { chipAt, rowsOf, type SetBox } from '../layout.ts';
import {
  bar,
  dust,
  hair,
  leftOf,
  type Painter,
  put,
  putCentred,
  type RowWriter,
  writeRows,
} from '../pieces.ts';

/**
 * Uses only the box's vertical extent; the band itself runs across the whole frame. The black bar
 * opens first, and the lights, dust and edge lines follow on top of it.
 */
function band(k: MotionKit, { y0, y1, h, cy }: SetBox): void {
  const { W, U } = k;
  // The discs and their blur reach past the band, and this clip stops them from lighting the frame
  // above and below it.
  const clip = clipRect(0, y0, W, y1);
  const level = (x: number, path: string, color: string, tags: string) =>
    k.shape(x, cy, path, { an: 5, color, tags });
  // The height grows from nothing within 380 ms, quickly at first because the acceleration is
  // below 1. The shapes are anchored at their centre, so they open up and down alike. The shadow's
  // 112 makes it 12% taller than the band, which leaves a soft edge of 6% on either side.
  const opens = (percent: number) => `\\fscy0\\t(0,380,0.5,\\fscy${percent})`;
  level(W / 2, bar(W, h), BLACK, blur(30 * U) + opens(112) + appear(k, 0, 200, { fill: '50' }));
  level(W / 2, bar(W, h), '#16171c', opens(100));
  k.entered(380);

  // With W 1080 and a band height of 500 the lamp is 450 wide and centred at 237.6. The maximum
  // below keeps its left edge at least 4 pixels inside the frame.
  const lamp = Math.min(0.9 * h, 0.6 * W);
  level(
    Math.max(lamp / 2 + 4, 0.22 * W),
    k.disc(lamp),
    WHITE,
    clip + blur(60 * U) + appear(k, 200, 600, { fill: 'B8' }),
  );
  level(
    W / 2,
    k.rrect(0.76 * W, 0.7 * h, 0.35 * h),
    '#8a90a0',
    clip + blur(80 * U) + appear(k, 260, 600, { fill: 'C8' }),
  );
  lightBeams(k, 0, y0, W, h, { delay: 300, clip });
  dust(k, 0, y0, W, h, {
    seeds: [31, 36, 41],
    count: 40,
    size: 2 * U,
    color: WHITE,
    alpha: '70',
    clip,
    start: 400,
  });
  // The bars are placed by their top edge, so the lower line also subtracts its own thickness to
  // sit as far from the edge as the upper one.
  for (const y of [y0 + 14 * U, y1 - 14 * U - hair(k)]) {
    k.shape(0, y, bar(W, hair(k)), {
      color: WHITE,
      tags: k.growX(200, 500) + appear(k, 200, 200, { fill: '90' }),
    });
  }
}

export const noir: Painter = (k, _kind, box, key) => {
  const { U } = k;
  band(k, box);
  const wiped =
    (color: string, edge = ''): RowWriter =>
    (row, d) => {
      // The wiped area is larger than the row by 12 units at the sides and 10 above and below, so
      // a stroke around the letters is not cut off.
      const wipe = k.wipe(leftOf(row) - 12 * U, row.y - 10 * U, row.w + 24 * U, row.lh + 20 * U, d, 520);
      put(k, row, color, edge + appear(k, d, 60) + wipe);
    };
  writeRows(box, 380, 150, {
    kicker: wiped('#9ca3af'),
    head: wiped(WHITE, stroke(k, key, 2 * U)),
    title: wiped(WHITE),
    sub: wiped('#b8bcc4'),
    item: wiped('#e5e7eb'),
    cta(row, d) {
      const c = chipAt(row);
      // The fill stays fully transparent, so only the white outline shows and the white label can
      // be read inside it.
      k.shape(c.x, c.y, bar(c.w, c.h), {
        color: WHITE,
        tags: stroke(k, WHITE, 2 * U) + appear(k, d, 300, { fill: 'FF' }),
      });
      putCentred(k, row, c.cx, c.cy, WHITE, appear(k, d + 100, 300));
    },
  });
  // The underline goes beneath the last title row and starts at 900 ms. A set without a title gets
  // none.
  const title = rowsOf(box, 'title').at(-1);
  if (!title) return;
  k.shape(box.cx - 70 * U, title.y + title.lh + 6 * U, bar(140 * U, 5 * U), {
    color: key,
    tags: k.growX(900, 420),
  });
};
