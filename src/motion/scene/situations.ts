/** Draws when and where a scene takes place, and the weather. */

import { clamp } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  breathe,
  clipRect,
  countUp,
  every,
  inkGrain,
  leave,
  polygon,
  roomOf,
  scale,
  scaleKeys,
  sceneLook,
  segPath,
  stroke,
  switchAt,
  times,
  WHITE,
} from '../style/index.ts';
import {
  cardW,
  centred,
  columnEdges,
  fillAlpha,
  fitAll,
  fitPx,
  grow,
  HEADING,
  HIDDEN,
  hairline,
  type Lettering,
  OPAQUE,
  onPanel,
  origin,
  panel,
  penColor,
  rise,
  roomRight,
  say,
  stretch,
  tilt,
  tween,
  vanish,
  widthIn,
} from './pieces.ts';

export function dateStamp(k: MotionKit): void {
  const { U, X, Y } = k;
  const [date, label] = [k.line(0, '2026.10.06'), k.line(1)];
  const color = penColor(k, '#ff3d6e', '#ff3b30');
  const dateType: Lettering = { font: 'big', track: 0.04 };
  const labelType: Lettering = { font: 'title', track: 0.3 };
  const room = Math.min(roomOf(k), 900 * U) - 150 * U;
  const px = fitPx(k, date, 118, room, dateType);
  const lp = label ? fitPx(k, label, Math.max(48, (0.42 * px) / U), room, labelType) : 0;
  const dateW = widthIn(date, px, dateType);
  // The stamp grows with its texts, because small or long ones would otherwise touch the inner border.
  const w = Math.max(0.9 * dateW + 1.1 * px, Math.max(dateW, widthIn(label, lp, labelType)) + 56 * U);
  const h = Math.max(1.56 * px, px + 48 * U) + 1.2 * lp;
  const grain = inkGrain(k, X - w / 2 - 10 * U, Y - h / 2 - 10 * U, w + 20 * U, h + 20 * U, {
    count: 120,
    seed: 9,
    size: 1.1,
  });
  const slam =
    origin(X, Y) +
    tilt(-7) +
    scaleKeys(k, 0, 240, [
      [160, 92, 1.6],
      [100, 104],
      [90, 100],
    ]);
  // A white background is added, because ink alone can't be read on skin.
  centred(k, X, Y, k.rrect(w, h, 16 * U), WHITE, appear(k, 0, 90, { fill: '38' }) + slam);
  for (const [inset, width, line] of [
    [0, 9, '00'],
    [36 * U, 3, '20'],
  ] as const) {
    centred(
      k,
      X,
      Y,
      k.rrect(w - inset, h - inset, 16 * U),
      color,
      grain + stroke(k, color, width * U) + appear(k, 0, 90, { fill: 'FF', line }) + slam,
    );
  }
  const inked = { color, fade: 90, tags: grain + slam };
  say(k, X, Y + 0.6 * lp, date, px, { ...dateType, ...inked });
  if (label) say(k, X, Y - 0.5 * px - 0.02 * lp, label, lp, { ...labelType, ...inked });
  const m = Math.max(w, h);
  centred(
    k,
    X,
    Y,
    k.burstLines(0.56 * m, 0.66 * m, 18, 5 * U),
    color,
    HIDDEN + switchAt(250, fillAlpha('40')) + tween(250, 520, scale(115) + HIDDEN),
  );
}

function clock(k: MotionKit, cy: number, D: number): void {
  const { U, X } = k;
  const { hot, paper: face, paperInk } = sceneLook(k);
  const pop = grow(k, 0, 112, 220, 160);
  centred(k, X, cy + 10 * U, k.disc(D), BLACK, blur(16 * U) + appear(k, 0, 160, { fill: '78' }) + pop);
  centred(k, X, cy, k.disc(D), face, stroke(k, hot, 9 * U) + appear(k, 0, 80) + pop);
  const R = 0.43 * D;
  const ticks = times(12, (hour) => {
    const [nx, ny] = [Math.sin((hour * Math.PI) / 6), -Math.cos((hour * Math.PI) / 6)];
    const [r0, width] = hour % 3 === 0 ? [0.33 * D, 7 * U] : [0.38 * D, 4 * U];
    return segPath(R + nx * r0, R + ny * r0, R + nx * R, R + ny * R, width);
  });
  k.shape(X - R, cy - R, ticks.join(' '), {
    color: paperInk,
    tags: appear(k, 80, 120, { fill: '40' }) + pop,
  });
  for (const [length, w, color, turns] of [
    [0.36 * D, 8 * U, paperInk, 6],
    [0.25 * D, 11 * U, hot, 1],
  ] as const) {
    const hand = polygon([
      [-w / 2, w / 2],
      [-0.3 * w, -length],
      [0.3 * w, -length],
      [w / 2, w / 2],
    ]);
    k.shape(X, cy, hand, {
      color,
      tags: origin(X, cy) + appear(k, 80) + tween(80, 1300, tilt(-(turns * 360 + 60)), 0.35),
    });
  }
  centred(k, X, cy, k.disc(16 * U), paperInk, appear(k, 80));
  k.entered(1300);
}

export function timePass(k: MotionKit): void {
  const { U, X, Y } = k;
  const text = k.line(0, '3시간 후');
  const px = fitPx(k, text, 116, Math.min(roomOf(k), 900 * U) - 260 * U, HEADING);
  const D = Math.min(210 * U, 1.9 * px);
  const ty = Y + 0.55 * D + 10 * U;
  clock(k, Y - 0.55 * D, D);
  say(k, X, ty, text, px, {
    ...HEADING,
    shade: true,
    delay: 260,
    tags: rise(k, X, ty, 260, { dy: 24, dur: 320 }),
  });
  const tw = widthIn(text, px, HEADING);
  const lw = clamp((roomOf(k) - tw) / 2 - 40 * U, 40 * U, 120 * U);
  for (const side of [-1, 1]) {
    const near = X + side * (tw / 2 + 28 * U);
    k.shape(side < 0 ? near - lw : near, ty - 2 * U, k.rrect(lw, Math.max(2, 4 * U), 2 * U), {
      color: WHITE,
      tags: stretch(k, 420, 760, 0.45) + origin(near, ty) + appear(k, 420, 80, { fill: '30' }),
    });
  }
}

export function meanwhile(k: MotionKit): void {
  const { U, X } = k;
  const look = sceneLook(k);
  const heading = k.line(0, '한편 그 시각');
  const places = [k.line(1, '나'), k.line(2, '친구')].filter(Boolean);
  const total = cardW(k, { share: 0.84 });
  const cw = (total - 70 * U) / 2;
  const [hp, np] = [fitPx(k, heading, 96, total, HEADING), fitAll(k, places, 62, cw - 100 * U)];
  const ch = 2.1 * np;
  const hy = k.Y - (1.2 * hp + 40 * U + ch) / 2 + 0.6 * hp;
  const [hw, top] = [widthIn(heading, hp, HEADING), hy + 0.6 * hp + 50 * U];
  say(k, X, hy, heading, hp, { ...HEADING, shade: true, tags: grow(k, 0, 104, 220, 140, 80) + leave(k) });
  k.shape(X - 0.3 * hw, hy + 0.62 * hp, k.rrect(0.6 * hw, 8 * U, 4 * U), {
    color: look.hot,
    tags: stretch(k, 200, 520, 0.45) + origin(X, hy) + appear(k, 200, 60),
  });
  if (places.length > 1) {
    k.shape(X - 3 * U, top - 10 * U, k.rrect(6 * U, ch + 20 * U, 3 * U), {
      color: look.hot,
      tags: stretch(k, 300, 560, 0.45, 'y') + origin(X, top) + appear(k, 300, 60),
    });
  }
  const edges = columnEdges(k, places.length, cw, 70 * U);
  for (const [i, place] of places.entries()) {
    const t = 380 + 120 * i;
    const { cx, cy, glide } = panel(k, edges[i]!, top, cw, ch, {
      dx: i ? 70 : -70,
      delay: t,
      radius: ch / 2,
    });
    const x = cx - (36 * U + widthIn(place, np)) / 2;
    const blinks = every(
      k,
      1100,
      1000 + 300 * i,
      6,
      (at) => switchAt(at, fillAlpha('C0')) + switchAt(at + 400, OPAQUE),
    );
    centred(
      k,
      x + 10 * U,
      cy,
      k.disc(20 * U),
      onPanel(k, look.chips[1 - i]!),
      appear(k, t + 200) + blinks + glide,
    );
    say(k, x + 36 * U, cy, place, np, {
      an: 4,
      font: 'title',
      color: look.text,
      delay: t + 160,
      tags: glide,
    });
  }
}

const WEATHER_WORDS = [
  ['rain', /비|소나기|장마/],
  ['snow', /눈/],
  ['cloud', /흐림|구름/],
] as const;

function weatherPicture(
  k: MotionKit,
  description: string,
  cx: number,
  cy: number,
  D: number,
  glide: string,
): void {
  const { U } = k;
  const [kind = 'sun'] = WEATHER_WORDS.find(([, words]) => words.test(description)) ?? [];
  const pop = (at: number) => grow(k, at, 114, 200, 150) + appear(k, at);
  function cloud(x: number, y: number, s: number, color: string, at: number): void {
    const lobes = [
      k.shiftPath(k.disc(0.5 * s), 0.14 * s, 0.2 * s),
      k.shiftPath(k.disc(0.62 * s), 0.34 * s, 0),
      k.shiftPath(k.rrect(0.92 * s, 0.36 * s, 0.18 * s), 0.04 * s, 0.38 * s),
    ];
    centred(k, x, y, lobes.join(' '), color, pop(at) + glide);
  }

  if (kind === 'sun' || kind === 'cloud') {
    const [x, y, d] = kind === 'sun' ? [cx, cy, 0.56 * D] : [cx - 0.14 * D, cy - 0.12 * D, 0.5 * D];
    centred(
      k,
      x,
      y,
      k.disc(1.6 * d),
      '#ffb020',
      blur(0.28 * d) + appear(k, 200, 200, { fill: '68' }) + breathe(k, 900, { amount: 8 }) + glide,
    );
    centred(
      k,
      x,
      y,
      k.burstLines(0.66 * d, 0.94 * d, 10, 10 * U),
      '#ffc531',
      pop(160) + origin(x, y) + tween(400, Math.max(401, k.ms - 200), tilt(-90)),
    );
    centred(k, x, y, k.disc(d), '#ffd23f', pop(200) + glide);
    centred(k, x, y, k.disc(d), '#fff2b0', clipRect(x - d, y - d, x + d, y - 0.1 * d) + pop(200) + glide);
    if (kind === 'cloud') cloud(cx + 0.1 * D, cy + 0.1 * D, 0.8 * D, '#e9eef6', 300);
    return;
  }
  cloud(cx, cy - 0.14 * D, 0.86 * D, kind === 'snow' ? '#eef3fa' : '#c9d3e2', 200);
  const [path, color] =
    kind === 'snow' ? [k.disc(12 * U), WHITE] : [k.rrect(7 * U, 24 * U, 3.5 * U), '#5ab0ff'];
  for (let i = 0; i < 4; i += 1) {
    const [x, y, t] = [cx + (0.19 * i - 0.28) * D, cy + 0.12 * D, 400 + 170 * i];
    const flashes = every(k, 700, t, 10, (at) => switchAt(at, OPAQUE) + vanish(at + 450, at + 600));
    k.shape(x, y, path, {
      an: 5,
      color,
      move: [x, y, x - 8 * U, y + 40 * U, t, t + 700],
      tags: HIDDEN + flashes,
    });
  }
}

export function weather(k: MotionKit): void {
  const { U, X, Y } = k;
  const look = sceneLook(k);
  const [temperature, description] = [k.line(0, '23°'), k.line(1, '맑음 · 서울')];
  const w = Math.max(320 * U, Math.min(roomRight(k), 0.66 * k.W, 720 * U));
  const [pad, D] = [34 * U, 170 * U];
  const tp = fitPx(k, temperature, 150, w - 3 * pad - D);
  const ip = fitPx(k, description, 54, w - 2 * pad);
  const [cy, headH] = [Y + pad + D / 2, pad + Math.max(D, 1.1 * tp)];
  const glass = panel(k, X, Y, w, headH + 18 * U + 1.3 * ip + 0.8 * pad);
  weatherPicture(k, description, X + pad + D / 2, cy, D, glass.glide);
  countUp(k, X + 2 * pad + D, cy, temperature, tp, {
    an: 4,
    unitScale: 0.78,
    color: look.text,
    delay: 320,
    dur: 700,
    steps: 14,
    move: glass.move,
  });
  hairline(k, glass, X + pad, Y + headH + 6 * U, w - 2 * pad, 400);
  say(k, X + pad, Y + headH + 18 * U, description, ip, {
    an: 7,
    color: look.sub,
    delay: 460,
    tags: glass.glide,
  });
}
