/** Draws cards that open, divide, summarise and close a video. */

import { clamp } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  during,
  emit,
  every,
  INFO,
  INK,
  infoWidth,
  layered,
  leave,
  NO_FADE,
  roomOf,
  SPRING,
  scale,
  scaleKeys,
  sceneLook,
  unveil,
  WHITE,
} from '../style/index.ts';
import {
  cardW,
  centred,
  DIAL,
  FONT_OF,
  fitAll,
  fitPx,
  grow,
  HIDDEN,
  hairline,
  iconBadge,
  type Lettering,
  OPAQUE,
  onPanel,
  panel,
  ring,
  rise,
  roomRight,
  roomTall,
  SERIF,
  say,
  stretch,
  sweep,
  tilt,
  tween,
  widestOf,
  widthIn,
  wrapPx,
} from './pieces.ts';

export function countdown(k: MotionKit): void {
  const { U, X, Y } = k;
  const beatMs = Math.max(300, k.ms / 3);
  const D = Math.max(160 * U, Math.min(0.8 * roomOf(k), roomTall(k, 140), 560 * U));
  centred(k, X, Y + 12 * U, k.disc(D), BLACK, blur(30 * U) + appear(k, 0, 200, { fill: '70' }));
  centred(k, X, Y, k.disc(D), DIAL, appear(k, 0, 160, { fill: '30' }) + grow(k, 0, 104, 240, 140, 80));
  centred(k, X, Y, ring(k, D / 2, 16 * U), WHITE, appear(k, 0, 160, { fill: 'B0' }));
  const entry = `${FONT_OF.title}\\bord0\\shad0${scale(150)}${HIDDEN}${tween(0, 140, scale(100) + OPAQUE, 0.6)}`;
  for (const beat of [0, 1, 2]) {
    const span = during(k, beat * beatMs, beatMs);
    sweep(k, X, Y, D / 2, { thickness: 16 * U, segments: 18, dur: 0.92 * beatMs, span });
    emit(k, X, Y, `${3 - beat}`, 0.6 * D, { tags: entry + (beat > 0 ? NO_FADE : ''), ...span });
  }
  const caption = k.line(0);
  if (!caption) return;
  const type: Lettering = { font: 'title', track: 0.2 };
  say(k, X, Y + D / 2 + 50 * U, caption, fitPx(k, caption, 54, roomOf(k), type), {
    ...type,
    shade: true,
    delay: 200,
  });
}

export function chapter(k: MotionKit): void {
  const { U, X, Y } = k;
  const { hot } = sceneLook(k);
  const [number, title, room] = [k.line(0, '01'), k.line(1, '첫 번째 이야기'), roomRight(k)];
  const [n, s] = [fitPx(k, number, 260, room, { track: -0.03 }), fitPx(k, title, 76, room, SERIF)];
  const bands = [
    ...[0.45, 0.3, 0.16, 0, 0].map((share) => k.mixColor(hot, WHITE, share)),
    k.mixColor(hot, BLACK, 0.12),
  ];
  const look = {
    font: FONT_OF.title,
    tracking: -0.03,
    face: hot,
    line: BLACK,
    stroke: 0,
    soft: { dy: 0.06, blur: 0.08 },
    bands,
  };
  const motion =
    scaleKeys(k, 0, 160, [
      [200, 94, 1.6],
      [120, 103],
      [100, 100],
    ]) + leave(k);
  layered(k, X, Y + 0.5 * n, number, n, look, { an: 4, fade: 80, motion });
  const [titleW, ruleY] = [widthIn(title, s, SERIF), Y + 1.12 * n];
  k.shape(X, ruleY, k.rrect(Math.min(room, Math.max(titleW, 2.2 * n)), Math.max(2, 4 * U), 2 * U), {
    color: WHITE,
    tags: stretch(k, 240, 640, 0.45) + appear(k, 240, 80, { fill: '30' }),
  });
  const y = ruleY + 30 * U + 0.6 * s;
  say(k, X, y, title, s, {
    ...SERIF,
    an: 4,
    shade: true,
    delay: 360,
    tags: unveil(k, X - 10 * U, y - s, titleW + 40 * U, 2 * s, 360, 480),
  });
}

export function board(k: MotionKit): void {
  const { U, X, Y } = k;
  const look = sceneLook(k);
  const [hot, color] = [onPanel(k, look.hot), look.text];
  const title = k.line(0, '오늘의 정리');
  const items = k.linesFrom(1, ['하나', '둘', '셋']);
  const w = cardW(k, { centered: false });
  const [x, inner] = [X + 40 * U, w - 80 * U];
  const type: Lettering = { font: 'title', track: INFO.titleTrack };
  const [T, px] = [title ? fitPx(k, title, 68, inner, type) : 0, fitAll(k, items, 56, w - 152 * U)];
  const rowH = Math.max(50 * U, 1.2 * px) + 26 * U;
  const titleFoot = Y + 40 * U + 1.2 * T;
  const sheet = panel(k, X, Y, w, 94 * U + 1.2 * T + items.length * rowH);
  const { glide } = sheet;
  if (title) {
    say(k, x, Y + 40 * U, title, T, { ...type, an: 7, color, delay: 140, tags: glide });
    k.shape(x, titleFoot + 6 * U, k.rrect(110 * U, 8 * U, 4 * U), {
      color: hot,
      tags: stretch(k, 260, 560, 0.45) + appear(k, 260, 60) + glide,
    });
  }
  for (const [i, item] of items.entries()) {
    const [top, t] = [titleFoot + 34 * U + i * rowH, 360 + 160 * i];
    const [tx, cy] = [X + 112 * U, top + (rowH - 26 * U) / 2];
    if (i > 0) hairline(k, sheet, x, top - 13 * U, inner, t - 60);
    iconBadge(k, X + 65 * U, cy, 50 * U, 'check', hot, { delay: t, tags: glide });
    say(k, tx, cy, item, px, {
      an: 4,
      color,
      delay: t + 60,
      tags: rise(k, tx, cy, t + 60, { dx: -24 }) + glide,
    });
  }
}

/** Returns the y position below the title. */
function titleCard(k: MotionKit, title: string, base: number): number {
  const { U, X } = k;
  const { hot } = sceneLook(k);
  const type: Lettering = { font: 'title', track: -0.025 };
  const { px, rows } = wrapPx(k, title, base, roomRight(k), 2, type);
  k.shape(X, k.Y, k.rrect(70 * U, 12 * U, 6 * U), {
    color: hot,
    tags: stretch(k, 0, 240, 0.45) + appear(k, 0, 60) + leave(k),
  });
  let y = k.Y + 40 * U;
  for (const [i, row] of rows.entries()) {
    const delay = 140 + 140 * i;
    const tags = unveil(k, X - 20 * U, y - 20 * U, widthIn(row, px, type) + 60 * U, 1.5 * px, delay);
    say(k, X, y, row, px, { ...type, an: 7, shade: true, delay, fade: 120, tags });
    y += 1.18 * px;
  }
  k.shape(X, y + 6 * U, k.rrect(clamp(roomRight(k), 0, widestOf(rows, px, type)), 8 * U, 4 * U), {
    color: hot,
    tags: stretch(k, 420, 860, 0.45) + appear(k, 420, 60),
  });
  y += 40 * U;
  const subtitle = k.line(1);
  if (!subtitle) return y;
  const sp = fitPx(k, subtitle, 56, roomRight(k));
  say(k, X, y, subtitle, sp, {
    an: 7,
    color: '#e9ecf2',
    shade: true,
    delay: 560,
    tags: rise(k, X, y, 560, { dy: 20 }),
  });
  return y + 1.5 * sp;
}

export function intro(k: MotionKit): void {
  titleCard(k, k.line(0, '오늘의 이야기'), 124);
}

const BUTTONS = [
  { label: '구독', color: '#ff0033', ink: WHITE, icon: 'bell', t: 700 },
  { label: '좋아요', color: WHITE, ink: INK, icon: 'thumb', t: 840 },
] as const;

export function outro(k: MotionKit): void {
  const { U } = k;
  const top = titleCard(k, k.line(0, '끝까지 봐 줘서 고마워요'), 104);
  const px = 52 * U;
  const [h, s] = [1.8 * px, 0.9 * px];
  const cy = top + h / 2;
  const ringing = (at: number) =>
    [14, -12, 6, 0].map((angle, i) => tween(at + 80 * i, at + 80 * (i + 1), tilt(angle))).join('');
  let x = k.X;
  for (const { label, color, ink, icon, t } of BUTTONS) {
    const w = s + 14 * U + infoWidth(label, px) + 1.1 * px;
    if (x + w > k.X + roomRight(k)) continue;
    const [button, pop] = [k.rrect(w, h, h / 2), scaleKeys(k, t, 0, SPRING)];
    centred(k, x + w / 2, cy + 8 * U, button, BLACK, blur(12 * U) + appear(k, t, 120, { fill: '80' }) + pop);
    centred(k, x + w / 2, cy, button, color, appear(k, t, 60) + pop);
    const rings = icon === 'bell' ? every(k, 1600, t + 600, 5, ringing) : '';
    centred(
      k,
      x + 0.55 * px + s / 2,
      cy,
      k[icon](s),
      ink,
      appear(k, t + 60, 60) + scaleKeys(k, t + 60, 0, SPRING) + rings,
    );
    say(k, x + 0.55 * px + s + 14 * U, cy, label, px, {
      an: 4,
      font: 'title',
      color: ink,
      delay: t + 60,
      fade: 60,
    });
    x += w + 20 * U;
  }
}
