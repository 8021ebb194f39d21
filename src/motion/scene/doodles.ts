/** Draws handwritten words and marks. */

import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  big,
  blur,
  drawStroke,
  emit,
  type Pair,
  palette,
  roomOf,
  sceneLook,
  stroke,
  times,
  unveil,
  WHITE,
} from '../style/index.ts';
import { FONT_OF, fitPx, HAND, penColor, rise, say, tilt, widthIn } from './pieces.ts';

/**
 * In degrees. The words use it as a tag angle, while the underline and accents use the opposite
 * sign in screen coordinates.
 */
const SLANT = -5;
const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** The three strokes after the last letter: degrees from vertical, and length in font sizes. */
const ACCENTS = [
  [-50, 0.5],
  [-15, 0.62],
  [20, 0.5],
] as const;

/**
 * Uncovers the words from row to row as if written, then draws a wavy underline and three accent
 * strokes. The later strokes take their delays from write, so they follow the length of the text.
 */
export function handwrite(k: MotionKit): void {
  const { U, X, Y } = k;
  const color = penColor(k, sceneLook(k).good, WHITE);
  const { px, rows, rowY, width } = big(k, k.line(0, '대박 ㅋㅋ'), {
    cap: 150,
    share: 0.74,
    track: 0,
    font: FONT_OF.hand,
  });
  // Allows 90 ms for each character, spaces included. Five characters give 140 + 450 = 590 ms, and
  // from ten characters on the time stays at 1040.
  const write = 140 + Math.min(900, 90 * [...rows.join('')].length);
  for (const [i, row] of rows.entries()) {
    // The rows share the writing time equally, and row i starts when the one before it is
    // complete.
    const [w, y, span] = [widthIn(row, px, HAND), rowY(i), write / rows.length];
    // The ends of a long row are far above and below its middle.
    const reach = Math.max(px, 0.6 * px + (w / 2) * Math.sin(radians(-SLANT)));
    // The window is 0.3 of the font size wider than the row on each side, so that outlines aren't
    // cut off. With a row of 1000 units at size 100, reach is 60 + 500 * sin(5°), about 104.
    const reveal = unveil(
      k,
      X - w / 2 - 0.3 * px,
      y - reach,
      w + 0.6 * px,
      2 * reach,
      Math.round(i * span),
      Math.round(span),
    );
    const base = FONT_OF.hand + tilt(SLANT) + reveal;
    // The blurred copy lies slightly lower and goes first, so it acts as a shadow. It shares base
    // with the letters and is therefore uncovered together with them.
    emit(k, X, y + 0.08 * px, row, px, {
      color: BLACK,
      tags:
        base + stroke(k, BLACK, 0.07 * px) + blur(0.08 * px) + appear(k, 0, 80, { fill: '70', line: '70' }),
    });
    emit(k, X, y, row, px, {
      color,
      tags: `${base}${stroke(k, palette(k).line, 0.055 * px)}\\shad0${appear(k, 0, 60)}`,
    });
  }

  // Angles in tags run counter-clockwise, while y increases downwards.
  const [cos, sin] = [Math.cos(radians(-SLANT)), Math.sin(radians(-SLANT))];
  // Turns a point around the anchor by the slant of the words, so that the underline runs parallel
  // to them.
  const turn = (x: number, y: number): Pair => [
    X + (x - X) * cos - (y - Y) * sin,
    Y + (x - X) * sin + (y - Y) * cos,
  ];
  const foot = rowY(rows.length - 1) + 0.62 * px;
  // The 29 points span 96% of the text width. The sine runs through 4π and makes two full waves.
  const wave = times(29, (n) =>
    turn(X + (n / 28 - 0.5) * 0.96 * width, foot + 0.06 * px * Math.sin((4 * Math.PI * n) / 28)),
  );
  drawStroke(k, wave, {
    color,
    width: Math.max(6 * U, 0.09 * px),
    delay: write,
    dur: 420,
    pieces: 14,
    seed: 2,
  });
  // The accents fan out from a point beyond the upper right end of the first row, turned in the
  // same way as the underline.
  const [tipX, tipY] = turn(X + width / 2 + 0.2 * px, rowY(0) - 0.55 * px);
  for (const [n, [degrees, length]] of ACCENTS.entries()) {
    // A stroke begins 0.12 of the font size away from the tip, so the three don't touch. For a
    // length of 0.5 the distances are 0.12, 0.31 and 0.5.
    const points = [0, 0.5, 1].map((share): Pair => {
      const d = (0.12 + (length - 0.12) * share) * px;
      return [tipX + Math.sin(radians(degrees)) * d, tipY - Math.cos(radians(degrees)) * d];
    });
    // The first accent starts 40 ms before the underline is finished, and the others follow 70 ms
    // apart.
    drawStroke(k, points, {
      color,
      width: Math.max(5 * U, 0.07 * px),
      delay: write + 380 + 70 * n,
      dur: 140,
      pieces: 2,
      seed: n,
    });
  }
}

export function doodle(k: MotionKit): void {
  const { U, X, Y, W } = k;
  const color = penColor(k, '#ff3d6e', WHITE);
  // The radius respects the room and the distances to the top and bottom edges, but a minimum of
  // 80 units wins over all of them.
  const R = Math.max(80 * U, Math.min(200 * U, roomOf(k) / 2 - 60 * U, Y - 120 * U, k.H - Y - 60 * U));
  const [rx, ry] = [1.3 * R, 0.86 * R];
  // The pen turns through 400 degrees, so the last 40 overlap the start. There f is about 1.07 and
  // rising, and the line passes outside its own beginning instead of closing neatly.
  const loop = times(49, (n): Pair => {
    const t = n / 48;
    const angle = radians(-150 + 400 * t);
    const f = 1 + 0.05 * Math.sin(9 * t) + 0.5 * Math.max(0, t - 0.85);
    return [X + Math.cos(angle) * rx * f, Y + Math.sin(angle) * ry * f];
  });
  drawStroke(k, loop, { color, width: 15 * U, dur: 560, pieces: 22, seed: 4 });

  const label = k.line(0, '여기!');
  // The label gets the space to the right of the loop, but at least 160 units, so that it stays
  // readable when the anchor is near the edge.
  const lp = fitPx(
    k,
    label,
    76,
    Math.max(160 * U, Math.min(W - 40 * U, X + roomOf(k) / 2) - X - 0.5 * rx),
    HAND,
  );
  // Moves the label left when it would come closer than 30 units to the right edge.
  const lx = Math.min(X + 0.55 * rx, W - widthIn(label, lp, HAND) - 30 * U);
  // The label sits above the loop. Near the top of the frame the first term stops it from leaving
  // the picture, even if it then overlaps the loop.
  const ly = Math.max(0.8 * lp + 16 * U, Y - ry - 1.3 * lp);
  say(k, lx, ly, label, lp, {
    ...HAND,
    an: 7,
    shade: true,
    delay: 620,
    tags: tilt(-6) + rise(k, lx, ly, 620, { dy: 20, dur: 240 }),
  });

  // The arrow runs from beside the label to a point just inside the loop: 0.62 and 0.72 of the two
  // radii put it at about 0.95 of the way out.
  const [fromX, fromY, toX, toY] = [lx - 10 * U, ly + 0.7 * lp, X + 0.62 * rx, Y - 0.72 * ry];
  // The sideways bend is 0 at both ends and largest in the middle, so the bow doesn't move the
  // start or the tip.
  const shaft = [0, 0.33, 0.66, 1].map(
    (t): Pair => [fromX + (toX - fromX) * t - 26 * U * Math.sin(Math.PI * t), fromY + (toY - fromY) * t],
  );
  drawStroke(k, shaft, { color, width: 9 * U, delay: 700, dur: 220, pieces: 3, seed: 1 });
  // Uses the last segment of the shaft, not the whole line, so that the head follows the curve.
  // Adding π turns the direction back, and the barbs open 0.6 radians to each side of it.
  const back = Math.atan2(toY - shaft[2]![1], toX - shaft[2]![0]) + Math.PI;
  for (const [n, angle] of [back - 0.6, back + 0.6].entries()) {
    const barb: Pair = [toX + Math.cos(angle) * 34 * U, toY + Math.sin(angle) * 34 * U];
    drawStroke(k, [[toX, toY], barb], {
      color,
      width: 9 * U,
      taper: false,
      delay: 900 + 50 * n,
      dur: 80,
      pieces: 1,
      seed: n,
    });
  }
}
