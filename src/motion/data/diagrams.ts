/** Draws steps, flows, time lines and comparisons. */

import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  card,
  clipRect,
  cornerOf,
  cutToWidth,
  DATA,
  type DataLook,
  dataLook,
  during,
  emit,
  every,
  FONTS,
  fitLabels,
  glide,
  glideAt,
  INK,
  infoText,
  infoWidth,
  infoWrap,
  NO_FADE,
  type Pair,
  ROW_PITCH,
  scalePath,
  shimmer,
  stroke,
  WHITE,
} from '../style/index.ts';
import { SAMPLES } from './ko-rows.ts';
import { dot, fading, type Panel, panel, panelWidth, put, sayRows, TITLE } from './panel.ts';
import { badgeText, grow, hiddenUntil, hollow, inkOn, popIn, ripple, riseTo } from './pieces.ts';
import { labelsOf, linesOr } from './series.ts';
import { fitAll, numberFit, numberWidth, TRACKED, widest } from './sizes.ts';

/** Uncovers a check mark from the left within 200 ms. */
function unveilAt(k: MotionKit, x: number, y: number, w: number, h: number, delay: number): string {
  k.entered(delay + 200);
  return `${clipRect(x, y, x + 1, y + h)}\\t(${delay},${delay + 200},0.6,${clipRect(x, y, x + w, y + h)})`;
}

/** Returns the look of a card that is filled with the accent colour. */
const accentLook = (look: DataLook): DataLook => ({
  ...look,
  panel: look.series[0]!,
  alpha: '00',
  light: true,
  hair: BLACK,
  hairA: 'E4',
});

function currentStep(k: MotionKit, p: Panel, centre: Pair, D: number, number: number, at: number): void {
  const ring = (units: number, tags: string) =>
    put(k, p, ...centre, k.disc(D), hollow(k, p.accent, units * k.U, tags));
  ring(6, riseTo(3, '00', at, 120) + popIn(k, at, { from: 70, over: 112 }));
  ring(4, `\\3a&HFF&${every(k, 1100, at + 300, 8, (t) => ripple(t, 900, '40', 150))}`);
  badgeText(k, centre, String(number), 0.5 * D, { color: p.accent, tags: popIn(k, at + 40) + p.move() });
}

function doneStep(k: MotionKit, p: Panel, [x, y]: Pair, D: number, at: number): void {
  dot(k, p, [x, y], D, p.accent, at, { over: 114 });
  const tags = unveilAt(k, x - 0.34 * D, y - 0.4 * D, 0.7 * D, 0.8 * D, at + 140);
  put(k, p, x - 0.32 * D, y - 0.3 * D, k.checkMark(0.64 * D), { color: inkOn(k, p.accent), tags });
}

export function stepProgress(k: MotionKit): void {
  const { U } = k;
  const steps = linesOr(k, SAMPLES.stepProgress).slice(0, 5);
  const size = panelWidth(k);
  const [slot, D, last] = [size.inner / steps.length, 80 * U, steps.length - 1];
  const labels = fitLabels(k, steps, DATA.label, slot - 10 * U, { maxRows: 3 });
  const p = panel(k, size, D + 26 * U + labels.h + 1.7 * size.pad);
  const y = p.top + p.pad + D / 2;
  const xOf = (step: number) => p.x0 + slot * (step + 0.5);
  const timeOf = (step: number) => 420 + 300 * step;
  const rail = (slots: number) => k.rrect(slots * slot, 8 * U, 4 * U);
  if (last > 0) put(k, p, xOf(0), y - 4 * U, rail(last), fading(k, p.look.grid, 'D8'));
  // The segments run from centre to centre, so that the discs and check marks cover their ends.
  for (let i = 0; i < last; i += 1) {
    put(k, p, xOf(i), y - 4 * U, rail(1), {
      color: p.accent,
      tags: grow('x', timeOf(i), timeOf(i + 1), 0.7),
    });
  }
  for (const [i, rows] of labels.rows.entries()) {
    const [x, delay, isCurrent] = [xOf(i), timeOf(i), i === last];
    put(k, p, x, y, k.disc(D), { ...fading(k, p.look.panel, '00', 200, 160), an: 5 });
    put(k, p, x, y, k.disc(D), hollow(k, p.look.grid, 3 * U, riseTo(3, 'C0', 200, 200)));
    if (isCurrent) currentStep(k, p, [x, y], D, i + 1, delay);
    else doneStep(k, p, [x, y], D, delay);
    const color = isCurrent ? p.accent : p.look.text;
    const font = isCurrent ? 'title' : 'body';
    sayRows(k, p, x, y + D / 2 + 22 * U, rows, labels.px, { an: 8, font, color, delay });
  }
}

function connector(k: MotionKit, x: number, top: number, color: string, at: number): void {
  const { U } = k;
  k.shape(x, top + 4 * U, k.rrect(10 * U, 33 * U, 5 * U), {
    an: 8,
    color,
    tags: grow('y', at, at + 200, 0.6),
  });
  const head = scalePath('m 0 0 l 1 0 l 0.5 0.62', 34 * U);
  k.shape(x, top + 48 * U, head, { an: 2, color, tags: popIn(k, at + 160, { over: 125, dur: 260 }) });
}

export function flow(k: MotionKit): void {
  const { U, X } = k;
  const steps = linesOr(k, SAMPLES.flow).slice(0, 5);
  const [{ w }, look] = [panelWidth(k, false), dataLook(k)];
  const [h, D, accent] = [140 * U, 80 * U, look.series[0]!];
  const [onAccent, bx, room] = [inkOn(k, accent), X + 34 * U + D / 2, w - D - 110 * U];
  const px = fitAll(k, steps, 60, room, TRACKED);
  for (const [i, step] of steps.entries()) {
    const [top, at, isLast] = [k.Y + i * 190 * U, 260 + 260 * i, i === steps.length - 1];
    const cy = top + h / 2;
    const move = (offset = 0) => glideAt(k, { dx: -50 * U, delay: at, at: [X + w / 2, cy] }, offset);
    if (isLast) {
      const breathes = every(
        k,
        1600,
        at + 700,
        8,
        (t) => `\\t(${t},${t + 800},\\1a&HC8&)\\t(${t + 800},${t + 1600},\\1a&H90&)`,
      );
      const tags = blur(18 * U) + appear(k, at + 200, 240, { fill: '90' }) + breathes + move();
      k.shape(X, top, k.rrect(w, h, cornerOf(k, h)), { color: accent, tags });
    }
    const { path } = card(k, X, top, w, h, {
      delay: at,
      look: isLast ? accentLook(look) : look,
      tags: move(),
    });
    k.shape(bx, cy, k.disc(D), {
      an: 5,
      color: isLast ? onAccent : accent,
      tags: popIn(k, at + 120) + move(),
    });

    const checkAt = at + 420;
    const check = during(k, checkAt);
    badgeText(k, [bx, cy], String(i + 1), 0.52 * D, {
      color: isLast ? accent : onAccent,
      tags: (isLast ? '' : NO_FADE) + popIn(k, at + 160) + move(),
      end: isLast ? undefined : check.start,
    });
    if (!isLast) {
      const tags = unveilAt(k, bx - 0.32 * D, cy - 0.38 * D, 0.66 * D, 0.8 * D, 0) + move(checkAt);
      k.shape(bx - 0.3 * D, cy - 0.28 * D, k.checkMark(0.6 * D), { ...check, color: onAccent, tags });
    }
    const color = isLast ? onAccent : look.text;
    infoText(k, bx + D / 2 + 28 * U, cy, step, px, { ...TITLE, an: 4, color, delay: at + 100, tags: move() });
    if (isLast) shimmer(k, X, top, w, h, path, { at: at + 800 });
    else connector(k, bx, top + h, accent, at + 300);
  }
}

export function venn(k: MotionKit): void {
  const { U } = k;
  const [left, right, both] = SAMPLES.venn.map((sample, index) => k.line(index, sample)) as [
    string,
    string,
    string,
  ];
  const size = panelWidth(k, false);
  const D = Math.min(440 * U, size.inner / 1.62);
  const p = panel(k, size, D + 2 * size.pad);
  const { cx, cy } = p;
  for (const [i, side] of [-1, 1].entries()) {
    const [x, color] = [cx + side * 0.31 * D, p.look.series[i]!];
    // An event can have only one glide, so the circles don't use the card's.
    const slides = glide(k, { dx: side * 90 * U, delay: 300, dur: 560, over: 0.14, at: [x, cy] });
    k.shape(x, cy, k.disc(D), {
      an: 5,
      color,
      alpha: '88',
      tags: appear(k, 300, 220, { fill: '88' }) + slides,
    });
    k.shape(x, cy, k.disc(D), hollow(k, color, 4 * U, riseTo(3, '00', 300, 220) + slides));
  }

  const { px, rows, h } = fitLabels(k, [both], DATA.label, 0.44 * D, { ...TRACKED, maxRows: 3 });
  const pillW = widest(rows[0]!, px, infoWidth) + 36 * U;
  // The names must end before the label in the middle begins.
  const room = Math.min(0.5 * D, 1.02 * D - pillW - 12 * U);
  const names = fitLabels(k, [left, right], 56, room, { ...TRACKED, maxRows: 3 });
  for (const [i, name] of names.rows.entries())
    sayRows(k, p, cx + (i - 0.5) * 1.02 * D, cy, name, names.px, { ...TITLE, an: 5, delay: 760 });
  if (!both) return;
  const pops = (delay: number) => hiddenUntil(delay) + popIn(k, delay, { from: 40, over: 112 });
  put(k, p, cx, cy, k.rrect(pillW, h + 0.1 * px, 0.8 * px), { an: 5, color: WHITE, tags: pops(980) });
  for (const [i, row] of rows[0]!.entries()) {
    const y = cy + (i - (rows[0]!.length - 1) / 2) * ROW_PITCH * px;
    badgeText(k, [cx, y], row, px, { color: INK, tags: pops(1010) + p.move() });
  }
}

/** Matches a date or time of one or several words, such as 2020, 3월 2일 and 오전 9시, and the text after it. */
const DATED =
  /^((?:(?:오전|오후|새벽|아침|점심|저녁|밤) )?\S*\d\S*(?:(?<=[년월시.]) \d+[월일분.]*(?= |$))*)(?: (.+))?$/;

/** A line without a date is used completely as label. */
function datedRow(line: string): { year: string; label: string } {
  const [, year = '', label = ''] = DATED.exec(line) ?? ['', '', line];
  return { year, label };
}

/** A year has a single font size, so the words around its number are wider than those around a count. */
const yearWidth = (text: string, px: number) => Math.max(numberWidth(text, px), infoWidth(text, px));

export function timeline(k: MotionKit): void {
  const { U } = k;
  const rows = linesOr(k, SAMPLES.timeline).slice(0, 5).map(datedRow);
  const size = panelWidth(k, false);
  const [rowH, last] = [118 * U, rows.length - 1];
  const room = rows.some(({ label }) => label) ? 220 * U : size.inner - 80 * U;
  const yp = numberFit(
    k,
    rows.map(({ year }) => year),
    60,
    room,
    yearWidth,
  );
  const years = rows.map(({ year }) => cutToWidth(year, room, (part) => yearWidth(part, yp)));
  const yearW = widest(years, yp, yearWidth);
  const railAt = yearW > 0 ? yearW + 40 * U : 20 * U;
  const labels = fitLabels(k, labelsOf(rows), 48, size.inner - railAt - 44 * U, { tall: 0.9 * rowH });
  const labelW = widest(labels.rows.flat(), labels.px, infoWidth);
  const w = Math.min(size.w, 2 * size.pad + railAt + 44 * U + labelW);
  const p = panel(k, { ...size, w }, rows.length * rowH + 1.2 * size.pad);
  const { grid, text: ink, sub } = p.look;
  const [x, reached] = [p.x0 + railAt, 380 + 220 * last];
  const yOf = (row: number) => p.top + 0.8 * p.pad + (row + 0.5) * rowH;

  if (last > 0) {
    const rail = k.rrect(8 * U, last * rowH, 4 * U);
    put(k, p, x - 4 * U, yOf(0), rail, fading(k, grid, 'C0', 260));
    put(k, p, x - 4 * U, yOf(0), rail, { color: p.accent, tags: grow('y', 380, reached, 0.8) });
  }
  const bandH = 0.78 * rowH;
  const opens = grow('x', reached + 80, reached + 420, 0.5);
  put(k, p, p.left + 0.45 * p.pad, yOf(last) - bandH / 2, k.rrect(p.w - 0.9 * p.pad, bandH, 0.3 * bandH), {
    color: p.accent,
    tags: appear(k, reached + 80, 260, { fill: 'C8' }) + opens,
  });
  shimmer(k, p.left, p.top, p.w, p.h, p.path, { at: 1100 + 220 * rows.length });

  for (const [i, label] of labels.rows.entries()) {
    const [y, at, isCurrent] = [yOf(i), 380 + 220 * i, i === last];
    // Used instead of the card's glide.
    const slides = glide(k, { dx: -30 * U, delay: at, dur: 440, at: [p.cx, y] });
    const color = isCurrent ? p.accent : ink;
    infoText(k, x - 40 * U, y, years[i]!, yp, {
      an: 6,
      font: 'title',
      color,
      delay: at,
      tags: slides,
    });
    dot(k, p, [x, y], 38 * U, p.accent, at + 60);
    dot(k, p, [x, y], 16 * U, isCurrent ? WHITE : p.look.panel, at + 100);
    if (isCurrent) {
      const waves = every(k, 1200, at + 400, 8, (t) => ripple(t, 1000, '30', 220));
      put(k, p, x, y, k.disc(38 * U), hollow(k, p.accent, 3 * U, `\\3a&HFF&${waves}`));
    }
    for (const [j, row] of label.entries()) {
      infoText(k, x + 44 * U, y + (j - (label.length - 1) / 2) * ROW_PITCH * labels.px, row, labels.px, {
        an: 4,
        font: isCurrent ? 'title' : 'body',
        color: isCurrent ? ink : sub,
        delay: at + 60,
        fade: 180,
        tags: slides,
      });
    }
  }
}

/** Always centred horizontally in the frame. */
export function vs(k: MotionKit): void {
  const { W, U, Y } = k;
  const [w, cx, look] = [0.4 * W, W / 2, dataLook(k)];
  // The badge covers the cards' inner margins, but must not touch any letter.
  const aside = 22 * U;
  const wrap = (units: number) =>
    SAMPLES.vs.map((sample, index) => infoWrap(k, k.line(index, sample), units, w - 130 * U, 2, TRACKED));
  const px = Math.min(...wrap(72).map((side) => side.px));
  const sides = wrap(px / U).map(({ rows }) => rows);
  const h = Math.max(...sides.map((rows) => rows.length)) * 1.2 * px + 90 * U;
  for (const [i, rows] of sides.entries()) {
    const [side, delay] = [2 * i - 1, 90 * i];
    const x = cx + side * (13 * U + w / 2);
    const tags = glide(k, { dx: side * 160 * U, delay, dur: 520, over: 0.12, at: [x, Y] });
    card(k, x, Y, w, h, { an: 5, delay, look: i === 0 ? look : accentLook(look), tags });
    const color = i === 0 ? look.text : inkOn(k, look.series[0]!);
    for (const [r, row] of rows.entries()) {
      const y = Y + (r - (rows.length - 1) / 2) * 1.2 * px;
      infoText(k, x + side * aside, y, row, px, { ...TITLE, an: 5, color, delay: delay + 160, tags });
    }
  }

  const D = 132 * U;
  const slam = (fill = '00') =>
    popIn(k, 420, { from: 220, over: 90, dur: 300 }) + appear(k, 420, 80, { fill });
  k.shape(cx, Y + 8 * U, k.disc(D), { an: 5, color: BLACK, tags: blur(10 * U) + slam('70') });
  k.shape(cx, Y, k.disc(D), { an: 5, color: WHITE, tags: stroke(k, INK, 6 * U) + slam() });
  emit(k, cx, Y + 2 * U, 'VS', 0.46 * D, {
    color: '#e53935',
    tags: `${FONTS.big}\\bord0\\shad0\\frz-6${slam()}`,
  });
}
