/** Draws big texts with strong effects: they slam, punch, zoom, stand out in depth or echo. */

import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  type BigFit,
  big,
  breathe,
  emit,
  emphasizeLast,
  every,
  FONTS,
  type Keyframes,
  keysEnd,
  layered,
  leave,
  moveTag,
  palette,
  SLAM,
  SPRING,
  scale,
  scaleKeys,
  stroke,
  swell,
  type TextLook,
  tracking,
  WHITE,
  ZOOM,
} from '../style/index.ts';
import { onInk, whiteFace } from './pieces.ts';

/** Rays end 10 units inside the nearest edge, unless that would leave them no length. */
function burstRadius({ W, H, U, X, Y }: MotionKit, wanted: number): number {
  // The 10 units also come off when `wanted` is the smallest value. With U = 1 in a 1920 by 1080
  // frame and the centre at 960, 540, a wanted 700 gives 540 - 10 = 530 and a wanted 400 gives
  // 390. The floor of 80 units wins even where it reaches past a close edge.
  return Math.max(80 * U, Math.min(X, W - X, Y, H - Y, wanted) - 10 * U);
}

/**
 * Both `shout` and `punch` end here and differ just in text, starting size, scale steps and number
 * of rays. The rays are emitted before the rows.
 */
function shoutLike(
  k: MotionKit,
  body: string,
  { from, steps, rays }: { from: number; steps: Keyframes; rays: number },
): void {
  const { face, line, deep } = palette(k);
  const { px, rows, rowY, width, height } = big(k, body, { cap: 280 });
  const R = burstRadius(k, Math.max(0.62 * width, 1.1 * height));
  // The burst overshoots: from 40 it grows to 106 by 260 ms, quickly at first because the exponent
  // is below 1, then settles at 100 by 360 ms.
  const opens = `${scale(40)}\\t(60,260,0.5,${scale(106)})\\t(260,360,${scale(100)})`;
  // The slow turn lasts from 400 ms to the end of the motion. `Math.max(800, k.ms)` keeps that
  // interval from ending before it starts when the motion is very short.
  k.shape(k.X, k.Y, k.burstLines(0.7 * R, R, rays, 16 * k.U), {
    an: 5,
    color: face,
    tags: `${stroke(k, line, 3 * k.U)}${opens}${appear(k, 60, 120)}\\t(400,${Math.max(800, k.ms)},\\frz-14)`,
  });
  const look: TextLook = { face, line, soft: { dy: 0.14, blur: 0.06, alpha: '80' }, hard: { color: deep } };
  for (const [index, row] of rows.entries()) {
    const delay = 60 * index;
    // Shaking begins 80 ms after the time `keysEnd` gives for this row's steps, so it does not mix
    // with the slam. A later row shakes later, by its own delay.
    const shakes = every(k, 1000, keysEnd(delay, steps) + 80, 6, (at) => k.shake(at, [-4, 4, -3, 3, -1, 0]));
    const motion = scaleKeys(k, delay, from, steps) + shakes + leave(k);
    layered(k, k.X, rowY(index), row, px, look, { motion, delay, fade: 70 });
  }
}

export function shout(k: MotionKit): void {
  shoutLike(k, k.line(0, '잠깐만!'), { from: 190, steps: SLAM, rays: 24 });
}

export function punch(k: MotionKit): void {
  shoutLike(k, k.line(0, '이게 핵심!'), {
    from: 260,
    steps: [
      [140, 92, 1.8],
      [80, 104],
      [80, 100],
    ],
    rays: 18,
  });
}

export function zoomPunch(k: MotionKit): void {
  const { face, line, deep, alt } = palette(k);
  const { px, rows, rowY, width, height } = big(k, k.line(0, '바로 이거지!'), { cap: 230 });
  const R = burstRadius(k, 0.75 * Math.max(width, height));
  // The alpha '50' is given twice on purpose: as the colour's alpha and as the value the fade-in
  // ends on. Change both together, or the rays jump in strength when the fade ends.
  k.shape(k.X, k.Y, k.burstLines(0.5 * R, R, 32, 9 * k.U), {
    an: 5,
    color: WHITE,
    alpha: '50',
    tags: `${scale(40)}\\t(0,240,0.5,${scale(100)})${appear(k, 0, 120, { fill: '50' })}${breathe(k, 600, { period: 900, amount: 4 })}`,
  });
  const look: TextLook = { face: whiteFace(k), line, soft: { dy: 0.14, alpha: '90' }, hard: { color: deep } };
  // On ink the letters are white, which leaves the theme's face colour free for the emphasis. In
  // other themes the letters already have that colour, so `alt` has to mark the emphasis.
  const hotColor = onInk(k) ? face : alt;
  for (const [index, row] of rows.entries()) {
    const delay = 70 * index;
    const held = breathe(k, keysEnd(delay, ZOOM) + 200, { period: 1200, amount: 2 });
    const motion = scaleKeys(k, delay, 30, ZOOM) + held + leave(k);
    // Just the last row is passed to `emphasizeLast`; a text of one row counts as its own last
    // row.
    const parts = index === rows.length - 1 ? emphasizeLast(k, row, hotColor) : row;
    layered(k, k.X, rowY(index), parts, px, look, { motion, delay, fade: 80 });
  }
}

export function extrude(k: MotionKit): void {
  const { face, line, deep, dark, hi } = palette(k);
  const { px, rows, rowY } = big(k, k.line(0, '이게 레알?'), { side: 70 * k.U });
  const look: TextLook = {
    face,
    line,
    soft: { dx: 0.1, dy: 0.24, blur: 0.08, alpha: '80' },
    extrude: { front: deep, back: dark, dx: 0.4 },
    shine: { color: hi, alpha: '40' },
  };
  for (const [index, row] of rows.entries()) {
    const delay = 90 * index;
    // Breathing waits 200 ms past the end of the spring, so two scale animations do not fight over
    // the same letters.
    const motion = scaleKeys(k, delay, 0, SPRING) + breathe(k, keysEnd(delay, SPRING) + 200) + leave(k);
    layered(k, k.X, rowY(index), row, px, look, { motion, delay });
  }
}

/** Draws three copies that slide out behind a row, the farthest and palest first. */
function ghosts(k: MotionKit, { px, rows, rowY }: BigFit, index: number): void {
  // `index` must be a valid position in `rows`. The times below ignore it, so the copies of
  // different rows slide out together while the rows in `echo` are staggered.
  const { line, deep } = palette(k);
  const y = rowY(index);
  for (const [n, alpha] of [
    [3, 'C0'],
    [2, '90'],
    [1, '50'],
  ] as const) {
    // The nearest copy starts first although it is drawn last: n = 1 slides from 170 to 450 ms, n
    // = 3 from 310 to 590 ms. Copy 3 ends 0.33 of the font size to the right and 0.27 below the
    // row.
    const at = 100 + 70 * n;
    k.entered(at + 280);
    const tags =
      moveTag([k.X, y, k.X + 0.11 * n * px, y + 0.09 * n * px, at, at + 280]) +
      FONTS.big +
      tracking(px) +
      stroke(k, line, 0.06 * px) +
      appear(k, at, 160, { fill: alpha, line: alpha }) +
      every(k, 1400, 760 + 90 * n, 20, (beat) => swell(beat, 520, 105));
    emit(k, k.X, y, rows[index]!, px, { color: deep, tags });
  }
}

export function echo(k: MotionKit): void {
  const fit = big(k, k.line(0, '또 시작이다'), { cap: 220, side: 110 * k.U });
  const look: TextLook = {
    face: whiteFace(k),
    line: palette(k).line,
    stroke: 0.085,
    shine: { color: WHITE, alpha: '70' },
  };
  for (const [index, row] of fit.rows.entries()) {
    // The copies go out before the row itself, so that the row comes after them in drawing order.
    ghosts(k, fit, index);
    const delay = 80 * index;
    layered(k, k.X, fit.rowY(index), row, fit.px, look, {
      motion: scaleKeys(k, delay, 0, SPRING) + leave(k),
      delay,
    });
  }
}
