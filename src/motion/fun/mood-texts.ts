/** Draws round, soft texts that express a mood: sweating or whispering. */

import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  type BigFit,
  BLACK,
  big,
  blur,
  breathe,
  drop,
  during,
  emit,
  every,
  FONTS,
  inFrame,
  layered,
  leave,
  palette,
  roomOf,
  scaleKeys,
  stroke,
  type TextLook,
  trackedWidth,
  WHITE,
} from '../style/index.ts';
import { onInk, sizeFor, whiteFace } from './pieces.ts';

const DEEP_WATER = '#0b3a5c';

/** Draws three drops that run down beside the text, starting `wave` ms into the motion. */
function sweatDrops(k: MotionKit, { width, height }: BigFit, wave: number): void {
  const { H, U } = k;
  // `half` is a distance from the centre, to which k.X is added later, but `top` is already a
  // position in the frame.
  const [half, top] = [width / 2, k.Y - height / 2];
  const drops = [
    { dx: half + 46 * U, at: top + 6 * U, delay: 0, s: 100 * U },
    { dx: half + 116 * U, at: top + 0.45 * height, delay: 260, s: 76 * U },
    { dx: -half - 64 * U, at: top + 2 * U, delay: 520, s: 86 * U },
  ];
  for (const { dx, at, delay, s } of drops) {
    const x = inFrame(k, k.X + dx, 0.7 * s + 8 * U);
    // The upper limit is applied last, so in a very low frame a drop keeps clear of the top edge
    // first.
    const y = Math.max(s / 2 + 6 * U, Math.min(H - 1.6 * s, at));
    // The fall shrinks near the bottom edge and becomes 0 when there is no room. With H = 1080, U
    // = 1 and s = 100, a drop at y = 920 still falls the full 70, but one at 980 falls 40.
    const fall = Math.max(0, Math.min(70 * U, H - y - s / 2 - 10 * U));
    // Fades a drop in over 120 ms and out again from 640 to 860 ms after its delay, just as its
    // fall ends. The last drop is gone at 520 + 860 = 1380 ms, before the next wave at 1500.
    const passing = (hidden: string, shown: string) =>
      `${hidden}\\t(${delay},${delay + 120},${shown})\\t(${delay + 640},${delay + 860},${hidden})`;
    const falling = (cx: number, cy: number, path: string, color: string, tags: string) =>
      k.shape(cx, cy, path, {
        an: 5,
        color,
        tags,
        move: [cx, cy, cx, cy + fall, delay, delay + 860],
        ...during(k, wave),
      });
    const edge = stroke(k, DEEP_WATER, 4 * U) + drop(k, BLACK, 0, 5 * U);
    // Fill, outline and shadow get separate alphas because the shadow ends half transparent. The
    // highlight below has no such edge and can use one alpha.
    falling(
      x,
      y,
      k.teardrop(s),
      '#7fd0ff',
      edge + passing('\\1a&HFF&\\3a&HFF&\\4a&HFF&', '\\1a&H00&\\3a&H00&\\4a&H80&'),
    );
    falling(x - 0.12 * s, y + 0.14 * s, k.disc(0.2 * s), WHITE, passing('\\alpha&HFF&', '\\alpha&H00&'));
  }
}

export function sweat(k: MotionKit): void {
  const fit = big(k, k.line(0, '어... 그게'), {
    cap: 220,
    share: 0.78,
    side: 150 * k.U,
    font: FONTS.round,
  });
  const look: TextLook = {
    font: FONTS.round,
    face: whiteFace(k),
    line: palette(k).line,
    stroke: 0.09,
    soft: { dy: 0.16, alpha: '90' },
    hard: { color: DEEP_WATER, dx: 0, dy: 0.06 },
  };
  // Built once outside the loop, so the rows tremble in step although they enter one after
  // another.
  const tremble = every(k, 1300, 520, 8, (at) => k.shake(at, [-2, 2, -2, 2, 0]));
  for (const [index, row] of fit.rows.entries()) {
    const delay = 70 * index;
    const motion =
      scaleKeys(k, delay, 60, [
        [180, 112, 0.6],
        [110, 97],
        [90, 100],
      ]) +
      tremble +
      leave(k);
    layered(k, k.X, fit.rowY(index), row, fit.px, look, { motion, delay, fade: 100 });
  }
  // A wave must start more than 300 ms before the end, and there are at most 20. A motion of 5000
  // ms gets four, at 0, 1500, 3000 and 4500.
  for (let wave = 0; wave < 20 && 1500 * wave < k.ms - 300; wave += 1) sweatDrops(k, fit, 1500 * wave);
}

export function whisper(k: MotionKit): void {
  const { X, Y, U } = k;
  // One tracking value serves the fitting, the drawing and the measuring of the last row. If they
  // differed, the dots would not sit where the text ends.
  const track = 0.02;
  const { px, rows, rowY, height } = big(k, k.line(0, '쉿, 이건 비밀인데'), {
    cap: 170,
    side: 110 * U,
    track,
    font: FONTS.round,
  });
  const { line } = palette(k);
  const face = onInk(k) ? '#f4f1ff' : palette(k).face;
  const look: TextLook = {
    font: FONTS.round,
    tracking: track,
    face,
    line,
    stroke: 0.05,
    soft: { dy: 0.08, blur: 0.12 },
  };
  for (const [index, row] of rows.entries()) {
    const delay = 140 * index;
    // The blur clears over the same 560 ms as the fade, and breathing starts 240 ms after both are
    // done.
    layered(k, X, rowY(index), row, px, look, {
      motion: breathe(k, delay + 800, { period: 2200, amount: 2 }) + leave(k),
      delay,
      fade: 560,
      rise: 26 * U,
      extra: `${blur(0.06 * px)}\\t(${delay},${delay + 560},\\blur0)`,
    });
  }

  const d = 0.14 * px;
  const behind = X + 0.46 * trackedWidth(rows.at(-1)!, px, track, FONTS.round) + 0.2 * px;
  // One blink takes 1200 of the 1600 ms in a round. The dots start 220 ms apart, so in the first
  // round they are lit together from 1260 to 1800 ms before going out in turn.
  const blink = (at: number) =>
    `\\t(${at},${at + 120},\\alpha&H10&)\\t(${at + 1100},${at + 1200},\\alpha&HFF&)`;
  for (const dot of [0, 1, 2]) {
    k.shape(inFrame(k, behind + 1.6 * dot * d, d), rowY(rows.length - 1) + 0.28 * px, k.disc(d), {
      an: 5,
      color: face,
      tags: `${stroke(k, line, 0.18 * d)}\\alpha&HFF&${every(k, 1600, 700 + 220 * dot, 20, blink)}`,
    });
  }

  const remark = k.line(1);
  if (!remark) return;
  // The remark is at most half as large as the main text, and smaller if it would be wider than
  // 0.9 of the room.
  const size = Math.min(0.5 * px, sizeFor(remark, 0.9 * roomOf(k)));
  emit(k, X, Y + height / 2 + 0.25 * size, remark, size, {
    an: 8,
    color: face,
    tags: FONTS.round + stroke(k, line, 0.07 * size) + appear(k, 700, 300, { fill: '30', line: '30' }),
  });
}
