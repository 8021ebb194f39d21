/** Draws cards that explain or emphasise a few words. */

import { clamp } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import { speakerOf } from '../kit/texts.ts';
import {
  appear,
  BLACK,
  blur,
  breathe,
  clipRect,
  every,
  glideAt,
  INK,
  isLight,
  leave,
  onColor,
  paper,
  roomOf,
  scale,
  sceneLook,
  shimmer,
  stroke,
  switchAt,
  WHITE,
} from '../style/index.ts';
import {
  cardW,
  centred,
  centredPanel,
  fillAlpha,
  fitAll,
  fitPx,
  grow,
  HEADING,
  HIDDEN,
  hairline,
  onPanel,
  rise,
  roomTall,
  rowCentre,
  SERIF,
  say,
  springIn,
  stretch,
  thereAndBack,
  tilt,
  vanish,
  widestOf,
  widthIn,
  wrapPx,
} from './pieces.ts';

/** Returns the words in rows. Each word has its centre, counted from the left end of its row. */
function calloutRows(words: readonly string[], px: number, maxW: number) {
  const rows: { width: number; words: { text: string; w: number; cx: number }[] }[] = [];
  for (const text of words) {
    const w = widthIn(text, px, HEADING);
    const row = rows.at(-1);
    if (row && row.width + 0.36 * px + w <= maxW) {
      row.width += 0.36 * px + w;
      row.words.push({ text, w, cx: row.width - w / 2 });
    } else rows.push({ width: w, words: [{ text, w, cx: w / 2 }] });
  }
  return rows;
}

export function calloutWords(k: MotionKit): void {
  const { U } = k;
  const { hot, onHot } = sceneLook(k);
  const words = k.line(0, '핵심은 꾸준함 그리고 재미').split(' ').filter(Boolean).slice(0, 10);
  const [maxW, maxH] = [Math.min(roomOf(k), 0.88 * k.W, 960 * U), Math.max(120 * U, roomTall(k, 80))];
  let px = 108 * U;
  let rows = calloutRows(words, px, maxW);
  const fits = () =>
    rows.length <= 3 && rows.every(({ width }) => width <= maxW) && rows.length * 1.36 * px <= maxH;
  while (!fits() && px > 12 * U) {
    px *= 0.94;
    rows = calloutRows(words, px, maxW);
  }
  const step = clamp((0.66 * k.ms - 160) / Math.max(1, words.length - 1), 120, 300);
  const turnOf = (index: number) => Math.round(160 + index * step);
  const placed = rows.flatMap((row, r) =>
    row.words.map(({ text, w, cx }) => ({
      text,
      w,
      x: k.X - row.width / 2 + cx,
      y: rowCentre(k.Y, r, rows.length, 1.36 * px),
    })),
  );

  for (const [o, { text, w, x, y }] of placed.entries()) {
    const [at, next, isLast] = [turnOf(o), turnOf(o + 1), o === placed.length - 1];
    const lean = tilt(o % 2 ? 2 : -2);
    const block = k.rrect(w + 0.4 * px, 1.22 * px, 0.16 * px);
    const motion =
      lean + grow(k, at, 108, 120, 100, 40) + (isLast ? '' : vanish(next, next + 140)) + leave(k);
    centred(k, x, y + 0.04 * px, block, BLACK, blur(0.12 * px) + appear(k, at, 90, { fill: '70' }) + motion);
    centred(k, x, y, block, hot, appear(k, at) + motion);
    const lit = switchAt(at, `\\1c${k.ass(onHot)}\\3a&HFF&\\4a&HFF&`);
    const after = isLast
      ? lean + breathe(k, at + 600, { amount: 2 })
      : switchAt(next, `\\1c${k.ass(WHITE)}\\3a&H78&\\4a&H90&`);
    say(k, x, y, text, px, {
      ...HEADING,
      shade: true,
      delay: Math.max(0, at - 60),
      fade: 80,
      tags: lit + grow(k, at, 110, 140, 110, 70) + after + leave(k),
    });
  }
}

export function numberList(k: MotionKit): void {
  const { U } = k;
  const { text } = sceneLook(k);
  const hot = onPanel(k, sceneLook(k).hot);
  const onHot = onColor(hot);
  const items = k.lines.length > 0 ? k.lines : ['기획하기', '찍기', '자르기', '올리기'];
  const [w, pad, d] = [cardW(k), 36 * U, 86 * U];
  const px = fitAll(k, items, 58, w - 2 * pad - 112 * U);
  const rowH = Math.max(d, 1.2 * px) + 30 * U;
  const sheet = centredPanel(k, w, 2 * pad + items.length * rowH - 30 * U);
  const [cx, tx] = [sheet.left + pad + d / 2, sheet.left + pad + 112 * U];
  for (const [i, item] of items.entries()) {
    const [t, top] = [320 + 150 * i, sheet.top + pad + i * rowH];
    const cy = top + (rowH - 30 * U) / 2;
    if (i > 0) hairline(k, sheet, tx, top - 15 * U, sheet.right - pad - tx, t - 60);
    const motion = grow(k, t, 116) + sheet.glide;
    centred(k, cx, cy, k.disc(d), hot, blur(14 * U) + appear(k, t, 140, { fill: 'A0' }) + motion);
    centred(k, cx, cy, k.disc(d), hot, appear(k, t) + motion);
    centred(
      k,
      cx,
      cy,
      k.disc(d),
      WHITE,
      clipRect(cx - d, cy - d, cx + d, cy - 0.04 * d) + appear(k, t, 90, { fill: 'D0' }) + motion,
    );
    say(k, cx, cy + 2 * U, `${i + 1}`, 0.56 * d, {
      font: 'title',
      color: onHot,
      delay: t + 60,
      fade: 90,
      tags: motion,
    });
    say(k, tx, cy, item, px, {
      an: 4,
      font: 'title',
      track: -0.015,
      color: text,
      delay: t + 60,
      tags: rise(k, tx, cy, t + 60, { dx: -26, dur: 320 }) + sheet.glide,
    });
  }
}

export function tipCard(k: MotionKit): void {
  const { U } = k;
  const { hot, onHot } = sceneLook(k);
  const light = isLight(hot);
  const head = k.line(0, '꿀팁');
  const [w, pad, D] = [cardW(k, { share: 0.8 }), 42 * U, 108 * U];
  const body = k.linesFrom(1, ['자막은 화면 아래 3분의 1에 두세요']).join(' ');
  const { px, rows } = wrapPx(k, body, 54, w - 2 * pad, 3, { font: 'body' });
  const h = 1.8 * pad + D + 26 * U + rows.length * 1.3 * px;
  const look = { panel: hot, alpha: '00', light, hair: light ? BLACK : WHITE, hairA: 'D8' };
  const { left, top, path, glide } = centredPanel(k, w, h, { dy: 50, look, radius: 34 * U });

  const [cx, cy, badge] = [left + pad + D / 2, top + pad + D / 2, k.disc(0.82 * D)];
  const flashes = every(k, 1400, 700, 8, (at) =>
    thereAndBack(at, 200, fillAlpha('70') + scale(128), 700, HIDDEN + scale(100)),
  );
  const motion = grow(k, 220, 116, 200, 160) + glide;
  centred(k, cx, cy, badge, WHITE, blur(16 * U) + HIDDEN + flashes + glide);
  centred(k, cx, cy, badge, light ? INK : WHITE, appear(k, 220) + motion);
  centred(k, cx, cy - 2 * U, k.bulb(0.48 * D), hot, appear(k, 280) + motion);
  say(k, cx + D / 2 + 26 * U, cy, head, fitPx(k, head, 64, w - 2 * pad - D - 30 * U), {
    an: 4,
    font: 'title',
    track: -0.015,
    color: onHot,
    delay: 300,
    tags: glide,
  });
  for (const [r, row] of rows.entries()) {
    say(k, left + pad, top + pad + D + 26 * U + 1.3 * px * r, row, px, {
      an: 7,
      color: onHot,
      delay: 420 + 100 * r,
      tags: glide,
    });
  }
  shimmer(k, left, top, w, h, path, { at: 900, count: 1, alpha: light ? 'A0' : 'D0' });
}

export function definition(k: MotionKit): void {
  const { U } = k;
  const { hot, paper: sheet, paperInk } = sceneLook(k);
  const word = k.line(0, '숏폼');
  const kind = k
    .line(1, '[명사]')
    .replace(/^\[|\]$/g, '')
    .trim();
  const [w, pad] = [cardW(k), 48 * U];
  const inner = w - 2 * pad;
  const { px, rows } = wrapPx(k, k.line(2, '1분 안팎의 짧은 세로 영상'), 54, inner, 3, { font: 'body' });
  // A long chip gets smaller, but only as far as the word needs the space.
  const kindRoom = Math.max(0.4 * inner, inner - widthIn(word, 108 * U, SERIF) - 83 * U);
  const kindPx = fitPx(k, kind, 48, kindRoom);
  const chipW = kind ? widthIn(kind, kindPx) + 1.1 * kindPx : 0;
  const wp = fitPx(k, word, 108, inner - chipW - 30 * U, SERIF);
  const wordW = widthIn(word, wp, SERIF);
  const h = 1.8 * pad + 1.2 * wp + 34 * U + rows.length * 1.32 * px;
  const [left, top] = [k.X - w / 2, k.Y - h / 2];
  const [x, y] = [left + pad, top + pad];
  const glide = glideAt(k, { dy: 46 * U, dur: 480 });

  paper(k, left, top, w, h, { color: sheet, radius: 14, seed: 8, tags: glide });
  k.shape(left, top, k.rrect(14 * U, h, 0), {
    color: hot,
    tags: clipRect(left, top, left + 14 * U, top + h) + stretch(k, 120, 420, 0.5, 'y') + glide,
  });
  k.shape(x - 6 * U, y + 0.62 * wp, k.rrect(0.86 * wordW + 12 * U, 0.36 * wp, 6 * U), {
    color: isLight(hot) ? hot : k.mixColor(hot, WHITE, 0.55),
    alpha: '40',
    tags: stretch(k, 520, 820, 0.5) + glide,
  });
  say(k, x, y, word, wp, { ...SERIF, an: 7, color: paperInk, delay: 160, tags: glide });
  if (kind) {
    const [cx, cy] = [x + wordW + 20 * U + chipW / 2, y + 0.6 * wp];
    centred(
      k,
      cx,
      cy,
      k.rrect(chipW, 1.6 * kindPx, 0.8 * kindPx),
      hot,
      stroke(k, hot, 3 * U) + appear(k, 280, 120, { fill: 'FF' }) + glide,
    );
    say(k, cx, cy, kind, kindPx, {
      font: 'title',
      color: isLight(hot) ? paperInk : hot,
      delay: 300,
      tags: glide,
    });
  }
  const ruleY = y + 1.2 * wp + 16 * U;
  k.shape(x, ruleY, k.rrect(inner, Math.max(1, 2 * U), 0), {
    color: paperInk,
    alpha: 'C0',
    tags: stretch(k, 360, 760, 0.45) + glide,
  });
  for (const [r, row] of rows.entries()) {
    say(k, x, ruleY + 18 * U + 1.32 * px * r, row, px, {
      an: 7,
      color: paperInk,
      delay: 460 + 100 * r,
      tags: glide,
    });
  }
}

export function bigQuote(k: MotionKit): void {
  const { U, X, Y } = k;
  const { hot } = sceneLook(k);
  const speaker = speakerOf(k.line(1));
  const maxW = Math.min(roomOf(k), 0.86 * k.W, 920 * U) - 80 * U;
  const { px, rows } = wrapPx(k, k.line(0, '시작이 반이다'), 112, maxW, 3, SERIF);
  const rowsH = rows.length * 1.34 * px;
  const block = rowsH + (speaker ? 100 * U : 0);
  const [top, widest, qm] = [Y - block / 2, widestOf(rows, px, SERIF), Math.min(2.4 * px, 220 * U)];
  const mark = (x: number, y: number, sign: string, delay: number, tags = '') =>
    say(k, x, y, sign, qm, { ...SERIF, an: 7, color: hot, delay, fade: 90, tags: tags + springIn(k, delay) });

  centred(
    k,
    X,
    Y,
    k.rrect(widest + 160 * U, block + 140 * U, 60 * U),
    BLACK,
    blur(50 * U) + appear(k, 0, 300, { fill: 'B0' }) + leave(k),
  );
  mark(X - widest / 2 - 0.18 * qm, top - 0.08 * qm, '“', 0, `\\4c${k.ass(BLACK)}`);
  for (const [r, row] of rows.entries()) {
    const [y, delay] = [top + (r + 0.5) * 1.34 * px, 200 + 140 * r];
    say(k, X, y, row, px, {
      ...SERIF,
      shade: true,
      delay,
      fade: 220,
      tags: rise(k, X, y, delay, { dy: 30, dur: 360 }),
    });
  }
  mark(
    X + widestOf(rows.slice(-1), px, SERIF) / 2 + 0.12 * qm,
    top + rowsH - 0.62 * qm,
    '”',
    360 + 140 * rows.length,
  );
  if (!speaker) return;
  const np = fitPx(k, speaker, 50, maxW - 90 * U);
  const [x, y] = [X + widest / 2 - widthIn(speaker, np), top + rowsH + 50 * U];
  say(k, x, y, speaker, np, { an: 4, color: '#e6e8ee', shade: true, delay: 760 });
  k.shape(x - 82 * U, y - 1.5 * U, k.rrect(64 * U, Math.max(2, 3 * U), 0), {
    color: hot,
    tags: stretch(k, 700, 1000, 0.5),
  });
}
