/** Draws neon signs on a dark brick wall, framed by two tubes. */

import type { MotionKit } from '../../kit/motion-kit.ts';
import { appear, BLACK, blur, neonShape, neonText, type SetKey, stepsFrom } from '../../style/index.ts';
import { chipAt, type SetBox } from '../layout.ts';
import { clipTo, type Painter, type RowWriter, writeRows } from '../pieces.ts';

/**
 * Joins all the bricks into one path, measured from the wall's corner, so the caller can paint and
 * fade them as a single shape.
 */
function bricks(k: MotionKit, { w, h, u }: SetBox): string {
  const { U } = k;
  const [bw, bh, joint] = [120 * u, 54 * u, 8 * U];
  // A course that would end within 10 units of the wall's bottom is left out. With both scales at
  // 1 and a height of 400, the tops run from 10 to 320 in steps of 62.
  return stepsFrom(10 * U, bh + joint, (top) => top + bh < h - 10 * U)
    .flatMap((top, course) =>
      stepsFrom(course % 2 ? -bw / 2 : 0, bw + joint, (x) => x < w).flatMap((x) => {
        // Odd courses start half a brick to the left, and the bricks at the ends are cut 14 units
        // from the wall's sides. At scale 1 a brick starting at -60 becomes one from 14 to 60.
        // What remains is dropped when it is narrower than 20 units.
        const [left, right] = [Math.max(x, 14 * U), Math.min(x + bw, w - 14 * U)];
        return right - left < 20 * U ? [] : k.shiftPath(k.rrect(right - left, bh, 4 * U), left, top);
      }),
    )
    .join(' ');
}

export const neon: Painter<SetKey<'neon'>> = (k, _kind, box, [first, second]) => {
  const { U } = k;
  const { x0, y0, w, h } = box;
  const R = 46 * box.u;
  const wall = k.rrect(w, h, R);
  k.shape(x0, y0 + 20 * U, wall, { color: BLACK, tags: blur(30 * U) + appear(k, 0, 260, { fill: '60' }) });
  k.shape(x0, y0, wall, { color: '#120c1c', tags: appear(k, 0, 200, { fill: '18' }) });
  // The bricks fill a plain rectangle, so the clip keeps them inside the wall's rounded corners.
  k.shape(x0, y0, bricks(k, box), {
    color: '#2a2036',
    tags: clipTo(k, wall, x0, y0) + appear(k, 60, 300, { fill: '40' }),
  });
  // The inset is taken off on all four sides, which keeps the tube centred: an inset of 14 on a
  // width of 1000 leaves 972.
  const tube = (inset: number, radius: number, glow: number, color: string, delay: number) =>
    neonShape(k, x0 + inset, y0 + inset, k.rrect(w - 2 * inset, h - 2 * inset, radius), glow, {
      color,
      delay,
    });
  tube(14 * U, 0.8 * R, 40 * U, first, 60);
  tube(34 * U, 0.6 * R, 22 * U, second, 220);
  neonShape(k, box.x1 - 70 * U, y0 - 30 * U, k.sparkleStar(90 * U), 26 * U, { color: second, delay: 420 });

  // Returns a writer for one colour, so the rows below differ only in which of the two key colours
  // they use. It places text by the row's vertical middle, cy.
  const sign =
    (color: string): RowWriter =>
    ({ x, cy, text, px, font, track }, delay) =>
      neonText(k, x, cy, text, px, { color, font, track, delay });
  writeRows(box, 260, 140, {
    kicker: sign(second),
    head: sign(first),
    title: sign(first),
    sub: sign(second),
    item: sign(second),
    cta(row, d) {
      const c = chipAt(row);
      neonShape(k, c.x, c.y, k.rrect(c.w, c.h, c.h / 2), 24 * U, { color: first, delay: d });
      sign(second)(row, d + 60);
    },
  });
};
