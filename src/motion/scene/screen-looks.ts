/** Draws looks of the whole screen: black, faded like old film, or like an old television's channel display. */

import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  emit,
  every,
  filmGrain,
  infoWidth,
  leave,
  onColor,
  rectPath,
  sceneLook,
  stepsFrom,
  stroke,
  switchAt,
  themeId,
  tracking,
  vignette,
} from '../style/index.ts';
import {
  FONT_OF,
  fillAlpha,
  fitPx,
  flank,
  fullFrame,
  type Lettering,
  roomRight,
  SERIF,
  say,
  tween,
  widthIn,
  wrapPx,
} from './pieces.ts';

export function blackout(k: MotionKit): void {
  const { U, W } = k;
  const { hot } = sceneLook(k);
  fullFrame(k, { color: BLACK, tags: appear(k, 0, 180) });
  vignette(k, { alpha: '00', fade: 180 });
  filmGrain(k, { alpha: 'C8', count: 30, delay: 200 });
  const { px, rows } = wrapPx(k, k.line(0, '그날 밤...'), 92, Math.min(W - 160 * U, 920 * U), 2, SERIF);
  const small = k.line(1);
  const type: Lettering = { font: 'title', track: 0.12 };
  const sp = small ? fitPx(k, small, 50, W - 200 * U, type) : 0;
  const rowsH = rows.length * 1.36 * px;
  const top = (k.H - rowsH - 2.2 * sp) / 2;
  for (const [i, row] of rows.entries()) {
    const t = 360 + 260 * i;
    say(k, W / 2, top + (i + 0.5) * 1.36 * px, row, px, {
      ...SERIF,
      track: 0.3,
      color: '#f4efe6',
      delay: t,
      fade: 700,
      tags: blur(0.12 * px) + tween(t, t + 900, tracking(px, 0.02) + blur(0), 0.5),
    });
  }
  if (!small) return;
  const [y, delay] = [top + rowsH + 1.2 * sp, 760 + 120 * rows.length];
  say(k, W / 2, y, small, sp, { ...type, color: hot, delay, fade: 300 });
  flank(k, y, widthIn(small, sp, type) / 2 + 20 * U, 50 * U, 3 * U, {
    color: hot,
    tags: appear(k, delay, 300),
  });
}

const TINTS = { ink: '#6b4a2b', white: '#5b5b5b', yellow: '#6b5420', red: '#5e2a22', blue: '#2b3f5e' };
const CREAM = '#f6e7c8';

export function flashback(k: MotionKit): void {
  const { U, W } = k;
  const flicker = every(
    k,
    260,
    400,
    18,
    (at) => switchAt(at, fillAlpha('9C')) + switchAt(at + 90, fillAlpha('A6')),
  );
  fullFrame(k, { color: TINTS[themeId(k)], tags: appear(k, 0, 320, { fill: 'A4' }) + flicker });
  vignette(k, { color: '#1a0f05', fade: 360, band: 0.16, alpha: '50' });
  vignette(k, { color: '#1a0f05', fade: 360, band: 0.36, alpha: '90' });
  filmGrain(k, { color: '#fff6e0', count: 44, delay: 300 });
  filmGrain(k, { color: BLACK, alpha: 'A8', count: 30, delay: 380, period: 300 });

  const label = k.line(0, '회상');
  const type: Lettering = { font: 'title', track: 0.3 };
  const lp = fitPx(k, label, 60, W - 260 * U, type);
  const { px, rows } = wrapPx(k, k.line(1), 104, W - 160 * U, 2, SERIF);
  const below = rows.length > 0 ? 0.4 * lp + rows.length * 1.34 * px : 0;
  const y = Math.max(lp, 0.55 * k.H - below / 2);
  say(k, W / 2, y, label, lp, { ...type, color: CREAM, delay: 380, fade: 400 });
  flank(k, y, widthIn(label, lp, type) / 2 + 30 * U, 80 * U, 4 * U, {
    color: CREAM,
    tags: appear(k, 420, 400, { fill: '40' }),
  });
  for (const [r, row] of rows.entries()) {
    const tags =
      FONT_OF.serif +
      stroke(k, BLACK, 0.1 * px) +
      blur(0.12 * px) +
      appear(k, 560 + 180 * r, 600, { line: 'A0' });
    emit(k, W / 2, y + 1.4 * lp + (1.34 * r + 0.6) * px, row, px, { color: CREAM, tags });
  }
  k.entered(560 + 180 * rows.length + 600);
}

export function osd(k: MotionKit): void {
  const { U, X, Y } = k;
  const { neon } = sceneLook(k);
  const [channel, name] = [k.line(0, 'CH 07'), k.line(1)];
  const px = fitPx(k, `${channel} ${name}`, 72, roomRight(k) - 120 * U);
  const [h, pad, cell] = [1.9 * px, 0.32 * px, infoWidth(channel, px, 0.04) + 0.9 * px];
  const w = 2 * pad + cell + (name ? infoWidth(name, px) + 0.9 * px : 0);
  const on = `\\fscy4${tween(0, 90, '\\fscy100')}${leave(k)}`;
  const box = k.rrect(w, h, 14 * U);
  k.shape(X, Y, box, {
    color: '#06080c',
    tags: stroke(k, neon, 3 * U) + appear(k, 0, 60, { fill: '30', line: '60' }) + on,
  });
  k.shape(X, Y, box, {
    color: neon,
    tags: stroke(k, neon, 6 * U) + blur(16 * U) + appear(k, 0, 60, { fill: 'FF', line: 'B0' }) + on,
  });
  k.shape(X + pad, Y + pad, k.rrect(cell, h - 2 * pad, 8 * U), { color: neon, tags: appear(k, 60, 60) + on });
  say(k, X + pad + cell / 2, Y + h / 2, channel, px, {
    font: 'title',
    track: 0.04,
    color: onColor(neon),
    delay: 80,
    fade: 60,
    tags: on,
  });
  if (name) {
    say(k, X + pad + cell + 0.45 * px, Y + h / 2, name, px, {
      an: 4,
      font: 'title',
      delay: 120,
      fade: 60,
      tags: stroke(k, neon, 0.04 * px) + blur(0.05 * px) + on,
    });
  }
  const stripes = stepsFrom(3 * U, 6 * U, (y) => y < h).map((y) => rectPath(0, y, w, y + 2 * U));
  const glitches = every(
    k,
    2400,
    1400,
    4,
    (at) => switchAt(at, fillAlpha('80')) + switchAt(at + 80, fillAlpha('B8')),
  );
  k.shape(X, Y, stripes.join(' '), { color: BLACK, alpha: 'B8', tags: glitches + on });
  k.entered(160);
}
