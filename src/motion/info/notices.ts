/** Draws notices like those of a live stream, a desktop and a phone. */

import type { Drawing, MotionKit } from '../kit/motion-kit.ts';
import { taggedLine } from '../kit/texts.ts';
import {
  appear,
  card,
  every,
  glide,
  INFO_LOOKS,
  INK,
  infoFit,
  infoLook,
  infoText,
  infoWidth,
  infoWrap,
  roundTop,
  scale,
  scalePath,
  themeId,
  WHITE,
} from '../style/index.ts';
import {
  darkLook,
  dot,
  org,
  plate,
  redLabel,
  roomLeft,
  swing,
  switchTo,
  TITLE,
  textRows,
  titleText,
} from './pieces.ts';

const DESKTOP_BANDS = {
  ink: '#ff5a36',
  white: '#ff3b30',
  yellow: '#f5b700',
  red: '#e53935',
  blue: '#1e6fff',
};
const PHONE_ICONS = { ink: '#34c759', white: '#5856d6', yellow: '#f5b700', red: '#ff3b30', blue: '#0a84ff' };
const DARK_GLASS = darkLook('#26282f', '18');
const LIGHT_GLASS = { ...INFO_LOOKS.white, panel: '#f5f6f8', alpha: '10', hair: WHITE, hairA: '60' };

function viewerCount(k: MotionKit, x: number, h: number): void {
  const { Y, U, W } = k;
  const look = infoLook(k);
  const count = k.line(0, '1,234명 시청 중');
  const c = infoFit(k, count, 46, W - x - 140 * U);
  const tags = glide(k, { dx: -30 * U, delay: 140, dur: 400, at: [x, Y] });
  card(k, x, Y, 2.1 * c + 14 * U + infoWidth(count, c), h, { radius: 14 * U, delay: 140, tags });
  const [cx, cy, shown] = [x + 1.05 * c, Y + h / 2, appear(k, 200, 120) + tags];
  const lid = scalePath('m 0 0.3 b 0.25 0 0.75 0 1 0.3 b 0.75 0.6 0.25 0.6 0 0.3', c);
  k.shape(cx, cy, lid, { an: 5, color: look.text, tags: shown });
  dot(k, cx, cy, 0.3 * c, look.light ? WHITE : '#121419', shown);
  infoText(k, cx + c / 2 + 14 * U, cy, count, c, { an: 4, color: look.text, delay: 220, tags });
}

function liveBadge(k: MotionKit): void {
  const { X, Y, U } = k;
  const [label, track, h, px, d] = ['라이브', 0.04, 84 * U, 40 * U, 18 * U];
  const w = infoWidth(label, px, track) + d + 1.5 * px;
  const tags = glide(k, { dx: -30 * U, dur: 380, over: 0.14 });
  const pill = plate(k, X, Y, w, h, { ...redLabel('B8'), radius: 14 * U, tags });
  const [cx, cy] = [X + 0.6 * px + d / 2, Y + h / 2];
  const ping = (at: number) =>
    `\\t(${at},${at + 1},${scale(40)}\\1a&H70&)\\t(${at + 1},${at + 800},${scale(100)}\\1a&HFF&)`;
  dot(k, cx, cy, 2.4 * d, WHITE, `\\1a&HFF&${every(k, 1200, 400, 10, ping)}${tags}`);
  dot(k, cx, cy, d, WHITE, tags);
  titleText(k, cx + d / 2 + 12 * U, cy, label, px, { an: 4, track, delay: 60, tags });
  viewerCount(k, X + w + 12 * U, h);
  pill.shimmer(1000, { alpha: 'B0', band: 0.5 });
}

/** An event can turn around only one point. So a second, swinging bell replaces the gliding one while it rings. */
function appBell(k: MotionKit, cx: number, iconTop: number, icon: number, gliding: string): void {
  const bell = (tags: string) =>
    k.shape(cx, iconTop + 0.64 * icon, k.bell(0.46 * icon), { an: 5, color: INK, tags });
  bell(gliding + switchTo(499, 'FF') + switchTo(739, '00'));
  const ringing = switchTo(499, '00') + swing(500, [14, -12, 0]) + switchTo(739, 'FF');
  bell(`${org(cx, iconTop + 0.42 * icon)}\\alpha&HFF&${ringing}`);
}

function desktopNotice(k: MotionKit): void {
  const { X, Y, U, W } = k;
  const [w, m, icon] = [Math.min(roomLeft(k), 0.82 * W), 30 * U, 96 * U];
  const [tx, right] = [X + m + icon + 26 * U, X + w - m];
  const app = k.line(0, '캘린더');
  const a = infoFit(k, app, 36, right - tx - 80 * U);
  const message = infoWrap(k, k.line(1, '10분 뒤 촬영 시작'), 46, right - tx);
  const textH = 1.45 * a + message.rows.length * 1.3 * message.px;
  const h = Math.max(icon + 2 * m, 1.8 * m + textH);
  const tags = glide(k, { dx: 120 * U, dur: 520, over: 0.08 });
  const panel = plate(k, X, Y, w, h, { look: DARK_GLASS, radius: 30 * U, tags });

  const iconTop = Y + (h - icon) / 2;
  k.shape(X + m, iconTop, k.rrect(icon, icon, 0.24 * icon), { color: WHITE, tags });
  k.shape(X + m, iconTop, roundTop(icon, 0.32 * icon, 0.24 * icon), {
    color: DESKTOP_BANDS[themeId(k)],
    tags,
  });
  appBell(k, X + m + icon / 2, iconTop, icon, tags);

  const top = Y + (h - textH) / 2;
  infoText(k, tx, top, app, a, { color: '#c3c8d2', delay: 200, tags });
  infoText(k, right, top, '지금', 0.9 * a, { an: 9, font: 'light', color: '#9aa1ad', delay: 200, tags });
  textRows(k, tx, top + 1.45 * a, message, { font: 'title', pitch: 1.3, delay: 260, stagger: 70, tags });
  panel.shimmer(1000);
}

function phoneNotice(k: MotionKit): void {
  const { X, Y, U, W } = k;
  const [w, m, icon] = [Math.min(roomLeft(k), 0.88 * W), 30 * U, 92 * U];
  const [tx, right, top] = [X + m + icon + 24 * U, X + w - m, Y + m];
  const app = k.line(0, '메시지').toUpperCase();
  const told = k.line(1, '엄마: 밥은 먹었니?');
  const { name: sender, text } = taggedLine(told, 12) ?? { name: '', text: told };
  const a = infoFit(k, app, 34, right - tx - 100 * U);
  const s = sender ? infoFit(k, sender, 46, right - tx, TITLE) : 0;
  const message = infoWrap(k, text, 46, right - tx);
  const h = 1.7 * m + 1.5 * a + 1.28 * s + message.rows.length * 1.3 * message.px;
  const tags = glide(k, { dy: -150 * U, dur: 540, over: 0.08 });
  const panel = plate(k, X, Y, w, h, { look: LIGHT_GLASS, radius: 40 * U, tags });

  const b = 0.56 * icon;
  const balloon = `${k.rrect(b, 0.74 * b, 0.37 * b)} ${scalePath('m 0.2 0.6 l 0.44 0.68 l 0.12 0.92', b)}`;
  k.shape(X + m, top, k.rrect(icon, icon, 0.24 * icon), { color: PHONE_ICONS[themeId(k)], tags });
  k.shape(X + m + (icon - b) / 2, top + 0.24 * icon, balloon, { color: WHITE, tags });

  infoText(k, tx, top, app, a, { color: '#6b7280', delay: 160, tags });
  infoText(k, right, top, '지금', a, { an: 9, font: 'light', color: '#8a909c', delay: 160, tags });
  if (sender) titleText(k, tx, top + 1.5 * a, sender, s, { color: '#101217', delay: 220, tags });
  textRows(k, tx, top + 1.5 * a + 1.28 * s, message, {
    color: '#2b2f38',
    pitch: 1.3,
    delay: 280,
    stagger: 70,
    tags,
  });
  panel.shimmer(1000, { alpha: 'D8' });
}

export const NOTICES: Record<string, Drawing> = {
  'live-badge': liveBadge,
  'desktop-notice': desktopNotice,
  'phone-notice': phoneNotice,
};
