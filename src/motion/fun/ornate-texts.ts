/** Draws big texts with ornaments: stars, paint, and gold with a crown. */

import { clamp } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  type BigFit,
  BLACK,
  beats,
  big,
  bigTextWidth,
  breathe,
  clipRect,
  crown,
  drip,
  drop,
  during,
  emit,
  every,
  FONTS,
  GOLD,
  inFrame,
  keysEnd,
  layered,
  leave,
  palette,
  roomOf,
  SPRING,
  scale,
  scaleKeys,
  stroke,
  type TextLook,
  trackedWidth,
  tracking,
  WHITE,
  whole,
} from '../style/index.ts';
import { onInk } from './pieces.ts';

/**
 * Draws a white copy of a row that is only visible inside a moving band. `from` and `to` are positions of the band's
 * left edge.
 */
function sweep(
  k: MotionKit,
  row: string,
  y: number,
  px: number,
  light: { at: number; from: number; to: number; band: number; tags: string },
): void {
  // The band reaches one font size above and below the row's middle, so just its horizontal
  // position changes.
  const bandAt = (x: number) => clipRect(x, y - px, x + light.band, y + px);
  // The times in the tag count from the start of the event, not of the motion, which is why
  // `light.at` appears in `during` alone. The event outlasts the sweep by 20 ms.
  const tags = `${light.tags}${bandAt(light.from)}\\t(0,600,${bandAt(light.to)})`;
  emit(k, k.X, y, row, px, { tags, ...during(k, light.at, 620) });
}

/** Draws a star that is only visible while it twinkles. */
function star(
  k: MotionKit,
  dx: number,
  y: number,
  s: number,
  look: { color: string; outline: number; twinkle: string },
): void {
  // The star rests at scale 0, so without the twinkle tags it would never show. `inFrame` corrects
  // the horizontal position; callers must keep `y` inside the frame themselves.
  k.shape(inFrame(k, k.X + dx, s), y, k.sparkleStar(s), {
    an: 5,
    color: look.color,
    tags: stroke(k, '#7a4a00', look.outline * s) + scale(0) + look.twinkle,
  });
}

/**
 * The first call fixes the shape of a twinkle, the second gets its start time from `every`.
 * `grown` must stay below 300 and `gone` above it. With (240, 110, 640) and a start of 200, the
 * star grows until 440, holds until 500 and is gone at 840.
 */
const twinkle = (grown: number, percent: number, gone: number) => (at: number) =>
  `\\t(${at},${at + grown},${scale(percent)})\\t(${at + 300},${at + gone},${scale(0)})`;

export function sparkle(k: MotionKit): void {
  const { H, U, X, Y } = k;
  const { px, rows, rowY, width, height } = big(k, k.line(0, '미모 열일 중'), { cap: 200, side: 130 * U });
  const { line, glow } = palette(k);
  const look: TextLook = {
    font: FONTS.round,
    face: '#fff6c8',
    line,
    stroke: 0.06,
    glow: { color: glow, width: 0.15, blur: 0.14, alpha: '60' },
  };
  for (const [index, row] of rows.entries()) {
    const [delay, y, w] = [120 * index, rowY(index), trackedWidth(row, px)];
    // The clip starts 0.2 of the font size left of the letters, and its final right edge lies as
    // far beyond them, so that outline and glow are not cut off.
    const left = X - w / 2 - 0.2 * px;
    const upTo = (right: number) => clipRect(left, y - px, right, y + px);
    k.entered(delay + 560);
    layered(k, X, y, row, px, look, {
      motion: breathe(k, delay + 900, { period: 1800, amount: 2 }) + leave(k),
      delay,
      fade: 200,
      extra: `${upTo(left + 1)}\\t(${delay},${delay + 560},0.7,${upTo(left + w + 0.4 * px)})`,
    });
    const tags = `${FONTS.round}${tracking(px)}\\bord0`;
    for (const at of beats(k, 2400, delay + 300, 6)) {
      sweep(k, row, y, px, { at, from: left, to: left + w + 0.15 * px, band: 0.25 * px, tags });
    }
  }

  const [half, top] = [width / 2, height / 2];
  // Offsets from the centre of the text, then the size in units.
  const stars = [
    [-half - 40 * U, -top - 10 * U, 92],
    [half + 30 * U, -top - 30 * U, 76],
    [half + 60 * U, 0.6 * top, 56],
    [-half - 20 * U, top + 24 * U, 62],
    [-0.3 * half, -top - 64 * U, 50],
    [0.5 * half, top + 48 * U, 46],
    [-half - 74 * U, 0.1 * top, 40],
  ] as const;
  for (const [n, [dx, dy, units]] of stars.entries()) {
    // Half the star plus 4 units is the least distance to the upper and lower edge: 50 units for
    // the star of size 92.
    const edge = (units / 2 + 4) * U;
    // Starts are 150 ms apart, from 200 to 1100 ms. That spreads the seven stars over one round of
    // 1050 ms, so they do not flash together.
    star(k, dx, clamp(Y + dy, edge, H - edge), units * U, {
      color: n % 2 ? WHITE : '#ffe066',
      outline: 0.05,
      twinkle: every(k, 1050, 200 + 150 * n, 28, twinkle(240, 110, 640)),
    });
  }
}

export function graffiti(k: MotionKit): void {
  const { H, U, X, Y } = k;
  const { px, rows, rowY, width, height } = big(k, k.line(0, '완전 찐이다'), { side: 60 * U });
  const { face, line, deep } = palette(k);
  const spray = onInk(k) ? '#ff3fa4' : deep;
  // Turns by 4 degrees around the given height. A row turns around its own middle, while the drips
  // turn around the middle of the whole text.
  const tilt = (y: number) => whole`\\org(${X},${y})\\frz4`;
  const look: TextLook = {
    face,
    line,
    stroke: 0.075,
    glow: { color: spray, width: 0.14, blur: 0.1, alpha: '68' },
    hard: { color: line, dx: 0.05, dy: 0.06 },
  };

  // Maps a share of the text's width to a position: 0 is the left edge, 0.5 is X and 1 is the
  // right edge.
  const across = (share: number) => X + (share - 0.5) * width;
  // The drips begin behind the letters.
  const foot = Y + height / 2 - 0.32 * px;
  for (const [n, share] of [0.12, 0.37, 0.63, 0.88].entries()) {
    const w = (14 + 6 * (n % 2)) * U;
    // The lengths grow from 60 to 114 units but stop 20 units above the bottom of the frame, with
    // a minimum of 20.
    const length = Math.max(20 * U, Math.min((60 + 18 * n) * U, H - 20 * U - foot));
    // The first drip starts at 560 ms, after the first row has been wiped in at 520.
    const at = 560 + 120 * n;
    const runs = `\\fscy0\\t(${at},${at + 700},0.6,\\fscy100)`;
    k.shape(across(share) - w / 2, foot, drip(w, length), {
      color: face,
      tags: stroke(k, line, 4 * U) + drop(k, line, 3 * U, 4 * U) + tilt(Y) + runs + appear(k, at, 80),
    });
  }
  for (const [index, row] of rows.entries()) {
    const [delay, y, w] = [160 * index, rowY(index), trackedWidth(row, px)];
    // The ends of a long tilted row are far above and below its middle.
    const reach = Math.max(px, 0.7 * px + 0.035 * w);
    // The wipe's rectangle must hold the tilted row. Half the width times the sine of 4 degrees is
    // about 0.035 * w, the rise used in `reach`. With px = 200 and w = 2000 that gives 140 + 70 =
    // 210, more than the font size.
    layered(k, X, y, row, px, look, {
      motion:
        scaleKeys(k, delay, 108, [[520, 100]]) +
        breathe(k, delay + 1500, { period: 1700, amount: 2 }) +
        leave(k),
      delay,
      fade: 120,
      extra: tilt(y) + k.wipe(X - w / 2 - 0.3 * px, y - reach, w + 0.6 * px, 2 * reach, delay, 520),
    });
  }
  for (let n = 0; n < 8; n += 1) {
    const d = (9 + 5 * (n % 3)) * U;
    const away = height / 2 + (14 + 9 * (n % 4)) * U;
    // Stepping by 37 modulo 100 scatters the specks without chance, at 0, 37, 74, 11 and so on, so
    // the picture is the same each time. Odd specks go above the text and even ones below.
    k.shape(inFrame(k, across(((37 * n) % 100) / 100), d), n % 2 ? Y - away : Y + away, k.disc(d), {
      an: 5,
      color: spray,
      alpha: '40',
      tags: appear(k, 200 + 40 * n, 100, { fill: '40' }),
    });
  }
  k.entered(1400);
}

const GOLD_SHADOW = '#1a0f00';

/** Draws the crown that falls onto the text with its centre at `cy`, and the stars around both. */
function crownAndStars(k: MotionKit, { px, width, height }: BigFit, cy: number): void {
  const { U, X } = k;
  // `goldCaption` uses the same 0.85 for the crown's height when it makes room above the text.
  // Change both together.
  const [cw, ch] = [1.45 * px, 0.85 * px];
  const edge = (share: number) => stroke(k, GOLD.line, share * Math.max(2 * U, 0.045 * px));
  // The turn is around the crown's centre, not that of the single part, so parts with these tags
  // swing as one body. The crown tips over to 5 degrees when it lands at 520 ms and is level at
  // 680, the time reported below.
  const tips = whole`\\org(${X},${cy})\\frz-12\\t(260,520,\\frz5)\\t(520,680,\\frz0)`;
  function part(dx: number, dy: number, path: string, color: string, tags: string): void {
    // `dx` and `dy` are shares of the crown's width and height. With px = 200 the crown is 290 by
    // 170, so 0.3 and 0.36 mean 87 to the right and about 61 down.
    const [x, y] = [X + dx * cw, cy + dy * ch];
    k.shape(x, y, path, {
      an: 5,
      color,
      tags: tags + appear(k, 260, 120),
      move: [x, y - 90 * U, x, y, 260, 520],
    });
  }
  // The order builds the crown from back to front: body, lighter inner shape, band, then the
  // stones on the band.
  part(0, 0, crown(cw, ch), '#f2b938', edge(1) + drop(k, GOLD_SHADOW, 0, 0.05 * px) + tips);
  part(0, -0.12, crown(0.78 * cw, 0.52 * ch), '#ffe48a', tips);
  part(0, 0.36, k.rrect(0.98 * cw, 0.24 * ch, 0.06 * ch), '#c98a1e', edge(0.8) + tips);
  for (const dx of [-0.3, 0, 0.3]) part(dx, 0.36, k.disc(0.13 * ch), '#ff4d6d', edge(0.5) + tips);
  // `dx` is 0 for the middle ball and so counts as false, which gives it the higher place and the
  // red colour.
  for (const dx of [-0.5, 0, 0.5])
    part(dx, dx ? -0.28 : -0.5, k.disc(0.2 * ch), dx ? '#4dd2ff' : '#ff4d6d', edge(0.6));
  k.entered(680);

  const stars = [
    [-0.75 * cw, -0.3 * ch, 0.42],
    [0.72 * cw, -0.1 * ch, 0.3],
    [width / 2 + 0.1 * px, 0.3 * height, 0.26],
    [-width / 2 - 0.05 * px, 0.45 * height, 0.22],
    [0.35 * cw, -0.95 * ch, 0.18],
  ] as const;
  for (const [n, [dx, dy, share]] of stars.entries()) {
    // Stars stay at least their own size below the top edge, since the crown may stand close to
    // it.
    star(k, dx, Math.max(share * px, cy + dy), share * px, {
      color: n % 2 ? WHITE : '#fff1c4',
      outline: 0.06,
      twinkle: every(k, 1300, 650 + 260 * n, 25, twinkle(260, 105, 700)),
    });
  }
}

export function goldCaption(k: MotionKit): void {
  const { H, U, X, Y } = k;
  const fit = big(k, k.line(0, '오늘의 주인공'), { cap: 210, share: 0.84, side: 40 * U });
  const { px, rows, height } = fit;
  const sub = k.line(1);
  // The added 0.2 for each character matches the `\fsp` spacing used when this line is written.
  // The lower limit of 0.3 prevents a division by zero for an empty text.
  const subPx = Math.min(
    0.4 * px,
    (0.8 * roomOf(k)) / Math.max(0.3, bigTextWidth(sub, 1) + 0.2 * [...sub].length),
  );
  const ch = 0.85 * px;
  // Positive when the crown would rise above a margin of 6 units; 1.15 crown heights are reserved
  // over the text.
  const overTop = 6 * U - (Y - height / 2 - 1.15 * ch);
  const overBottom = Y + height / 2 + (sub ? 1.9 * subPx : 0.25 * px) - (H - 6 * U);
  // The top has priority: the picture moves down if the crown sticks out, and otherwise up by what
  // is too low. With U = 1, Y = 300, a text height of 400 and px = 200, the crown's top would be
  // at -95.5, so the nudge is 101.5 down.
  const nudge = overTop > 0 ? overTop : -Math.max(0, overBottom);

  const look: TextLook = {
    face: GOLD.base,
    line: GOLD.line,
    stroke: 0.09,
    glow: { color: palette(k).glow, width: 0.14, blur: 0.16, alpha: '90' },
    soft: { dy: 0.16, blur: 0.08, alpha: '80' },
    hard: { color: GOLD_SHADOW, dx: 0, dy: 0.07 },
    bands: GOLD.bands,
  };
  for (const [index, row] of rows.entries()) {
    // The nudge must go to the rows, the crown and the small line alike, or they drift apart.
    const [delay, y, w] = [120 * index, fit.rowY(index) + nudge, trackedWidth(row, px)];
    const held = breathe(k, keysEnd(delay, SPRING) + 300, { period: 2400, amount: 2 });
    layered(k, X, y, row, px, look, {
      motion: scaleKeys(k, delay, 0, SPRING) + held + leave(k),
      delay,
      fade: 200,
    });
    const from = X - w / 2 - 0.3 * px;
    const tags = `${FONTS.big}${tracking(px)}\\bord0\\1a&H20&`;
    for (const at of beats(k, 2600, delay + 600, 6)) {
      sweep(k, row, y, px, { at, from, to: from + w + 0.4 * px, band: 0.22 * px, tags });
    }
  }
  // The centre lies 0.58 crown heights above the text, which leaves a gap of 0.08 below the
  // crown's body.
  crownAndStars(k, fit, Y + nudge - height / 2 - 0.58 * ch);

  if (!sub) return;
  const edge = stroke(k, GOLD.line, 0.1 * subPx) + drop(k, BLACK, 0, 0.07 * subPx);
  // Anchor 8 makes the position the top edge of the line. The 1.9 sizes reserved in `overBottom`
  // cover this gap of 0.4 and the line itself.
  emit(k, X, Y + nudge + height / 2 + 0.4 * subPx, sub, subPx, {
    an: 8,
    color: '#ffe9a8',
    tags: whole`${FONTS.big}\\fsp${0.2 * subPx}${edge}${appear(k, 700, 300, { shadow: '60' })}`,
  });
}
