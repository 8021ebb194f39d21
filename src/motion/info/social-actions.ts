/** Draws calls to action: subscribe, follow, like and the notification bell. */

import type { Drawing, MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  during,
  every,
  glide,
  INK,
  infoFit,
  infoLook,
  infoText,
  infoWidth,
  NO_FADE,
  type Pair,
  polygon,
  scale,
  settleIn,
  themeId,
  times,
  WHITE,
} from '../style/index.ts';
import { SAMPLE_CHANNEL } from './ko-rows.ts';
import {
  cardWidth,
  dot,
  glyph,
  hollow,
  org,
  overshoot,
  plate,
  popIn,
  roomLeft,
  strongAccent,
  swing,
  TITLE,
  titleText,
} from './pieces.ts';
import { cursor, followButton, pressedText, pressOf } from './press.ts';

const SUB_LOOKS = {
  ink: { pill: '#ff0033', text: WHITE, ring: null, done: '#3a3a3f', doneText: WHITE },
  white: { pill: WHITE, text: '#0f0f0f', ring: BLACK, done: '#e9e9ee', doneText: '#0f0f0f' },
  yellow: { pill: '#ffd23f', text: INK, ring: null, done: '#2c2716', doneText: '#ffd23f' },
  red: { pill: '#d10024', text: WHITE, ring: '#ffd23f', done: '#3d1418', doneText: '#ffd9d9' },
  blue: { pill: '#2f6bff', text: WHITE, ring: null, done: '#14213f', doneText: '#cfe0ff' },
};

function subscribe(k: MotionKit): void {
  const { X, Y, U } = k;
  const look = SUB_LOOKS[themeId(k)];
  const label = k.line(0, '구독');
  const pressed = pressedText(label);
  const px = infoFit(k, label, 56, roomLeft(k) - 200 * U);
  const [h, bellSize, cy] = [2 * px, 0.9 * px, Y + px];
  const { click, before, after, shrink } = pressOf(k, 1100);
  /** Returns a function that draws the pill of one state. */
  const pillOf =
    (w: number, state: typeof before, motion: string) =>
    (color: string, tags = '', dy = 0) =>
      k.shape(X + w / 2, cy + dy, k.rrect(w, h, h / 2), { ...state, an: 5, color, tags: tags + motion });

  const w1 = infoWidth(label, px) + 0.9 * h;
  const pressing = NO_FADE + org(X + w1 / 2, cy) + settleIn(k) + shrink;
  const first = pillOf(w1, before, pressing);
  first(BLACK, blur(16 * U) + appear(k, 0, 200, { fill: 'A0' }), 10 * U);
  first(look.pill);
  if (look.ring)
    first(look.ring, `${hollow(k, look.ring, 2.5 * U)}\\3a&H${look.ring === BLACK ? 'C8' : '00'}&`);
  glyph(k, X + w1 / 2, cy, label, px, { ...before, color: look.text, tags: pressing });

  const w2 = infoWidth(pressed, px) + 0.9 * h + bellSize + 16 * U;
  const spring = overshoot(k, 0, [94, 103], [140, 240]);
  const second = pillOf(w2, after, spring);
  second(BLACK, `${blur(16 * U)}\\1a&HA0&`, 10 * U);
  second(look.done);
  second(WHITE, `${hollow(k, WHITE, 1.5 * U)}\\3a&HC0&`);
  const bellLeft = X + 0.45 * h;
  // The bell swings around the pill's centre. For a long pill the point is closer, so that the bell doesn't leave it.
  const pivot = X + Math.min(w2 / 2, 1.5 * h);
  const done = { ...after, color: look.doneText };
  k.shape(bellLeft + bellSize / 2, cy, k.bell(bellSize), {
    ...done,
    an: 5,
    tags: org(pivot, cy) + spring + swing(200, [16, -14, 8, 0]),
  });
  glyph(k, bellLeft + bellSize + 16 * U, cy, pressed, px, { ...done, an: 4, tags: spring });

  const [x, y] = [X + 0.62 * w1, Y + 0.55 * h];
  dot(
    k,
    x,
    y,
    1.6 * h,
    WHITE,
    `${scale(20)}\\1a&H60&\\t(0,450,0.5,${scale(100)}\\1a&HFF&)`,
    during(k, click, 500),
  );
  cursor(k, { size: 60, from: [x + 260 * U, y + 220 * U], to: [x, y], start: 200, click, shadow: true });
  k.entered(click + 240);
}

function follow(k: MotionKit): void {
  const { X, Y, U } = k;
  const look = infoLook(k);
  const [name, second] = [k.line(0, SAMPLE_CHANNEL), k.line(1)];
  const [w, h, q] = [cardWidth(k, roomLeft(k)), 176 * U, 42 * U];
  const [cy, right, buttonW] = [Y + h / 2, X + w - 32 * U, infoWidth('팔로잉', q) + 2.4 * q];
  const tx = X + 172 * U;
  const column = right - buttonW - 24 * U - tx;
  const np = infoFit(k, name, 54, column, TITLE);
  const sp = second ? infoFit(k, second, 40, column) : 0;
  const tags = glide(k, { dy: 36 * U });
  const panel = plate(k, X, Y, w, h, { tags });

  const cx = X + 88 * U;
  dot(k, cx, cy, 112 * U, look.accent, popIn(k, 140));
  dot(k, cx, cy, 100 * U, look.light ? WHITE : '#121419', popIn(k, 140));
  dot(k, cx, cy, 90 * U, k.avatarColor(name), popIn(k, 160));
  glyph(k, cx, cy, [...name][0] ?? '', 0.42 * 112 * U, { delay: 220, tags: popIn(k, 160) });

  const top = cy - (1.2 * np + 1.3 * sp) / 2;
  titleText(k, tx, top, name, np, { color: look.text, delay: 220, tags });
  if (second)
    infoText(k, tx, top + 1.2 * np, second, sp, { font: 'light', color: look.sub, delay: 300, tags });
  const click = followButton(k, {
    right,
    cy,
    w: buttonW,
    h: 2 * q,
    radius: q,
    delay: 360,
    font: 'body',
    fill: '#1e6fff',
    label: { text: '+ 팔로우', px: q, color: WHITE },
    pressedLabel: { text: '팔로잉 ✓', px: 0.92 * q },
    cursorFrom: [160, 200],
    clickShare: 0.6,
  });
  panel.shimmer(click + 600);
}

interface IconPill {
  label: string;
  /** Font size of the label and the gap before it, in units. */
  size: number;
  gap: number;
  /** Size of the icon relative to the label, and its margin relative to the height. */
  iconShare: number;
  inset: number;
  labelAt: number;
  shimmerAt: number;
  icon(cx: number, cy: number, size: number): void;
}

function iconPill(k: MotionKit, pill: IconPill): void {
  const { X, Y, U } = k;
  const px = infoFit(k, pill.label, pill.size, roomLeft(k) - 200 * U);
  const [size, h] = [pill.iconShare * px, 2.2 * px];
  const iconLeft = X + pill.inset * h;
  const tx = iconLeft + size + pill.gap * U;
  const tags = glide(k, { dx: -36 * U, dur: 440 });
  const panel = plate(k, X, Y, tx - X + infoWidth(pill.label, px) + 0.5 * h, h, { radius: h / 2, tags });
  pill.icon(iconLeft + size / 2, Y + h / 2, size);
  glyph(k, tx, Y + h / 2, pill.label, px, { an: 4, color: infoLook(k).text, delay: pill.labelAt, tags });
  panel.shimmer(pill.shimmerAt);
}

function like(k: MotionKit): void {
  const accent = strongAccent(k);
  function thumb(cx: number, cy: number, size: number): void {
    k.shape(cx, cy, k.thumb(size), {
      an: 5,
      color: infoLook(k).text,
      tags: `${popIn(k, 160, 40)}\\frz-14\\t(160,380,\\frz6)\\t(380,520,\\frz0)\\t(300,301,\\1c${k.ass(accent)})`,
    });
    for (let n = 0; n < 8; n += 1) {
      const angle = (n * Math.PI) / 4;
      const out = (share: number): Pair => [
        cx + Math.cos(angle) * share * size,
        cy + Math.sin(angle) * share * size,
      ];
      dot(k, cx, cy, 10 * k.U, n % 2 ? WHITE : accent, `\\t(180,400,\\1a&HFF&${scale(40)})`, {
        ...during(k, 300, 500),
        move: [...out(0.55), ...out(1.05), 0, 380],
      });
    }
  }
  const label = k.line(0, '좋아요');
  iconPill(k, {
    label,
    size: 56,
    gap: 24,
    iconShare: 1.3,
    inset: 0.4,
    labelAt: 240,
    shimmerAt: 1000,
    icon: thumb,
  });
}

/** Returns a curved band along a circle of radius r. It bulges to the right (`side` 1) or to the left (-1). */
function soundWave(r: number, thickness: number, side: number): string {
  const edge = (radius: number) =>
    times(9, (i): Pair => {
      const angle = ((10 * i - 40) * Math.PI) / 180;
      return [side * Math.cos(angle) * radius, Math.sin(angle) * radius];
    });
  return polygon([...edge(r), ...edge(r - thickness).reverse()]);
}

function bell(k: MotionKit): void {
  const color = strongAccent(k);
  const ring = (at: number) => swing(at, [16, -14, 9, 0]);
  const flash = (at: number) => `\\t(${at},${at + 1},\\1a&H00&)\\t(${at + 200},${at + 600},\\1a&HFF&)`;
  function ringing(cx: number, cy: number, size: number): void {
    const tags = org(cx, cy - size / 2) + popIn(k, 120) + ring(300) + every(k, 2000, 2300, 6, ring);
    k.shape(cx, cy, k.bell(size), { an: 5, color, tags });
    k.entered(620);
    for (const pair of [0, 1]) {
      const r = size * (0.62 + 0.22 * pair);
      const flashes = every(k, 2000, 300 + 90 * pair, 6, flash);
      for (const side of [-1, 1]) {
        k.shape(cx + side * 0.8 * r, cy, soundWave(r, 5 * k.U, side), {
          an: 5,
          color,
          alpha: 'FF',
          tags: flashes,
        });
      }
    }
  }
  const label = k.line(0, '알림 설정');
  iconPill(k, {
    label,
    size: 54,
    gap: 26,
    iconShare: 1.25,
    inset: 0.42,
    labelAt: 220,
    shimmerAt: 1100,
    icon: ringing,
  });
}

export const SOCIAL_ACTIONS: Record<string, Drawing> = { subscribe, follow, like, bell };
