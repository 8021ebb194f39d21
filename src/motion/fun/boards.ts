/** Draws boards and bars in the loud style: split flaps, shares, progress and the news band. */

import { graphemesOf } from '#shared/letters.ts';
import { clamp } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import { percentOf } from '../kit/texts.ts';
import {
  appear,
  BLACK,
  bigTextWidth,
  blur,
  clipRect,
  drop,
  during,
  emit,
  FONTS,
  fitLabels,
  INK,
  inFrame,
  infoEm,
  moveTag,
  NO_FADE,
  palette,
  ROW_PITCH,
  roomOf,
  SPRING,
  scaleKeys,
  splitNumber,
  stroke,
  switchAt,
  tracking,
  WHITE,
  writeNumber,
} from '../style/index.ts';
import { boldLetters, onInk, sizeFor } from './pieces.ts';

const FLIP_SIGNS = [...'0123456789가나다라마바사아자차'];

/** Draws one tile of width `tw`. It flips three times and ends at its character. */
function flapTile(k: MotionKit, sign: string, index: number, cx: number, tw: number): void {
  const { U } = k;
  const th = 1.4 * tw;
  const [cy, R, px] = [k.Y + th / 2, Math.max(4 * U, 0.1 * tw), 0.74 * th];
  const base = onInk(k) ? '#202127' : k.mixColor(k.theme.bg, BLACK, 0.6);
  const part = (dx: number, dy: number, path: string, color: string, alpha = '00', tags = '') =>
    k.shape(cx + dx, cy + dy, path, { an: 5, color, alpha, tags: tags + appear(k, 0, 120, { fill: alpha }) });

  part(0.04 * tw, 0.06 * th, k.rrect(tw, th, R), BLACK, '60', blur(8 * U));
  part(0, 0, k.rrect(tw, th, R), k.mixColor(base, BLACK, 0.25), '00', stroke(k, BLACK, Math.max(2, 3 * U)));
  part(0, -th / 4, k.rrect(tw, th / 2, R), k.mixColor(base, WHITE, 0.1));
  part(0, -0.46 * th, k.rrect(0.86 * tw, Math.max(2, 0.02 * th), 0.01 * th), WHITE, 'C0');

  for (const flip of [0, 1, 2]) {
    emit(k, cx, cy, FLIP_SIGNS[(3 * index + 7 * flip) % FLIP_SIGNS.length]!, px, {
      tags: `${FONTS.big}\\bord0\\fscy40\\t(0,35,\\fscy100)`,
      ...during(k, 90 * index + 70 * flip, 70),
    });
  }
  const at = 90 * index + 210;
  const opens = `\\fscy30\\t(${at},${at + 140},0.6,\\fscy108)\\t(${at + 140},${at + 220},\\fscy100)`;
  const lands = `${FONTS.big}\\bord0\\alpha&HFF&${switchAt(at, '\\alpha&H00&')}${opens}`;
  const color = /\d/.test(sign) ? WHITE : palette(k).face;
  const lowerHalf = clipRect(cx - tw, cy + 0.02 * th, cx + tw, cy + th);
  emit(k, cx, cy, sign, px, { color, tags: lands });
  emit(k, cx, cy, sign, px, { color: k.mixColor(color, BLACK, 0.18), tags: lowerHalf + lands });
  k.entered(at + 220);

  const fold = Math.max(3, 0.03 * th);
  part(0, 0, k.rrect(tw, fold, 0), BLACK);
  part(0, fold, k.rrect(0.96 * tw, Math.max(1, 0.008 * th), 0), WHITE, 'B0');
  for (const side of [-1, 1]) {
    part(
      side * 0.48 * tw,
      0,
      k.rrect(0.05 * tw, 0.11 * th, 0.02 * tw),
      '#4a4b52',
      '00',
      stroke(k, BLACK, 2 * U),
    );
  }
}

const FLAP_GAP = 0.08;
/** A longer text is divided into rows, but a word or a number is never cut. */
const ROW_TILES = 12;

/** Returns the width of a row of tiles, measured in tiles. */
const tilesOf = (row: string) =>
  graphemesOf(row).reduce((sum, sign) => sum + (sign === ' ' ? 0.4 : 1) + FLAP_GAP, -FLAP_GAP);

export function flap(k: MotionKit): void {
  const { W, H, U, X, Y } = k;
  const text = k.line(0, '100만');
  const longest = Math.max(ROW_TILES * (1 + FLAP_GAP), ...text.split(' ').map(tilesOf));
  const rows = k.wrapRows(text, longest, tilesOf);
  const avail = Math.min(W - X - 40 * U, 0.86 * W);
  const tw = Math.max(
    20 * U,
    Math.min(190 * U, avail / Math.max(1, ...rows.map(tilesOf)), (H - Y - 140 * U) / 1.45 / rows.length),
  );
  let index = 0;
  for (const [at, row] of rows.entries()) {
    let pen = X;
    for (const sign of graphemesOf(row)) {
      if (sign !== ' ') flapTile({ ...k, Y: Y + 1.5 * at * tw }, sign, index, pen + tw / 2, tw);
      pen += ((sign === ' ' ? 0.4 : 1) + FLAP_GAP) * tw;
      index += 1;
    }
  }

  const label = k.line(1);
  if (!label) return;
  const px = clamp(sizeFor(label, 0.9 * avail), 10 * U, 66 * U);
  emit(k, X, Y + (1.5 * rows.length - 0.1) * tw + 26 * U, label, px, {
    an: 7,
    tags: boldLetters(k, px, 0.08, 0.06) + tracking(px) + appear(k, 90 * index + 200, 200, { shadow: '60' }),
  });
}

/** Returns the palette's strong colour, because a white bar would express nothing. */
function barColor(k: MotionKit): string {
  const { face, deep } = palette(k);
  return face === WHITE ? deep : face;
}

/** Places a share's label below its segment, and lower than earlier labels that would overlap it. */
function shareLabels(k: MotionKit, top: number) {
  const { U } = k;
  const placed: { right: number; bottom: number }[] = [];
  return (label: string, cx: number, room: number, delay: number) => {
    const size = { maxRows: 3, font: FONTS.big };
    const { px, rows, h } = fitLabels(k, [label], 48, Math.max(150 * U, room) - 8 * U, size);
    const w = Math.max(...rows[0]!.map((row) => bigTextWidth(row, px)));
    const x = inFrame(k, cx, w);
    const y = Math.max(top, ...placed.filter(({ right }) => right > x - w / 2).map(({ bottom }) => bottom));
    placed.push({ right: x + w / 2, bottom: y + h - 0.3 * px });
    for (const [index, row] of rows[0]!.entries()) {
      emit(k, x, y + index * ROW_PITCH * px, row, px, {
        an: 8,
        tags: boldLetters(k, px, 0.09, 0.06) + appear(k, delay, 160, { shadow: '60' }),
      });
    }
  };
}

export function stack(k: MotionKit): void {
  const { W, U, X, Y } = k;
  const items = k.lines.length > 0 ? k.lines.slice(0, 5) : ['쇼츠 60', '롱폼 25', '라이브 15'];
  const values = items.map((item) => Math.max(0, k.trailingNumber(item) ?? 1));
  const total = values.reduce((sum, value) => sum + value) || 1;
  const colors = [barColor(k), '#ff5a7a', '#39c46b', '#3d8bff', '#9b6bff'];
  const [w, h] = [Math.min(roomOf(k), 0.86 * W, 940 * U), 120 * U];
  const top = Y - h / 2;
  const label = shareLabels(k, top + h + 20 * U);
  let x = X - w / 2;
  k.shape(x + 8 * U, top + 12 * U, k.rrect(w, h, 18 * U), {
    color: BLACK,
    alpha: '80',
    tags: blur(10 * U) + appear(k, 0, 200, { fill: '80' }),
  });
  for (const [index, value] of values.entries()) {
    const [sw, at, color] = [(w * value) / total, 240 * index, colors[index]!];
    const grows = `\\fscx0\\t(${at},${at + 260},0.6,\\fscx106)\\t(${at + 260},${at + 360},\\fscx100)`;
    const bar = (inset: number, height: number, radius: number) =>
      k.rrect(Math.max(4 * U, sw - inset * U), height, radius * U);
    k.shape(x, top, bar(6, h, 16), { color, tags: stroke(k, BLACK, 4 * U) + grows });
    k.shape(x + 10 * U, top + 10 * U, bar(26, 0.22 * h, 8), { color: WHITE, alpha: 'A0', tags: grows });
    k.entered(at + 360);
    if (sw > 90 * U) {
      const percent = `${Math.round((100 * value) / total)}%`;
      const px = Math.min(70 * U, sizeFor(percent, (sw - 30 * U) / 1.2));
      const light = k.isLightColor(color);
      emit(k, x + sw / 2 - 3 * U, Y + 2 * U, percent, px, {
        color: light ? INK : WHITE,
        tags:
          FONTS.big + (light ? '\\bord0' : stroke(k, BLACK, 0.06 * px)) + scaleKeys(k, at + 200, 0, SPRING),
      });
    }
    label(k.labelOf(items[index]) || String(index + 1), x + sw / 2, sw, at + 260);
    x += sw;
  }
}

const COUNT_STEPS = 12;

export function progress(k: MotionKit): void {
  const { W, U, X, Y } = k;
  const { percent, told } = percentOf(k.line(0, '80'));
  const w = Math.max(200 * U, Math.min(W - X - 40 * U, 0.84 * W, 920 * U));
  const widest = told.length > 4 ? told : '100%';
  const num = Math.min(110 * U, sizeFor(widest, 0.36 * w));
  const color = barColor(k);

  const label = k.line(1);
  if (label) {
    const px = clamp(sizeFor(label, w - bigTextWidth(widest, num) - 30 * U), 14 * U, 58 * U);
    const tags = boldLetters(k, px, 0.09, 0.06) + tracking(px) + appear(k, 0, 160, { shadow: '60' });
    emit(k, X, Y + 0.9 * num, label, px, { an: 1, tags });
  }

  const digits = boldLetters(k, num, 0.07, 0.05);
  const length = 700 / COUNT_STEPS;
  const number = splitNumber(told);
  const counted = (share: number) =>
    number ? number.head + writeNumber(number, number.value * share) + number.tail : told;
  for (let step = 1; step <= COUNT_STEPS; step += 1) {
    const isLast = step === COUNT_STEPS;
    emit(k, X + w, Y + 0.95 * num, isLast ? told : counted(step / COUNT_STEPS), num, {
      an: 3,
      color,
      tags: isLast
        ? digits +
          scaleKeys(k, 0, 114, [
            [120, 96, 0.6],
            [100, 100],
          ])
        : NO_FADE + digits,
      ...during(k, 200 + (step - 1) * length, isLast ? undefined : length),
    });
  }
  k.entered(1120);

  const [top, h] = [Y + 1.05 * num, 52 * U];
  const filled = Math.max(h, (w * percent) / 100);
  const grows = '\\fscx0\\t(200,900,0.5,\\fscx102)\\t(900,1020,\\fscx100)';
  k.shape(X, top, k.rrect(w, h, h / 2), {
    color: BLACK,
    alpha: '60',
    tags: `${stroke(k, WHITE, 3 * U)}\\3a&H40&${appear(k, 0, 160, { fill: '60', line: '40' })}`,
  });
  k.shape(X, top, k.rrect(filled, h, h / 2), { color, tags: stroke(k, BLACK, 3 * U) + grows });
  const gloss = k.rrect(Math.max(0.4 * h, filled - 0.6 * h), 0.24 * h, 0.12 * h);
  k.shape(X + 0.3 * h, top + 0.16 * h, gloss, { color: WHITE, alpha: '70', tags: grows });
}

export function newsTicker(k: MotionKit): void {
  const { W, U, Y } = k;
  const [h, red] = [150 * U, '#e53935'];
  k.shape(0, Y, k.rrect(W, h, 0), { color: '#0e1015', alpha: '06', tags: k.growX(0, 260) });
  k.shape(0, Y, k.rrect(W, 10 * U, 0), { color: red, tags: k.growX(0, 260) });
  k.shape(0, Y + h - 5 * U, k.rrect(W, 5 * U, 0), { color: '#ffd23f', tags: k.growX(60, 260) });

  const tag = k.line(0, '속보');
  const px = Math.min(72 * U, sizeFor(tag, 0.3 * W));
  const [tagW, tagH] = [bigTextWidth(tag, px) + 52 * U, h - 40 * U];
  const middle = Y + 10 * U + (h - 15 * U) / 2;
  const pops = scaleKeys(k, 120, 0, SPRING);
  if (tag) {
    k.shape(18 * U, middle - tagH / 2, k.rrect(tagW, tagH, 12 * U), {
      color: red,
      tags: stroke(k, WHITE, 4 * U) + drop(k, BLACK, 0, 5 * U) + pops,
    });
    emit(k, 18 * U + tagW / 2, middle + 3 * U, tag, px, {
      tags: FONTS.big + stroke(k, '#7a0b0b', 0.05 * px) + pops,
    });
  }

  const body = k.linesFrom(1, ['오늘 밤 깜짝 발표 예정 · 놓치면 후회']).join('   ·   ');
  const [start, y] = [tag ? tagW + 80 * U : 40 * U, middle + 2 * U];
  const room = W - start - 40 * U;
  const size = clamp(room / infoEm(body), 52 * U, 64 * U);
  // A text that doesn't fit runs until its last words stand whole in the band. The speed is always the same.
  const words = body.split(' ');
  const rests = words.map((_, first) => words.slice(first).join(' '));
  const rest = rests.find((text) => infoEm(text) * size <= room + 1) ?? rests.at(-1)!;
  const hidden = (infoEm(body) - infoEm(rest)) * size;
  const wholeRun = (1000 * hidden) / (150 * U);
  const runMs = Math.min(Math.max(0, k.ms - 300), wholeRun);
  if (hidden > 0) k.entered(Math.min(k.ms, 300 + wholeRun));
  const end = start - (150 * U * runMs) / 1000;
  const runs = hidden > 0 ? moveTag([start, y, end, y, 300, 300 + Math.round(runMs)]) : '';
  emit(k, start, y, body, size, {
    an: 4,
    tags: runs + clipRect(start - 6 * U, Y, W, Y + h) + FONTS.heavy + stroke(k, BLACK, 3 * U) + k.fadeIn(200),
  });
}
