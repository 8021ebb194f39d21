/** Draws speech bubbles, the speaker's label, and two voices side by side. */

import type { MotionKit } from '../kit/motion-kit.ts';
import { taggedLine } from '../kit/texts.ts';
import {
  appear,
  BLACK,
  blur,
  bubblePath,
  clipRect,
  cloudPath,
  every,
  glideAt,
  infoWidth,
  leave,
  ORG_FAR,
  onColor,
  pill,
  roomOf,
  SLAM,
  scaleKeys,
  scalePath,
  sceneLook,
  stroke,
  WHITE,
} from '../style/index.ts';
import {
  cardW,
  centred,
  columnEdges,
  fitPx,
  grow,
  HAND,
  type Lettering,
  onPanel,
  origin,
  panel,
  panelTop,
  rise,
  roomRight,
  rowCentre,
  say,
  stretch,
  thereAndBack,
  widestOf,
  wrapAll,
  wrapPx,
} from './pieces.ts';

const SPOKEN: Lettering = { font: 'title', track: -0.015 };
const bubbleRoom = (k: MotionKit) => Math.min(roomOf(k), 0.84 * k.W, 900 * k.U);

export function speech(k: MotionKit): void {
  const { U, X } = k;
  const look = sceneLook(k);
  const { px, rows } = wrapPx(k, k.line(0, '이게 진짜 된다고?'), 84, bubbleRoom(k) - 130 * U, 3, SPOKEN);
  const w = Math.max(widestOf(rows, px, SPOKEN) + 1.8 * px, 460 * U);
  const [h, tail] = [(rows.length + 1) * 1.28 * px, 64 * U];
  const [left, top] = [X - w / 2, k.Y - (h + tail) / 2];
  const { path } = bubblePath(k, w, h, { tailX: 0.24, lean: -1, tail, radius: Math.min(h / 2, 58 * U) });
  const keys = scaleKeys(k, 0, 0, [
    [200, 108, 0.6],
    [140, 98],
    [100, 100],
  ]);
  const layer = (color: string, tags: string, dx = 0, dy = 0) =>
    k.shape(left + dx, top + h + tail + dy, path, { an: 1, color, tags: tags + keys });
  layer(BLACK, blur(20 * U) + appear(k, 0, 200, { fill: '78' }), 6 * U, 16 * U);
  layer(look.paper, appear(k, 0, 60));
  layer(WHITE, clipRect(left - 4, top - 4, left + w + 4, top + 0.42 * h) + appear(k, 0, 60, { fill: 'C0' }));
  for (const [r, row] of rows.entries()) {
    const [y, delay] = [top + (0.64 + 1.28 * r + 0.62) * px, 200 + 70 * r];
    say(k, X, y, row, px, {
      ...SPOKEN,
      color: look.paperInk,
      delay,
      fade: 120,
      tags: rise(k, X, y, delay, { dy: 16, dur: 260 }),
    });
  }
  const name = k.line(1);
  if (!name) return;
  const np = fitPx(k, name, 54, w - 80 * U);
  const nw = infoWidth(name, np) + 1.24 * np;
  pill(k, left + 34 * U + nw / 2, top - 0.18 * np, name, np, {
    fill: look.hot,
    delay: 300,
    tags: grow(k, 300, 114),
  });
}

/** The dots between speaker and thought cloud: centre and diameter, as shares of the cloud's box. */
const TRAIL = [
  [0.05, 1.46, 0.07],
  [0.11, 1.32, 0.11],
  [0.2, 1.12, 0.17],
] as const;

export function thought(k: MotionKit): void {
  const { U, X } = k;
  const look = sceneLook(k);
  const { px, rows } = wrapPx(k, k.line(0, '저녁 뭐 먹지...'), 66, bubbleRoom(k) - 170 * U, 3, HAND);
  const w = Math.max(widestOf(rows, px, HAND) + 2.4 * px, 420 * U);
  const [h, cy] = [(rows.length * 1.3 + 2) * px, k.Y - 50 * U];
  const sway = (((7 * U) / ORG_FAR) * (180 / Math.PI)).toFixed(5);
  const bob =
    origin(X + ORG_FAR, cy) +
    every(k, 2600, 1000, 5, (at) => thereAndBack(at, 1300, `\\frz${sway}`, 1300, `\\frz-${sway}`));

  for (const [n, [fx, fy, fd]] of TRAIL.entries()) {
    const [x, y, dot, t] = [X + (fx - 0.5) * w, cy + (fy - 0.5) * h, k.disc(fd * h), 110 * n];
    const motion = grow(k, t, 120, 160, 120) + bob;
    centred(k, x + 3 * U, y + 6 * U, dot, BLACK, blur(6 * U) + appear(k, t, 120, { fill: '90' }) + motion);
    centred(k, x, y, dot, look.paper, appear(k, t, 60) + motion);
  }
  const cloud = cloudPath(k, w, h);
  const motion =
    scaleKeys(k, 300, 20, [
      [220, 106, 0.6],
      [160, 98],
      [120, 100],
    ]) + bob;
  centred(
    k,
    X + 6 * U,
    cy + 16 * U,
    cloud,
    BLACK,
    blur(22 * U) + appear(k, 300, 200, { fill: '80' }) + motion,
  );
  centred(k, X, cy, cloud, look.paper, appear(k, 300, 80) + motion);
  const color = k.mixColor(look.paperInk, WHITE, 0.18);
  for (const [r, row] of rows.entries()) {
    say(k, X, rowCentre(cy, r, rows.length, 1.3 * px), row, px, {
      ...HAND,
      color,
      delay: 560 + 90 * r,
      fade: 200,
      tags: bob,
    });
  }
}

/** Height of each sound bar at the start and at its lowest, in percent. */
const SOUND_BARS = [
  [50, 40],
  [90, 60],
  [65, 35],
  [100, 55],
] as const;

export function speaker(k: MotionKit): void {
  const { U, X, Y } = k;
  const { hot, onHot } = sceneLook(k);
  const name = k.line(0, '진행자');
  const np = fitPx(k, name, 50, roomRight(k) - 140 * U);
  const [w, h] = [1.24 * np + 62 * U + infoWidth(name, np), 1.62 * np];
  const [cy, barsX] = [Y + h / 2, X + 0.62 * np];
  const glide = glideAt(k, { dx: -70 * U, dur: 420, at: [X + w / 2, cy] });
  const layer = (color: string, tags: string, dy = 0) =>
    k.shape(X, Y + dy, k.rrect(w, h, h / 2), { color, tags: tags + glide });
  layer(hot, blur(0.45 * np) + appear(k, 0, 240, { fill: '90' }));
  layer(BLACK, blur(0.22 * np) + appear(k, 0, 240, { fill: '88' }), 0.12 * np);
  layer(hot, appear(k, 0, 120));
  layer(WHITE, clipRect(X - 2, Y - 2, X + w + 2, Y + 0.48 * h) + appear(k, 0, 120, { fill: 'C8' }));
  for (const [i, [first, low]] of SOUND_BARS.entries()) {
    const x = barsX + 12 * U * i;
    const dips = every(k, 420, 70 * i, 12, (at) => thereAndBack(at, 210, `\\fscy${low}`, 210, '\\fscy100'));
    k.shape(x, cy, k.rrect(7 * U, 0.5 * h, 3.5 * U), {
      an: 4,
      color: onHot,
      tags: `\\fscy${first}${dips}${origin(x, cy)}${appear(k, 120)}`,
    });
  }
  say(k, barsX + 62 * U, cy, name, np, { an: 4, font: 'title', color: onHot, delay: 140, tags: glide });

  if (!k.line(1)) return;
  const { px, rows } = wrapPx(k, k.line(1), 66, roomRight(k) - 40 * U, 2, SPOKEN);
  const top = Y + h + 22 * U;
  k.shape(X + 4 * U, top + 0.06 * px, k.rrect(8 * U, (rows.length * 1.28 - 0.12) * px, 4 * U), {
    color: hot,
    tags: stretch(k, 260, 520, 0.5, 'y') + origin(X, top) + appear(k, 260, 60),
  });
  for (const [r, row] of rows.entries()) {
    const [x, y, delay] = [X + 30 * U, top + 1.28 * px * r, 300 + 90 * r];
    say(k, x, y, row, px, { ...SPOKEN, an: 7, shade: true, delay, tags: rise(k, x, y, delay, { dx: -24 }) });
  }
}

const COMMA = `m 0.03 0.7 b 0.03 0.35 0.2 0.1 0.46 0.03 l 0.48 0.15 b 0.34 0.22 0.27 0.34 0.26 0.48
  b 0.4 0.48 0.48 0.58 0.48 0.7 b 0.48 0.83 0.38 0.93 0.25 0.93 b 0.12 0.93 0.03 0.83 0.03 0.7`;

export function testimony(k: MotionKit): void {
  const { U, X } = k;
  const look = sceneLook(k);
  const voices = [
    { name: 'A', line: k.line(0, 'A: 저는 못 봤어요') },
    { name: 'B', line: k.line(1, 'B: 분명히 봤어요') },
  ].flatMap(({ name, line }) => (line ? (taggedLine(line) ?? { name, text: line }) : []));
  const total = cardW(k, { share: 0.88, cap: 960 });
  const [cw, pad, av, qm] = [(total - 22 * U) / 2, 28 * U, 76 * U, 120 * U];
  const { px, rowsOf } = wrapAll(
    k,
    voices.map(({ text }) => text),
    52,
    cw - 2 * pad,
    4,
    SPOKEN,
  );
  const rowCount = Math.max(...voices.map(({ text }) => rowsOf(text).length));
  const h = 1.9 * pad + av + 30 * U + 0.66 * qm + rowCount * 1.3 * px;
  const top = k.Y - h / 2;
  const comma = scalePath(COMMA, 0.6 * qm);
  const quoteMark = `${comma} ${k.shiftPath(comma, 0.54 * 0.6 * qm, 0)}`;

  const edges = columnEdges(k, voices.length, cw, 22 * U);
  for (const [i, { name, text }] of voices.entries()) {
    const [t, color] = [160 * i, onPanel(k, look.chips[1 - i]!)];
    const side = panel(k, edges[i]!, top, cw, h, { dx: i ? 80 : -80, delay: t });
    const [x, ay, qy] = [side.left + pad, top + pad + av / 2, top + pad + av + 30 * U];
    const popAt = (at: number, peak = 114) => grow(k, at, peak) + appear(k, at) + side.glide;
    panelTop(k, side, 10 * U, color, appear(k, t + 120, 120));
    centred(k, x + av / 2, ay, k.disc(av), color, popAt(t + 200));
    centred(k, x + av / 2, ay + 0.04 * av, k.person(0.66 * av), onColor(color), popAt(t + 220));
    say(k, x + av + 18 * U, ay, name, fitPx(k, name, 52, cw - 2 * pad - av - 20 * U), {
      an: 4,
      font: 'title',
      color: look.text,
      delay: t + 240,
      tags: side.glide,
    });
    k.shape(x, qy - 0.06 * qm, quoteMark, { color, tags: popAt(t + 300, 112) });
    for (const [r, row] of rowsOf(text).entries()) {
      say(k, x, qy + 0.66 * qm + 1.3 * px * r, row, px, {
        ...SPOKEN,
        an: 7,
        color: look.text,
        delay: t + 380 + 90 * r,
        tags: side.glide,
      });
    }
  }
  if (voices.length < 2) return;
  const vd = 112 * U;
  const slam = scaleKeys(k, 640, 220, SLAM) + leave(k);
  centred(k, X, top + 6 * U, k.disc(vd), BLACK, blur(12 * U) + appear(k, 640, 90, { fill: '70' }) + slam);
  centred(k, X, top, k.disc(vd), look.hot, stroke(k, WHITE, 5 * U) + appear(k, 640, 60) + slam);
  say(k, X, top + 2 * U, 'VS', 0.44 * vd, {
    font: 'title',
    color: look.onHot,
    delay: 640,
    fade: 60,
    tags: slam,
  });
}
