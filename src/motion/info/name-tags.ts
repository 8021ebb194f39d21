/** Draws name tags with a name, and a role if there is one. */

import type { Drawing, MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  card,
  clipRect,
  glide,
  INFO_LOOKS,
  INK,
  infoLook,
  infoText,
  type Pair,
  polygon,
  themeId,
  times,
  unveil,
  WHITE,
  whole,
} from '../style/index.ts';
import {
  accentChip,
  clipBox,
  darkLook,
  grow,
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

function nameTag(k: MotionKit): void {
  const { X, Y, U } = k;
  const look = infoLook(k);
  const { role, np, rp, nw, rw, writeName } = who(k, roomLeft(k) - 80 * U);
  const [w, h] = [nw + 0.84 * np, 1.48 * np];
  const opening = unveil(k, X - 60 * U, Y - 40 * U, w + 120 * U, h + 80 * U, 0, 460);
  const panel = plate(k, X, Y, w, h, { tags: opening + glide(k, { dx: -40 * U, dur: 480 }) });
  writeName(X + 0.42 * np, Y + h / 2 + 0.02 * np, {
    an: 4,
    color: look.text,
    delay: 110,
    tags: clipBox(X, Y, w, h) + riseIn(k, 0.7 * np, 110, 440, 0.06),
  });
  if (role) {
    const [rh, ry] = [1.62 * rp, Y + h + 10 * U];
    const tags = glide(k, { dx: -28 * U, delay: 240, dur: 420, at: [X, ry] });
    card(k, X, ry, rw + rp, rh, { ...accentChip(look.accent), radius: 0.24 * rh, delay: 240, tags });
    infoText(k, X + 0.5 * rp, ry + rh / 2 + 0.02 * rp, role, rp, {
      an: 4,
      color: look.onAccent,
      delay: 300,
      tags,
    });
  }
  panel.shimmer(900);
}

function nameBar(k: MotionKit): void {
  const { X, Y, U, W } = k;
  const { role, np, rp, writeName } = who(k, roomLeft(k) - 50 * U, { name: 80 });
  const h = 1.2 * np + (role ? 1.4 * rp + 6 * U : 0);
  const [tx, middle] = [X + 36 * U, Y + h / 2];
  const bar = k.rrect(10 * U, h, 5 * U);
  const opening = org(X, middle) + grow('y', 0, 300, 0.5);
  k.shape(X + 2 * U, middle + 4 * U, bar, {
    an: 4,
    color: BLACK,
    tags: blur(4 * U) + opening + appear(k, 0, 60, { fill: 'A0' }),
  });
  k.shape(X, middle, bar, { an: 4, color: onVideo(k), tags: opening + appear(k, 0, 60) });
  writeName(tx, Y, {
    shade: true,
    delay: 160,
    tags: clipRect(tx - 10 * U, Y - 20 * U, W, Y + 1.2 * np) + riseIn(k, 0.9 * np, 160, 460),
  });
  if (!role) return;
  const ry = Y + 1.2 * np + 6 * U;
  infoText(k, tx, ry, role, rp, {
    ...ROLE_ON_VIDEO,
    delay: 320,
    tags: clipRect(tx - 10 * U, ry - 6 * U, W, ry + 1.4 * rp) + riseIn(k, rp, 320, 420),
  });
}

function twoLine(k: MotionKit): void {
  const { X, Y, U } = k;
  const look = infoLook(k);
  const { role, np, rp, nw, rw, writeName } = who(k, roomLeft(k) - 110 * U, { name: 68 });
  const h = 1.2 * np + 48 * U + 1.34 * rp;
  const tags = glide(k, { dx: -36 * U });
  const panel = plate(k, X, Y, Math.max(nw, rw) + 92 * U, h, { tags });
  k.shape(X + 20 * U, Y + 24 * U, k.rrect(7 * U, h - 48 * U, 3.5 * U), {
    color: look.accent,
    tags: tags + grow('y', 200, 520),
  });
  writeName(X + 52 * U, Y + 22 * U, { color: look.text, delay: 140, tags });
  if (role) {
    const color = look.accent === INK ? INK : k.mixColor(look.accent, WHITE, 0.15);
    infoText(k, X + 52 * U, Y + 22 * U + 1.2 * np, role, rp, { color, delay: 260, tags });
  }
  panel.shimmer(950);
}

function underline(k: MotionKit): void {
  const { X, Y, U, W } = k;
  const { role, np, rp, nw, rw, writeName } = who(k, roomLeft(k) - 20 * U, { name: 80 });
  writeName(X, Y, {
    shade: true,
    tags: clipRect(X - 20 * U, Y - 10 * U, W, Y + 1.2 * np) + riseIn(k, 0.9 * np, 0, 460),
  });
  const lineY = Y + 1.2 * np + 2 * U;
  const line = k.rrect(Math.max(nw, rw, 80 * U), 9 * U, 4.5 * U);
  const opening = org(X, lineY) + grow('x', 200, 620);
  k.shape(X + 2 * U, lineY + 4 * U, line, {
    color: BLACK,
    tags: blur(4 * U) + opening + appear(k, 200, 100, { fill: 'A0' }),
  });
  k.shape(X, lineY, line, { color: onVideo(k), tags: opening });
  k.entered(620);
  if (!role) return;
  const tags = glide(k, { dy: 14 * U, delay: 420, dur: 380 });
  infoText(k, X, lineY + 22 * U, role, rp, { ...ROLE_ON_VIDEO, delay: 420, tags });
}

function tab(k: MotionKit): void {
  const { X, Y, U } = k;
  const key = onWhite(k);
  const { role, np, rp, nw, rw, writeName } = who(k, roomLeft(k) - 80 * U, { name: 66 });
  const [tw, th] = role ? [rw + 1.1 * rp, 1.56 * rp] : [0, 0];
  const [w, h, top] = [Math.max(nw + 76 * U, tw + 40 * U), 1.5 * np, Y + th];
  const tags = glide(k, { dy: 24 * U, dur: 360 });
  if (role) {
    card(k, X, Y, tw, th + 14 * U, { ...accentChip(key), radius: 12 * U, tags });
    infoText(k, X + 0.55 * rp, Y + th / 2 + 2 * U, role, rp, {
      an: 4,
      color: inkOn(k, key),
      delay: 120,
      tags,
    });
  }
  const panel = plate(k, X, top, w, h, {
    look: INFO_LOOKS.white,
    radius: 14 * U,
    delay: 140,
    tags: unveil(k, X - 4 * U, top - 4 * U, w + 8 * U, h + 60 * U, 140, 440),
  });
  writeName(X + 38 * U, top + h / 2, {
    an: 4,
    color: INK,
    delay: 320,
    tags: clipBox(X, top, w, h) + riseIn(k, 0.8 * np, 320, 440),
  });
  panel.shimmer(1000, { alpha: 'D8' });
}

function tail(k: MotionKit): void {
  const { X, Y, U } = k;
  const { role, np, rp, nw, rw, writeName } = who(k, roomLeft(k) - 80 * U, { name: 62 });
  const h = 1.22 * np + 40 * U + 1.36 * rp;
  const isDown = k.tail === 'down';
  const top = isDown ? Y : Y + 30 * U;
  const tipX = X + 52 * U;
  const [tipY, rootY] = isDown ? [top + h + 30 * U, top + h - 2 * U] : [Y, top + 2 * U];
  const bubble = k.rrect(Math.max(nw, rw) + 72 * U, h, 30 * U);
  const tags = org(tipX, tipY) + overshoot(k, 0, [40, 104], [240, 380]);
  // The bubble grows from the edge with its tail, because the two would otherwise separate.
  const [an, edge] = isDown ? [1, top + h] : [7, top];
  k.shape(X, edge + 12 * U, bubble, {
    an,
    color: BLACK,
    tags: blur(16 * U) + appear(k, 0, 240, { fill: 'A8' }) + tags,
  });
  k.shape(X, edge, bubble, { an, color: WHITE, tags });
  k.shape(0, 0, whole`m ${tipX} ${tipY} l ${tipX + 20 * U} ${rootY} l ${tipX - 22 * U} ${rootY}`, {
    color: WHITE,
    tags,
  });
  writeName(X + 36 * U, top + 20 * U, { color: INK, delay: 160, tags });
  if (role)
    infoText(k, X + 36 * U, top + 20 * U + 1.22 * np, role, rp, { color: onWhite(k), delay: 240, tags });
}

const CORNER_BANDS = { ink: '#ff5a5f', white: '#ff3b30', yellow: '#ffd23f', red: '#e53935', blue: '#1e6fff' };

function corner(k: MotionKit): void {
  const { X, Y, U } = k;
  const key = CORNER_BANDS[themeId(k)];
  const { role, np, rp, nw, writeName } = who(k, roomLeft(k) - 90 * U, { name: 66 });
  const [w, h] = [nw + 92 * U, 1.44 * np];
  const cut = Math.min(30 * U, h / 2.2);
  const band = whole`m ${cut} 0 l ${w} 0 l ${w} ${h} l 0 ${h} l 0 ${cut}`;
  const opening = unveil(k, X, Y - 10 * U, w, h + 40 * U, 0, 400);
  k.shape(X, Y + 10 * U, band, {
    color: BLACK,
    tags: blur(14 * U) + appear(k, 0, 300, { fill: 'A8' }) + opening,
  });
  k.shape(X, Y, band, { color: key, tags: opening });
  k.shape(X + w - 16 * U, Y, k.rrect(16 * U, h, 0), { color: BLACK, alpha: 'C8', tags: opening });
  writeName(X + 46 * U, Y + h / 2, {
    an: 4,
    color: inkOn(k, key),
    delay: 200,
    tags: clipBox(X, Y, w, h) + riseIn(k, 0.8 * np, 200, 440),
  });
  if (!role) return;
  const tags = glide(k, { dx: -24 * U, delay: 420, dur: 380 });
  infoText(k, X + 6 * U, Y + h + 14 * U, role, rp, { ...ROLE_ON_VIDEO, delay: 420, tags });
}

const GLASS = { ...darkLook('#eef4ff', 'CC'), hair: WHITE, hairA: '50' };

function glass(k: MotionKit): void {
  const { X, Y, U } = k;
  const { role, np, rp, nw, rw, writeName } = who(k, roomLeft(k) - 110 * U, { name: 64 });
  const [w, h] = [Math.max(nw, rw) + 96 * U, 1.22 * np + 50 * U + 1.36 * rp];
  const tags = glide(k, { dy: 30 * U });
  const panel = plate(k, X, Y, w, h, { look: GLASS, radius: 24 * U, tags });
  k.shape(X, Y, k.rrect(w, 0.42 * h, 0), {
    color: WHITE,
    tags: panel.clip + blur(22 * U) + appear(k, 60, 200, { fill: 'D8' }) + tags,
  });
  k.shape(X + 24 * U, Y + h / 2, k.rrect(8 * U, h - 52 * U, 4 * U), {
    an: 4,
    color: onVideo(k),
    tags: tags + grow('y', 220, 560),
  });
  k.entered(560);
  writeName(X + 52 * U, Y + 24 * U, { shade: true, delay: 180, tags });
  if (role) {
    infoText(k, X + 52 * U, Y + 24 * U + 1.22 * np, role, rp, {
      color: '#eef1f7',
      shade: true,
      delay: 300,
      tags,
    });
  }
  panel.shimmer(950, { alpha: 'B0' });
}

function zigzag(U: number, width: number): string {
  const steps = Math.max(4, Math.round(width / (44 * U)));
  const edge = (y: number) => times(steps + 1, (i): Pair => [(width * i) / steps, y + (i % 2 ? 0 : 10 * U)]);
  return polygon([...edge(0), ...edge(8 * U).reverse()]);
}

function hand(k: MotionKit): void {
  const { X, Y, U } = k;
  const { name, role, np, rp, nw, writeName } = who(k, roomLeft(k) - 40 * U, { name: 84, nameFont: 'hand' });
  const written = Math.min(700, 160 + 110 * [...name].length);
  // The tilt raises the end of a long name, and the uncovered area must include all of it.
  const top = Y - Math.max(30 * U, nw * Math.sin(Math.PI / 60));
  const bottom = Y + Math.max(1.5 * np - 30 * U, 1.1 * np);
  const writing = unveil(k, X - 10 * U, top, nw + 60 * U, bottom - top, 0, written);
  writeName(X + 10 * U, Y, { shade: true, fade: 60, tags: `\\frz3${writing}` });
  const [zw, baseline] = [Math.max(nw, 100 * U), Y + 1.18 * np];
  const band = zigzag(U, zw);
  const drawnFrom = (x: number) => unveil(k, x, baseline - 10 * U, zw + 10 * U, 50 * U, written, 380);
  k.shape(X + 12 * U, baseline + 4 * U, band, {
    color: BLACK,
    tags: blur(4 * U) + appear(k, written, 80, { fill: 'A0' }) + drawnFrom(X + 12 * U),
  });
  k.shape(X + 10 * U, baseline, band, { color: onVideo(k), tags: drawnFrom(X + 10 * U) });
  if (!role) return;
  const delay = written + 200;
  const tags = glide(k, { dy: 14 * U, delay, dur: 360 });
  infoText(k, X + 12 * U, baseline + 34 * U, role, rp, { font: 'hand', shade: true, delay, tags });
}

export const NAME_TAGS: Record<string, Drawing> = {
  'name-tag': nameTag,
  'name-bar': nameBar,
  'nt-two-line': twoLine,
  'nt-underline': underline,
  'nt-tab': tab,
  'nt-tail': tail,
  'nt-corner': corner,
  'nt-glass': glass,
  'nt-hand': hand,
};
