/** Draws a planner's page with a grid, index tabs and a week whose boxes are checked one by one. */

import type { SetKind } from '../../catalogue.ts';
import type { MotionKit } from '../../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  clipRect,
  gridPath,
  highlighterPath,
  INK,
  onColor,
  scaleKeys,
  stroke,
  WHITE,
} from '../../style/index.ts';
import { refit } from '../fitting.ts';
import { chipAt, rowsOf, type SetBox } from '../layout.ts';
import { F } from '../looks.ts';
import { hair, inscribe, type Painter, put, rise, spring, writeRows } from '../pieces.ts';

const WEEKDAYS = [...'월화수목금토일'];
/**
 * Positions in WEEKDAYS, which starts on Monday: the intro marks Monday, a chapter Tuesday, the
 * board Wednesday and the outro Sunday.
 */
const TODAY: Record<SetKind, number> = { intro: 0, chapter: 1, board: 2, outro: 6 };
const PEN = '#1c1f26';
const YELLOW = '#ffd23f';
/** Height of the band at the top, in units that shrink with the panel. */
const BAND = 110;

/**
 * The tabs come before the sheet, which hides their inner 20 units and lets 44 stick out. The grid
 * and the coloured band then go on top of the sheet.
 */
function page(k: MotionKit, { x0, y0, x1, y1, w, h, u }: SetBox, key: string): void {
  const { U } = k;
  const [R, band] = [18 * u, BAND * u];
  for (const [i, color] of [key, YELLOW, '#7fd1ae'].entries()) {
    const top = y0 + (190 + 96 * i) * u;
    // Stops at the first tab that would come within 20 units of the bottom. At scale 1 and a
    // height of 450 the tabs at 190 and 286 fit, and the one at 382 does not.
    if (top + 80 * u >= y1 - 20 * U) break;
    k.shape(x1 - 20 * U, top, k.rrect(64 * U, 80 * u, 10 * U), {
      color: k.mixColor(color, WHITE, 0.15),
      tags: appear(k, 200 + 60 * i, 160),
    });
  }
  const sheet = k.rrect(w, h, R);
  k.shape(x0 + 6 * U, y0 + 18 * U, sheet, {
    color: BLACK,
    tags: blur(22 * U) + appear(k, 0, 260, { fill: '88' }),
  });
  k.shape(x0, y0, sheet, { color: WHITE, tags: appear(k, 0, 160) });
  // The grid ends half a corner radius above the bottom, because its square corners would
  // otherwise stick out past the rounded sheet.
  k.shape(x0, y0 + band, gridPath(w, h - band, 36 * u, hair(k, 1.6)), {
    color: '#dbe5f0',
    tags: clipRect(x0, y0 + band, x1, y1 - R / 2) + appear(k, 60, 200),
  });
  k.shape(x0, y0, k.rrect(w, band, R), {
    color: key,
    tags: clipRect(x0, y0, x1, y0 + band) + k.growX(0, 320),
  });
}

/**
 * Shares the top band between the kicker at the left and the seven days at the right.
 */
function kickerAndWeek(k: MotionKit, box: SetBox, today: number, ink: string): void {
  const { U } = k;
  const { u } = box;
  const y = box.y0 + (BAND * u) / 2;
  // Counts back from Sunday, whose disc touches the right padding. At scale 1 the days are 52
  // apart, so Monday's centre lies 312 to the left of Sunday's.
  const dayX = (day: number) => box.x1 - box.pr - (6 - day) * (44 * u + 8 * U) - 22 * u;
  // The kicker may reach up to 34 before Monday's centre. A disc has a radius of 22, so 12 stay
  // free even when Monday is marked.
  for (const kicker of rowsOf(box, 'kicker'))
    put(k, refit(kicker, dayX(0) - 34 * u - kicker.x), ink, appear(k, 260, 200), { y, an: 4 });
  for (const [day, text] of WEEKDAYS.entries()) {
    // The white disc is painted before its letter, and that letter switches to dark ink. The other
    // days keep the colour chosen to be readable on the key.
    if (day === today) k.shape(dayX(day), y, k.disc(44 * u), { an: 5, color: WHITE, tags: spring(k, 400) });
    inscribe(
      k,
      dayX(day),
      y,
      { text, px: 28 * u, font: F.gothic },
      day === today ? INK : ink,
      appear(k, 280 + 30 * day, 160),
    );
  }
}

export const planner: Painter = (k, kind, box, key) => {
  const { U } = k;
  const { u } = box;
  page(k, box, key);
  kickerAndWeek(k, box, TODAY[kind], onColor(key));
  writeRows(box, 300, 140, {
    head(row, d) {
      inscribe(
        k,
        row.x,
        row.cy,
        { text: 'DAY', px: 40 * u, font: F.gothic, spacing: 4 },
        '#8a90a0',
        appear(k, d, 160),
        4,
      );
      // The label takes the first 120 of the line, so the head moves right by that much and is
      // fitted to what remains. The row is copied, which leaves the original position untouched.
      rise(k, key, 20)(refit({ ...row, x: row.x + 120 * u }, box.inner - 120 * u), d);
    },
    title(row, d) {
      // The marker covers the row from 42% to 88% of its height, so it lies behind the lower half
      // of the letters. It is drawn before the title but starts to grow 200 ms later.
      const marker = highlighterPath(row.w + 24 * U, 0.46 * row.lh);
      k.shape(row.x - 10 * U, row.y + 0.42 * row.lh, marker, {
        color: key,
        alpha: '70',
        tags: k.growX(d + 200, 420),
      });
      rise(k, PEN, 18)(row, d);
    },
    sub: rise(k, '#5b6170', 18),
    item(row, d) {
      const x = row.x - row.indent;
      k.shape(x, row.mid - 20 * u, k.rrect(40 * u, 40 * u, 8 * U), {
        color: WHITE,
        tags: stroke(k, PEN, 3 * U) + appear(k, d, 160),
      });
      // The tick is a little larger than its box and arrives 300 ms after it, so the box is seen
      // empty first.
      k.shape(x + 20 * u, row.mid - 2 * u, k.checkMark(44 * u), {
        an: 5,
        // Yellow would be too pale on the white box.
        color: key === YELLOW ? '#e0a000' : key,
        tags: scaleKeys(k, d + 300, 0, [
          [160, 120, 0.6],
          [100, 100],
        ]),
      });
      rise(k, PEN, 18)(row, d);
    },
    cta(row, d) {
      const c = chipAt(row);
      // The extra width makes room for the tick. With a height of 80 the chip is 56 wider, the
      // tick is centred 40 from its left edge and the label starts at 72.
      k.shape(c.x, c.y, k.rrect(c.w + 0.7 * c.h, c.h, 12 * U), { color: PEN, tags: k.growX(d, 280) });
      k.shape(c.x + 0.5 * c.h, c.cy, k.checkMark(0.6 * c.h), { an: 5, color: key, tags: spring(k, d + 200) });
      put(k, row, WHITE, appear(k, d + 160, 160), { x: c.x + 0.9 * c.h, y: c.cy, an: 4 });
    },
  });
};
