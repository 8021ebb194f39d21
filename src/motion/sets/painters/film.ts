/** Draws a strip of film that rolls in, with a faded photo and flickering text. */

import type { SetKind } from '../../catalogue.ts';
import type { MotionKit } from '../../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  every,
  infoWidth,
  ringPath,
  scalePath,
  sprocketRow,
  stroke,
  whole,
} from '../../style/index.ts';
import { chipAt, type SetBox } from '../layout.ts';
import { F } from '../looks.ts';
import {
  arriving,
  clipTo,
  dust,
  flash,
  flickerIn,
  inscribe,
  type Painter,
  put,
  putCentred,
  type RowWriter,
  writeRows,
} from '../pieces.ts';

const FRAME_NUMBERS: Record<SetKind, string> = { intro: '1', chapter: '12', board: '24A', outro: '36' };
const BROWN = '#3a2a18';
const DARK = '#2b2118';
const CREAM = '#f1e7d0';

function photo(k: MotionKit, x: number, y: number, w: number, h: number, key: string): void {
  const { U } = k;
  const path = k.rrect(w, h, 10 * U);
  // The clip follows the rounded photo, and keeps the blurred edge and the dust from spilling onto
  // the strip.
  const clip = clipTo(k, path, x, y);
  k.shape(x, y, path, { color: k.mixColor('#e6d6b2', key, 0.14), tags: flickerIn(k, 120) });
  const shade = stroke(k, BROWN, 26 * U) + blur(30 * U) + flickerIn(k, 120, 'A0');
  // The fill of the ring is transparent, so what shows is its wide blurred outline. This darkens
  // the photo towards its edges.
  k.shape(x, y, ringPath(k, w, h, 1, 10 * U), { color: BROWN, alpha: 'FF', tags: clip + shade });
  dust(k, x, y, w, h, {
    seeds: [41, 44, 47],
    count: 26,
    size: 2.2 * U,
    color: BROWN,
    alpha: '40',
    clip,
    start: 500,
  });
  // A thin slanted scratch at 70% of the width. It is invisible by itself and shows up just during
  // the short flashes.
  k.shape(x + 0.7 * w, y, whole`m 0 0 l ${2 * U} 0 l ${4 * U} ${h} l ${2 * U} ${h}`, {
    color: '#fff8e6',
    alpha: 'FF',
    tags: every(k, 1100, 700, 6, (at) => flash(at, 120, '60')),
  });
}

function edgeMarks(k: MotionKit, box: SetBox, strip: number, number: string, color: string): void {
  const { U } = k;
  const [px, spacing, shown] = [22 * box.u, 3, appear(k, 300, 160)];
  const [right, foot] = [box.x1 - 30 * U, box.y0 + strip - 4 * U];
  // The small triangle is drawn as a shape, because no built-in font has one. It takes the place of a letter and a
  // space before the number.
  const tip = right - infoWidth(` ${number}`, px) - (number.length + 2) * spacing * U;
  // The tip is worked out from the right, because the number is aligned by its right end. The
  // letter spacing is added to the measured width by hand: '24A' has three letters, plus the
  // triangle and the space, so five times 3 units. The triangle is centred at half the font size
  // above the foot.
  k.shape(tip, foot - px / 2, scalePath('m 0 0 l 1 0.5 l 0 1', 0.4 * px, 0.46 * px), {
    an: 6,
    color,
    tags: shown,
  });
  inscribe(k, right, foot, { text: number, px, font: F.bold, spacing }, color, shown, 3);
}

export const film: Painter = (k, kind, box, key) => {
  const { U } = k;
  const { x0, y0, w, h } = box;
  // Both sizes come from the box's own unit, as the edge marks do, so that strip, holes and marks
  // keep their proportions to one another.
  const [strip, hole] = [96 * box.u, 30 * box.u];
  // Shadow, base and both rows of holes use the same movement, so the strip rolls in as one piece.
  const roll = arriving(k, 80, 0, 420);
  const base = k.rrect(w, h, 6 * U);
  roll(x0, y0 + 18 * U, base, BLACK, blur(26 * U) + appear(k, 0, 260, { fill: '70' }));
  roll(x0, y0, base, '#17120d', appear(k, 0, 160));
  const holes = sprocketRow(k, w, hole, 1.9 * hole);
  for (const top of [y0, box.y1 - strip]) {
    // Centres the holes in the strip. With a strip of 96 and a hole size of 30, the holes are 21.6
    // high and start 37.2 below the strip's edge.
    roll(x0, top + (strip - 0.72 * hole) / 2, holes, CREAM, appear(k, 60, 160, { fill: '10' }));
  }
  // The photo fills the space between the strips and is drawn after the base, which it partly
  // covers. The rows have to follow it, or it would hide them.
  photo(k, x0 + 26 * U, y0 + strip, w - 52 * U, h - 2 * strip, key);
  edgeMarks(k, box, strip, FRAME_NUMBERS[kind], key);

  // Returns a writer for one colour, so the roles differ in colour but flicker in the same way.
  const flickering =
    (color: string): RowWriter =>
    (row, d) =>
      put(k, row, color, flickerIn(k, d));
  writeRows(box, 260, 120, {
    kicker: flickering(k.mixColor(key, BROWN, 0.4)),
    head: flickering(k.mixColor(key, DARK, 0.35)),
    title: flickering(DARK),
    sub: flickering('#6b5a44'),
    item: flickering(DARK),
    cta(row, d) {
      const c = chipAt(row);
      k.shape(c.x, c.y, k.rrect(c.w, c.h, 6 * U), { color: DARK, tags: flickerIn(k, d) });
      // The text follows its chip by 60 ms and is drawn after it, so it lies on top.
      putCentred(k, row, c.cx, c.cy, CREAM, flickerIn(k, d + 60));
    },
  });
};
