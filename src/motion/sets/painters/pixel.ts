/** Draws the window of a retro game, in which nothing moves smoothly. */

import type { SetKind } from '../../catalogue.ts';
import type { MotionKit } from '../../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  clipRect,
  DOT_COIN,
  DOT_HEART,
  DOT_STAR,
  dotArt,
  drop,
  every,
  onColor,
  pixelRectPath,
  scale,
  stepsFrom,
  switchAt,
  times,
  WHITE,
} from '../../style/index.ts';
import { refit } from '../fitting.ts';
import { chipAt, rowsOf, type SetBox } from '../layout.ts';
import {
  flash,
  hair,
  inscribe,
  leftOf,
  type Painter,
  put,
  putCentred,
  type RowWriter,
  ruling,
  writeRows,
} from '../pieces.ts';

/**
 * Each string is one row of dots and # marks a filled one, which gives a triangle pointing right,
 * four dots wide and seven high.
 */
const DOT_CURSOR = ['#...', '##..', '###.', '####', '###.', '##..', '#...'];
/** Step size of the window's corners, in units. */
const STAIR = 10;

/** Moves in four jumps, 80 ms apart. */
function jumps(k: MotionKit, d: number, tagsOf: (jump: number) => string): string {
  // The last of the four jumps comes at d + 240, so that is when the movement ends.
  k.entered(d + 240);
  return times(4, (jump) => switchAt(d + 80 * jump, tagsOf(jump))).join('');
}

/**
 * The shape is hidden at scale 0 until d, then shows at 40, 75, 106 and finally 100 percent,
 * without any step in between. The list needs one entry for each of the four jumps.
 */
const snap = (k: MotionKit, d: number) => scale(0) + jumps(k, d, (jump) => scale([40, 75, 106, 100][jump]!));

/**
 * Reveals a row in quarters by widening a clip, while the text itself stays where it is.
 */
function typed(k: MotionKit, color: string): RowWriter {
  return (row, d) => {
    const [left, edge] = [leftOf(row), 8 * k.U];
    const upTo = (right: number) => clipRect(left - edge, row.y - edge, right, row.y + row.lh + edge);
    // The steps cover the row and a margin at both ends. For a row 400 wide at U 1, the right edge
    // moves to 104, 208, 312 and 416 from the text's left, so the last step also uncovers the
    // shadow.
    const quarters = jumps(k, d, (jump) => upTo(left + ((row.w + 2 * edge) * (jump + 1)) / 4));
    // Rounding to whole pixels keeps the shadow's edge crisp, and it is at least 2 deep: px 50
    // gives 3, px 20 gives 2.
    const depth = Math.max(2, Math.round(0.06 * row.px));
    // The first clip is a strip one unit wide that ends 7 units before the text, so no letter
    // shows until the first jump.
    put(k, row, color, drop(k, BLACK, depth, depth) + upTo(left - 7 * k.U) + quarters);
  };
}

/**
 * Draws the bar with the kicker at the left and three hearts at the right. The kicker is written
 * here because the writers below have none for it.
 */
function titleBar(k: MotionKit, kind: SetKind, box: SetBox, key: string): void {
  const { U } = k;
  const { u } = box;
  const c = STAIR * U;
  const [x, y, h] = [box.x0 + 2 * c, box.y0 + 2 * c, 92 * u];
  const heartX = (heart: number) => box.x1 - 2 * c - 40 * U - (2 - heart) * 63 * u;
  k.shape(x, y, pixelRectPath(box.w - 4 * c, h, 0.6 * c), { color: '#2a2a52', tags: appear(k, 240, 1) });
  for (const kicker of rowsOf(box, 'kicker')) {
    // The track is stored as a fraction of the size, so spacing shrinks along with the text: 3
    // units at full size, 1.5 at half. The width limit makes the kicker end 16 units before the
    // first heart.
    const { text, px, font, track } = refit(
      { ...kicker, px: 40 * u, track: (3 * U) / (40 * u) },
      heartX(0) - x - 46 * U,
    );
    const tags = drop(k, BLACK, 3 * U, 3 * U) + appear(k, 280, 1);
    inscribe(k, x + 30 * U, y + h / 2, { text, px, font, spacing: (px * track) / U }, key, tags, 4);
  }
  for (const heart of [0, 1, 2]) {
    // In the outro the rightmost heart is grey, as if a life had been lost.
    const color = kind === 'outro' && heart === 2 ? '#3a3a5c' : '#ff4d6d';
    k.shape(heartX(heart), y + (h - 42 * u) / 2, dotArt(DOT_HEART, 7 * u), {
      color,
      tags: appear(k, 320 + 80 * heart, 1),
    });
  }
}

export const pixel: Painter = (k, kind, box, key) => {
  const { U } = k;
  const { x0, y0, w, h, cx, cy, u } = box;
  const c = STAIR * U;
  const snapped = (x: number, y: number, path: string, color: string, d: number, tags = '') =>
    k.shape(x, y, path, { an: 5, color, tags: snap(k, d) + tags });
  const frame = pixelRectPath(w, h, c);
  // Shadow, frame and inner window snap at the same moment about nearly the same centre, so they
  // look like one window. The inner one is 2.4 steps smaller, which leaves a border of 12 units.
  snapped(cx + 14 * U, cy + 14 * U, frame, '#05050c', 0, appear(k, 0, 1, { fill: '40' }));
  snapped(cx, cy, frame, key, 0);
  snapped(cx, cy, pixelRectPath(w - 2.4 * c, h - 2.4 * c, c), '#16162e', 0);
  titleBar(k, kind, box, key);
  const twinkle = every(k, 900, 1500, 8, (at) => flash(at, 200, '50', '00'));
  snapped(box.x1 - 30 * U, y0 - 16 * U, dotArt(DOT_STAR, 9 * U), '#ffd23f', 400, twinkle);
  k.shape(x0 - 6 * U, box.y1 - 40 * U, dotArt(DOT_COIN, 9 * U), { color: '#ffc43d', tags: snap(k, 480) });
  // All the lines form a single path and stay two corner steps away from the window's edges. They
  // are painted before the rows, so they do not cross the text.
  const scanlines = ruling(
    stepsFrom(2 * c, 8 * U, (y) => y < h - 2 * c),
    w,
    2 * c,
    hair(k),
  );
  k.shape(x0, y0, scanlines, { color: BLACK, tags: appear(k, 300, 1, { fill: 'B8' }) });

  writeRows(box, 380, 160, {
    head: typed(k, key),
    title: typed(k, WHITE),
    sub: typed(k, '#a9b4ff'),
    item(row, d) {
      typed(k, row.index === 0 ? key : '#e8e8ff')(row, d);
      // Only the first item looks selected, with the key colour and a cursor that starts blinking
      // 400 ms after it appears.
      if (row.index > 0) return;
      const tags = appear(k, d, 1) + every(k, 500, d + 400, 14, (at) => flash(at, 250, 'FF', '00'));
      k.shape(row.x - 50 * u, row.mid - 17 * u, dotArt(DOT_CURSOR, 5 * u), { color: key, tags });
    },
    cta(row, d) {
      const chip = chipAt(row);
      const button = pixelRectPath(chip.w, chip.h, 6 * U);
      snapped(chip.cx + 6 * U, chip.cy + 6 * U, button, BLACK, d);
      snapped(
        chip.cx,
        chip.cy,
        button,
        key,
        d,
        every(k, 900, d + 700, 6, (at) => flash(at, 200, '70', '00')),
      );
      // The label waits for the button's last jump at d + 240, so it never stands on a button that
      // is still growing.
      putCentred(k, row, chip.cx, chip.cy, onColor(key), appear(k, d + 240, 1));
    },
  });
};
