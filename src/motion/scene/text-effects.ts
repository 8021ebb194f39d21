/** Draws one big line that lights up, is marked, bounces or is sung. */

import { graphemesOf } from '#shared/letters.ts';
import { clamp } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  big,
  bigTextWidth,
  blur,
  clipRect,
  drop,
  emit,
  every,
  infoWidth,
  layered,
  leave,
  neonShape,
  neonText,
  type Pair,
  palette,
  polygon,
  roomOf,
  scale,
  sceneLook,
  seeded,
  stroke,
  themeId,
  times,
  tracking,
  unveil,
  WHITE,
} from '../style/index.ts';
import {
  centred,
  FONT_OF,
  fillAlpha,
  grow,
  HIDDEN,
  rise,
  roomTall,
  thereAndBack,
  tilt,
  tween,
  vanish,
} from './pieces.ts';

const FRAME_TUBES = { ink: '#ff4fd8', white: '#39e5ff', yellow: '#ff7a45', red: WHITE, blue: WHITE };

export function neonOn(k: MotionKit): void {
  const { U, X, Y } = k;
  const { neon } = sceneLook(k);
  const { px, rows, rowY, width, height } = big(k, k.line(0, '심야 영업'), {
    cap: 170,
    share: 0.66,
    track: 0.02,
    font: FONT_OF.hand,
  });
  const w = Math.min(roomOf(k) - 30 * U, width + 1.1 * px);
  const h = clamp(roomTall(k, 40), 0, height + 0.9 * px);
  // A dark wall is added, because bright neon tubes couldn't be seen on bright footage.
  const wall = k.rrect(w, h, 40 * U);
  centred(k, X, Y, wall, BLACK, blur(24 * U) + appear(k, 0, 200, { fill: '60' }));
  centred(
    k,
    X,
    Y,
    k.rrect(0.8 * w, 0.7 * h, 0.35 * h),
    neon,
    blur(80 * U) + appear(k, 460, 440, { fill: 'E2' }),
  );
  for (const [i, row] of rows.entries()) neonText(k, X, rowY(i), row, px, { color: neon, delay: 80 * i });
  neonShape(k, X - w / 2, Y - h / 2, wall, 0.5 * px, {
    color: FRAME_TUBES[themeId(k)],
    delay: 340,
  });
}

const MARKER_INKS = { ink: '#fff034', white: '#ff4fa8', yellow: '#b8ff3a', red: '#ff5e5e', blue: '#3fe0ff' };

/** Returns one stroke of a highlighter with rough edges. */
function markerBand(w: number, h: number, px: number, seed: number): string {
  const rand = seeded(seed);
  const edges = times(13, (j): [top: Pair, bottom: Pair] => [
    [(w * j) / 12, rand() * 0.1 * h],
    [(w * (12 - j)) / 12, h - rand() * 0.12 * h],
  ]);
  return polygon([
    [0, 0.15 * h],
    ...edges.map(([top]) => top),
    [w + 0.05 * px, 0.5 * h],
    ...edges.map(([, bottom]) => bottom),
    [-0.04 * px, 0.6 * h],
  ]);
}

const outlined = (k: MotionKit, px: number, track: number) =>
  FONT_OF.title + tracking(px, track) + stroke(k, palette(k).line, 0.07 * px);

export function marker(k: MotionKit): void {
  const ink = MARKER_INKS[themeId(k)];
  const track = -0.02;
  const { px, rows, rowY } = big(k, k.line(0, '여기가 핵심'), {
    cap: 140,
    share: 0.74,
    track,
    font: FONT_OF.title,
  });
  for (const [i, row] of rows.entries()) {
    const [w, h, y, t] = [infoWidth(row, px, track) + 0.36 * px, 0.62 * px, rowY(i), 260 + 380 * i];
    const [x, band] = [k.X - w / 2, markerBand(w, h, px, 5 + i)];
    const sweep = tilt(1.2) + unveil(k, x - 0.1 * px, y - px, w + 0.3 * px, 2 * px, t, 380);
    k.shape(x, y - 0.05 * h, band, { color: ink, tags: appear(k, t, 40) + sweep });
    k.shape(x, y - 0.05 * h, band, {
      color: k.mixColor(ink, WHITE, 0.45),
      tags: `\\fscy42${blur(0.04 * px)}${appear(k, t + 60, 80, { fill: '70' })}${sweep}`,
    });
    const entry = appear(k, 80 * i, 140, { shadow: '60' }) + grow(k, 80 * i, 102, 200, 140, 90);
    emit(k, k.X, y, row, px, {
      tags: outlined(k, px, track) + drop(k, BLACK, 0.03 * px, 0.05 * px) + entry + leave(k),
    });
  }
}

const squashed = (wide: number, tall: number) => `\\fscx${wide}\\fscy${tall}`;

export function bounceText(k: MotionKit): void {
  const { face, line, deep } = palette(k);
  const { px, rows, rowY } = big(k, k.line(0, '통통 튀어요'), { cap: 150, share: 0.76, track: 0 });
  let n = 0;
  for (const [i, row] of rows.entries()) {
    let right = k.X - bigTextWidth(row, px) / 2;
    for (const sign of graphemesOf(row)) {
      const w = bigTextWidth(sign, px);
      right += w;
      if (!sign.trim()) continue;
      const [x, y, t] = [right - w / 2, rowY(i) + 0.5 * px, 60 * n];
      const landing =
        squashed(86, 120) +
        tween(t + 260, t + 320, squashed(118, 78)) +
        tween(t + 320, t + 440, scale(100), 1.4);
      const waves = every(k, 1400, 900 + 70 * n, 6, (at) =>
        thereAndBack(at, 160, squashed(94, 112), 180, scale(100)),
      );
      const motion = rise(k, x, y, t, { dy: -160, dur: 260 }) + landing + waves + leave(k);
      layered(
        k,
        x,
        y,
        sign,
        px,
        { face: n % 2 ? face : WHITE, line, tracking: 0, hard: { color: deep } },
        { an: 2, delay: t, fade: 60, motion },
      );
      k.entered(t + 440);
      n += 1;
    }
  }
}

export function karaoke(k: MotionKit): void {
  const { U, X } = k;
  const color = themeId(k) === 'ink' ? '#3ddcff' : sceneLook(k).hot;
  const track = -0.01;
  const { px, rows, rowY } = big(k, k.line(0, '오늘도 신나게 노래해'), {
    cap: 104,
    share: 0.84,
    track,
    font: FONT_OF.title,
  });
  const fillMs = Math.max(600, Math.min(0.8 * k.ms, 400 * [...rows.join('')].length));
  const lettering = outlined(k, px, track);
  for (const [i, row] of rows.entries()) {
    const [a, b] = [Math.round((i * fillMs) / rows.length), Math.round(((i + 1) * fillMs) / rows.length)];
    const [w, y] = [infoWidth(row, px, track), rowY(i)];
    const x0 = X - w / 2;
    const sungTo = (x: number) => clipRect(x0 - 10 * U, y - px, x, y + px);
    emit(k, X, y, row, px, {
      tags: lettering + drop(k, BLACK, 0, 0.05 * px) + appear(k, 0, 160, { shadow: '70' }),
    });
    emit(k, X, y, row, px, {
      color,
      tags: `${lettering}\\shad0${sungTo(x0 - 9 * U)}${tween(a, b, sungTo(x0 + w + 10 * U))}`,
    });
    k.shape(x0, y, k.disc(0.5 * px), {
      an: 5,
      color: WHITE,
      move: [x0, y, x0 + w, y, a, b],
      tags: blur(0.2 * px) + HIDDEN + tween(a, a + 60, fillAlpha('70')) + vanish(b, b + 200),
    });
  }
  k.entered(Math.min(fillMs, 2400));
}
