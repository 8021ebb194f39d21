/** Draws lower thirds, which always have a name and a role. */

import type { Drawing, MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  card,
  clipRect,
  cornerOf,
  emit,
  every,
  glide,
  INFO,
  INFO_FONTS,
  INFO_LOOKS,
  INK,
  infoFit,
  infoLook,
  infoText,
  infoWidth,
  scale,
  stroke,
  themeId,
  tracking,
  unveil,
  WHITE,
  whole,
} from '../style/index.ts';
import { SAMPLE_ROLE } from './ko-rows.ts';
import {
  accentChip,
  clipBox,
  darkLook,
  dot,
  grow,
  hollow,
  inkOn,
  onVideo,
  onWhite,
  org,
  overshoot,
  plate,
  ROLE_ON_VIDEO,
  riseIn,
  roomLeft,
  who,
} from './pieces.ts';

const BLOCKS = { ink: '#ff5a5f', white: '#ffffff', yellow: '#ffd23f', red: '#e53935', blue: '#1e6fff' };
const GLOWS = { ink: '#39e5ff', white: '#ff4fd8', yellow: '#ffe14d', red: '#ff4d6d', blue: '#4d8dff' };
const LIVE_DOTS = { ink: '#2fd06a', white: '#ff3b30', yellow: '#f0a800', red: '#ff3b3b', blue: '#1e6fff' };

/** The font size of the name and the margin beside the texts are in units. */
const guest = (k: MotionKit, name: number, margin: number) =>
  who(k, roomLeft(k) - margin * k.U, { name, fallbackRole: SAMPLE_ROLE });

function clean(k: MotionKit): void {
  const { X, Y, U } = k;
  const { role, np, rp, nw, rw, writeName } = guest(k, 72, 110);
  const [w, h] = [Math.max(nw, rw) + 110 * U, 1.18 * np + 1.34 * rp + 52 * U];
  const panel = plate(k, X, Y, w, h, {
    look: INFO_LOOKS.white,
    tags: unveil(k, X - 4 * U, Y - 30 * U, w + 8 * U, h + 70 * U, 60, 520),
  });
  k.shape(X + 26 * U, Y + 26 * U, k.rrect(10 * U, h - 52 * U, 5 * U), {
    color: onWhite(k),
    tags: org(X, Y + 26 * U) + grow('y', 260, 640, 0.5),
  });
  const [tx, ny] = [X + 64 * U, Y + 26 * U - 0.04 * np];
  writeName(tx, ny, {
    color: INK,
    delay: 300,
    tags: clipRect(tx, Y + 6 * U, X + w, ny + 1.2 * np) + riseIn(k, 0.8 * np, 300, 460),
  });
  infoText(k, tx, ny + 1.18 * np, role, rp, {
    font: 'light',
    color: '#4b5160',
    delay: 420,
    tags: glide(k, { dy: 18 * U, delay: 420, dur: 420 }),
  });
  panel.shimmer(1000, { alpha: 'D8' });
}

function bold(k: MotionKit): void {
  const { X, Y, U } = k;
  const look = infoLook(k);
  const { role, np, rp, nw, rw, writeName } = guest(k, 84, 100);
  const [w, h] = [nw + 80 * U, 1.42 * np];
  card(k, X, Y, w, h, {
    look: darkLook('#0b0c10', '00'),
    radius: 6 * U,
    tags: unveil(k, X, Y - 20 * U, w, h + 60 * U, 0, 380),
  });
  writeName(X + 40 * U, Y + h / 2, {
    an: 4,
    delay: 200,
    tags: clipBox(X, Y, w, h) + riseIn(k, 0.8 * np, 200, 460),
  });
  k.shape(X, Y + h - 6 * U, k.rrect(w, 6 * U, 0), {
    color: onVideo(k),
    tags: org(X, Y) + grow('x', 240, 620),
  });
  const ry = Y + h + 14 * U;
  const tags = glide(k, { dx: -30 * U, delay: 420, dur: 420, at: [X, ry] });
  card(k, X, ry, rw + rp, 1.6 * rp, { ...accentChip(look.accent), radius: 6 * U, delay: 420, tags });
  infoText(k, X + 0.5 * rp, ry + 0.8 * rp, role, rp, { an: 4, color: look.onAccent, delay: 470, tags });
}

function colorBlock(k: MotionKit): void {
  const { X, Y, U } = k;
  const block = BLOCKS[themeId(k)];
  const color = inkOn(k, block);
  const track = 0.04;
  const { role, np, rp, nw, writeName } = guest(k, 74, 100);
  const w = Math.max(nw, infoWidth(role, rp, track)) + 88 * U;
  const tags = glide(k, { dx: -70 * U, dur: 520, over: 0.12 });
  const panel = plate(k, X, Y, w, 1.2 * np + 1.4 * rp + 52 * U, {
    ...accentChip(block),
    radius: 10 * U,
    tags,
  });
  writeName(X + 44 * U, Y + 26 * U, { color, delay: 200, tags });
  infoText(k, X + 44 * U, Y + 26 * U + 1.2 * np, role, rp, { font: 'light', track, color, delay: 320, tags });
  panel.shimmer(1000, { alpha: 'C8' });
}

function dark(k: MotionKit): void {
  const { X, Y, U } = k;
  const { role, np, rp, nw, rw, writeName } = guest(k, 70, 100);
  const [tx, lineY] = [X + 44 * U, Y + 34 * U + 1.2 * np];
  const tags = glide(k, { dy: 36 * U, dur: 480 });
  const panel = plate(k, X, Y, Math.max(nw, rw) + 88 * U, 1.2 * np + 1.3 * rp + 86 * U, {
    look: darkLook('#1b1d23', '0A'),
    tags,
  });
  writeName(tx, Y + 28 * U, { delay: 140, tags });
  k.shape(tx, lineY, k.rrect(Math.min(nw, 160 * U), 5 * U, 2.5 * U), {
    color: onVideo(k),
    tags: tags + grow('x', 300, 660),
  });
  infoText(k, tx, lineY + 22 * U, role, rp, {
    font: 'light',
    color: '#d4d8df',
    delay: 380,
    tags: glide(k, { dy: 16 * U, delay: 380, dur: 400 }),
  });
  panel.shimmer(1000);
}

function kicker(k: MotionKit): void {
  const { X, Y, U, W } = k;
  const key = onVideo(k);
  const { role, np, rp, nw, rw, writeName } = guest(k, 80, 30);
  const [text, track] = [k.line(2, '오늘의 게스트'), 0.04];
  const kp = infoFit(k, text, 48, roomLeft(k) - 60 * U, { track });
  const kh = text ? 1.6 * kp : 0;
  if (text) {
    const tags = glide(k, { dx: -24 * U, dur: 380 });
    card(k, X, Y, infoWidth(text, kp, track) + kp, kh, { ...accentChip(key), radius: 0.2 * kh, tags });
    infoText(k, X + 0.5 * kp, Y + kh / 2, text, kp, { an: 4, color: inkOn(k, key), track, delay: 60, tags });
  }
  const ny = Y + kh + 14 * U;
  writeName(X, ny, {
    shade: true,
    delay: 180,
    tags: clipRect(X - 20 * U, ny - 10 * U, W, ny + 1.22 * np) + riseIn(k, 0.9 * np, 180, 460),
  });
  const baseY = ny + 1.22 * np + 4 * U;
  k.shape(X, baseY, k.rrect(Math.max(nw, rw), 3 * U, 1.5 * U), {
    color: WHITE,
    tags: whole`${org(X, baseY)}${grow('x', 320, 700)}\\4c&H000000&\\yshad${2 * U}\\4a&H80&`,
  });
  infoText(k, X, baseY + 16 * U, role, rp, {
    ...ROLE_ON_VIDEO,
    delay: 460,
    tags: glide(k, { dy: 14 * U, delay: 460, dur: 380 }),
  });
}

function mask(k: MotionKit): void {
  const { X, Y, U, W } = k;
  const { role, np, rp, nw, writeName } = guest(k, 84, 40);
  const [w, h] = [nw + 24 * U, 1.24 * np];
  k.shape(X, Y, k.rrect(w, h, 4 * U), {
    color: onVideo(k),
    tags: `${unveil(k, X, Y, w, h, 0, 280)}\\t(300,600,1.6,${clipBox(X + w, Y, 0, h)})`,
  });
  writeName(X + 10 * U, Y + h / 2, {
    an: 4,
    shade: true,
    delay: 280,
    fade: 40,
    tags: unveil(k, X, Y - 20 * U, w, h + 40 * U, 280, 320),
  });
  const ry = Y + h + 12 * U;
  infoText(k, X + 10 * U, ry, role, rp, {
    ...ROLE_ON_VIDEO,
    delay: 520,
    tags: clipRect(X, ry - 4 * U, W, ry + 1.4 * rp) + riseIn(k, rp, 520, 400, 0.04),
  });
}

function neon(k: MotionKit): void {
  const { X, Y, U } = k;
  const glow = GLOWS[themeId(k)];
  const { name, role, np, rp, nw, rw } = guest(k, 70, 110);
  const [w, h] = [Math.max(nw, rw) + 100 * U, 1.2 * np + 1.36 * rp + 64 * U];
  const tags = glide(k, { dy: 24 * U, dur: 420 });
  const look = darkLook('#07060d', '20');
  const { path } = card(k, X, Y, w, h, { look, radius: 1.3 * cornerOf(k, h), hair: false, tags });
  const upTo = (width: number) => clipBox(X - 30 * U, Y - 30 * U, width, h + 60 * U);
  const drawing = `${upTo(U)}\\t(0,620,0.6,${upTo(w + 60 * U)})`;
  const flicker = every(
    k,
    1800,
    1000,
    8,
    (at) => `\\t(${at},${at + 120},\\3a&H60&)\\t(${at + 120},${at + 260},\\3a&H00&)`,
  );
  k.shape(X, Y, path, { tags: `${hollow(k, glow, 9 * U)}${blur(14 * U)}\\3a&H40&${drawing}${tags}` });
  k.shape(X, Y, path, {
    tags: hollow(k, k.mixColor(glow, WHITE, 0.55), 3 * U) + blur(U) + drawing + flicker + tags,
  });
  const lit = stroke(k, glow, 4 * U) + blur(8 * U) + appear(k, 380, 200, { line: '50' });
  emit(k, X + 50 * U, Y + 30 * U, name, np, {
    an: 7,
    tags: INFO_FONTS.title + tracking(np, INFO.titleTrack) + lit + tags,
  });
  infoText(k, X + 50 * U, Y + 34 * U + 1.2 * np, role, rp, {
    color: k.mixColor(glow, WHITE, 0.25),
    delay: 520,
    tags,
  });
}

function side(k: MotionKit): void {
  const { X, Y, U, W } = k;
  const { role, np, rp, writeName } = guest(k, 84, 60);
  const [h, tx] = [1.16 * np + 1.36 * rp + 4 * U, X + 40 * U];
  const bar = k.rrect(14 * U, h, 3 * U);
  const opening = org(X, Y) + grow('y', 0, 340);
  k.shape(X + 3 * U, Y + 5 * U, bar, {
    color: BLACK,
    tags: blur(5 * U) + opening + appear(k, 0, 80, { fill: 'A0' }),
  });
  k.shape(X, Y, bar, { color: onVideo(k), tags: opening });
  const fromBehind = (delay: number, dur: number) => ({
    delay,
    tags: clipRect(tx - 6 * U, Y - 30 * U, W, Y + h + 30 * U) + glide(k, { dx: -60 * U, delay, dur }),
  });
  writeName(tx, Y - 0.04 * np, { shade: true, ...fromBehind(160, 480) });
  infoText(k, tx, Y + 1.16 * np, role, rp, { ...ROLE_ON_VIDEO, ...fromBehind(280, 460) });
}

function pill(k: MotionKit): void {
  const { X, Y, U } = k;
  const live = LIVE_DOTS[themeId(k)];
  const { role, np, rp, nw, rw, writeName } = guest(k, 62, 150);
  const [tx, oneRow] = [X + 80 * U, nw + rw + 150 * U];
  const fits = oneRow <= roomLeft(k);
  const [w, h] = fits ? [oneRow, 1.9 * np] : [Math.max(nw, rw) + 124 * U, 1.6 * np + 1.4 * rp + 20 * U];
  const cy = fits ? Y + h / 2 : Y + 18 * U + 0.8 * np;
  const tags = org(X, Y + h / 2) + overshoot(k, 0, [92, 102], [240, 400]);
  const panel = plate(k, X, Y, w, h, { look: INFO_LOOKS.white, radius: fits ? h / 2 : 30 * U, tags });
  const ping = (at: number) =>
    `\\t(${at},${at + 700},${scale(150)}\\1a&HFF&)\\t(${at + 700},${at + 701},${scale(45)}\\1a&HB0&)`;
  dot(k, X + 47 * U, cy, 48.4 * U, live, appear(k, 300, 160, { fill: 'B0' }) + every(k, 1400, 600, 9, ping));
  dot(k, X + 47 * U, cy, 22 * U, live, appear(k, 200, 120));
  writeName(tx, cy, { an: 4, color: INK, delay: 160, tags });
  const [rx, ry, an] = fits ? [tx + nw + 26 * U, cy, 4] : [tx, cy + 0.6 * np + 8 * U, 7];
  infoText(k, rx, ry, role, rp, { an, font: 'light', color: '#5b6170', delay: 260, tags });
  panel.shimmer(900, { alpha: 'D8' });
}

function stack(k: MotionKit): void {
  const { X, Y, U } = k;
  const key = onVideo(k);
  const { role, np, rp, nw, rw, writeName } = guest(k, 72, 80);
  const [nameW, nh] = [nw + 70 * U, 1.42 * np];
  const [roleW, rh, ry] = [rw + 56 * U, 1.66 * rp, Y + nh];
  card(k, X, Y, nameW, nh, {
    look: darkLook('#0e0f13', '00'),
    radius: 4 * U,
    tags: unveil(k, X, Y - 10 * U, nameW, nh + 50 * U),
  });
  writeName(X + 35 * U, Y + nh / 2, {
    an: 4,
    delay: 200,
    tags: clipBox(X, Y, nameW, nh) + riseIn(k, 0.8 * np, 200, 440),
  });
  card(k, X, ry, roleW, rh, {
    ...accentChip(key),
    radius: 4 * U,
    tags: unveil(k, X, ry, roleW, rh + 40 * U, 220, 420, -1),
  });
  infoText(k, X + 28 * U, ry + rh / 2, role, rp, {
    an: 4,
    color: inkOn(k, key),
    delay: 440,
    tags: glide(k, { dx: 30 * U, delay: 440, dur: 380, at: [X, ry] }),
  });
}

export const LOWER_THIRDS: Record<string, Drawing> = {
  'lt-clean': clean,
  'lt-bold': bold,
  'lt-color': colorBlock,
  'lt-dark': dark,
  'lt-kicker': kicker,
  'lt-mask': mask,
  'lt-neon': neon,
  'lt-side': side,
  'lt-pill': pill,
  'lt-stack': stack,
};
