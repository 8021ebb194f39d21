/** Draws cards with a counting number as their main element. */

import { clamp } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import { percentOf, trailingText, wholeAndPart } from '../kit/texts.ts';
import {
  DATA,
  emphasizeLast,
  fitLabels,
  infoFit,
  infoText,
  infoWidth,
  infoWrap,
  numberParts,
  scale,
  scalePath,
  splitNumber,
  times,
  WHITE,
} from '../style/index.ts';
import { timeOfShare } from './curves.ts';
import { SAMPLES } from './ko-rows.ts';
import { count, dot, fading, panel, panelWidth, put, say, sayRows, TITLE, track } from './panel.ts';
import { grow, hiddenUntil, popIn } from './pieces.ts';
import { labelsOf, linesOr, numberName, textsOf, topScore } from './series.ts';
import { numberFit, numberWidth, optionalFit, TRACKED } from './sizes.ts';

export function waffle(k: MotionKit): void {
  const { U } = k;
  const { percent, told } = percentOf(k.line(0, '37'));
  const full = Math.round(percent);
  const size = panelWidth(k);
  const [side, gap] = [Math.min(430 * U, 0.52 * size.inner), 7 * U];
  const p = panel(k, size, side + 2 * size.pad);
  const cell = (side - 9 * gap) / 10;
  const square = k.rrect(cell, cell, 0.28 * cell);
  // Cells are counted from the bottom left.
  const cells = times(100, (i) =>
    k.shiftPath(
      square,
      p.x0 + (i % 10) * (cell + gap),
      p.top + p.pad + (9 - Math.floor(i / 10)) * (cell + gap),
    ),
  );
  if (full < 100) put(k, p, 0, 0, cells.slice(full).join(' '), fading(k, p.look.grid, 'E0', 200, 220));
  for (let row = 0; 10 * row < full; row += 1) {
    const lit = cells.slice(10 * row, Math.min(full, 10 * row + 10)).join(' ');
    const color = k.mixColor(p.accent, WHITE, (p.look.lift * row) / 14);
    put(k, p, 0, 0, lit, fading(k, color, '00', 420 + 80 * row, 120));
  }

  const x = p.x0 + side + 50 * U;
  const np = numberFit(k, [told], 140, p.x1 - x);
  const { px, rows } = infoWrap(k, k.line(1), 48, p.x1 - x, 3);
  const top = p.cy - (1.05 * np + (rows.length > 0 ? 14 * U + rows.length * 1.3 * px : 0)) / 2;
  count(k, p, x, top + 0.52 * np, told, np, { an: 4, color: p.accent, delay: 420, dur: 800 });
  for (const [i, row] of rows.entries()) {
    say(k, p, x, top + 1.05 * np + 14 * U + i * 1.3 * px, row, px, { delay: 600 + 80 * i });
  }
}

/** Draws a person s wide and 1.3 s tall. */
function figure(k: MotionKit, s: number): string {
  const body =
    'm 0 1.3 l 0 0.88 b 0 0.693 0.153 0.54 0.34 0.54 l 0.66 0.54 b 0.847 0.54 1 0.693 1 0.88 l 1 1.3';
  return `${k.shiftPath(k.disc(0.46 * s), 0.27 * s, 0)} ${scalePath(body, s)}`;
}

export function people(k: MotionKit): void {
  const { U } = k;
  const [headline, subtitle] = [k.line(0, SAMPLES.people), k.line(1)];
  const [whole = 10, part = 0] = wholeAndPart(headline) ?? headline.match(/\d+/g)?.map(Number) ?? [];
  const total = clamp(whole, 1, 10);
  const lit = Math.min(whole > 10 ? Math.round((10 * part) / whole) : part, total);
  const size = panelWidth(k);
  const s = Math.min(92 * U, size.inner / total);
  const tp = infoFit(k, headline, 76, size.inner, TRACKED);
  const sp = optionalFit(k, subtitle, DATA.label, size.inner);
  const p = panel(k, size, 1.2 * s + 30 * U + 1.25 * tp + 1.4 * sp + 1.7 * size.pad);
  const [top, person] = [p.top + p.pad, figure(k, 0.86 * s)];
  for (let i = 0; i < total; i += 1) {
    const [x, at] = [p.cx + s * (i - total / 2), 420 + 90 * i];
    if (i >= lit) {
      put(k, p, x + 0.07 * s, top, person, fading(k, p.look.soft, '40', 300));
      continue;
    }
    const tags = `${scale(0)}\\t(${at},${at + 200},0.6,\\fscx112\\fscy118)\\t(${at + 200},${at + 340},1.3,${scale(100)})`;
    put(k, p, x + s / 2, top + 1.3 * 0.86 * s, person, { an: 2, color: p.accent, tags });
    k.entered(at + 340);
  }
  const [y, delay] = [top + 1.2 * s + 30 * U, 420 + 90 * lit];
  const words = emphasizeLast(k, headline, p.accent);
  infoText(k, p.cx, y, words, tp, { ...TITLE, an: 8, color: p.look.text, delay, fade: 200, tags: p.move() });
  if (subtitle)
    say(k, p, p.cx, y + 1.25 * tp, subtitle, sp, { an: 8, color: p.look.sub, delay: delay + 100 });
}

export function kpiRow(k: MotionKit): void {
  const { U } = k;
  const items = linesOr(k, SAMPLES.kpiRow)
    .slice(0, 4)
    .map((line, index, { length }) => {
      const text = trailingText(line) || line.slice(line.lastIndexOf(' ') + 1);
      const label = k.labelOf(line);
      return {
        label: (label === line ? line.slice(0, -text.length).trim() : label) || numberName(index, length),
        text,
      };
    });
  const size = panelWidth(k);
  const w = size.inner / items.length;
  const vp = numberFit(k, textsOf(items), 108, w - 36 * U);
  const labels = fitLabels(k, labelsOf(items), DATA.label, w - 28 * U);
  const p = panel(k, size, labels.h + 1.2 * vp + 1.7 * size.pad);
  const { grid, gridA, series, sub, text: ink } = p.look;
  const [top, room] = [p.top + 0.9 * p.pad, w - 20 * U];
  for (const [i, { text }] of items.entries()) {
    const [cx, delay, isFirst] = [p.x0 + (i + 0.5) * w, 380 + 140 * i, i === 0];
    const divider = k.rrect(Math.max(1, 2 * U), p.h - 1.4 * p.pad, 0);
    if (!isFirst) put(k, p, cx - w / 2, p.top + 0.7 * p.pad, divider, fading(k, grid, gridA, delay));
    put(k, p, cx, top, k.rrect(36 * U, 6 * U, 3 * U), {
      an: 5,
      color: series[i],
      tags: grow('x', delay, delay + 300, 0.5),
    });
    sayRows(k, p, cx, top + 20 * U, labels.rows[i]!, labels.px, { an: 8, color: sub, delay });
    const y = top + 20 * U + labels.h - 0.2 * labels.px + 0.6 * vp;
    count(k, p, cx, y, text, vp, {
      color: isFirst ? p.accent : ink,
      delay,
      dur: 860,
      unitScale: 0.62,
      pop: isFirst,
      room,
    });
  }
}

/**
 * Draws a centred card with the second line as its label. `below` is the space in pixels between the label and the
 * lower margin.
 */
function labelledPanel(k: MotionKit, below: number) {
  const [size, label] = [panelWidth(k), k.line(1)];
  const lp = optionalFit(k, label, 50, size.inner);
  const p = panel(k, size, 1.4 * lp + below + 2 * size.pad);
  if (label) say(k, p, p.x0, p.top + p.pad, label, lp, { color: p.look.sub, delay: 220 });
  return { ...p, y0: p.top + p.pad + 1.4 * lp };
}

/**
 * Returns the share for a percentage, for a part of a total, and for points. Other numbers, such as 3.5배, fill the
 * whole bar.
 */
function shareOf(text: string): number {
  if (!text) return 0;
  const points = /^(\d+(?:\.\d+)?)\s*점?$/.exec(text)?.[1];
  const [whole, part] = wholeAndPart(text) ?? (points ? [topScore(Number(points)), Number(points)] : [1, 1]);
  return clamp(part / whole, 0, 1);
}

export function bigStat(k: MotionKit): void {
  const text = k.line(0, SAMPLES.bigStat);
  const { inner } = panelWidth(k);
  const [np, h] = [numberFit(k, [text], 190, inner), 28 * k.U];
  const p = labelledPanel(k, 1.08 * np + 24 * k.U + h);
  const share = shareOf(text);
  const [filling, y] = [{ color: p.accent, delay: 420, dur: 1000 }, p.bottom - p.pad - h];
  count(k, p, p.x0 - 0.03 * np, p.y0 + 0.54 * np, text, np, { ...filling, an: 4 });
  track(k, p, y, h, share, filling);
  dot(k, p, [p.x0 + Math.max(h, inner * share) - h / 2, y + h / 2], 1.5 * h, p.look.text, 1380);
}

const SCORE = /^(\D*?-?\d[\d,]*(?:\.\d+)?)(?:\s*\/\s*(\d[\d,]*(?:\.\d+)?))?(.*)$/;

function scoreOf(line: string): { score: string; rest: string; lit: number } {
  const [, score, most, rest = ''] = SCORE.exec(line) ?? [];
  if (!score) return { score: line, rest, lit: 10 };
  const value = splitNumber(score)?.value ?? 0;
  const max = most ? Number(most.replaceAll(',', '')) : topScore(value);
  return {
    score,
    rest: most ? ` / ${most}` : rest,
    lit: max > 0 ? Math.round((10 * clamp(value, 0, max)) / max) : 10,
  };
}

export function scoreCard(k: MotionKit): void {
  const { U } = k;
  const { score, rest, lit } = scoreOf(k.line(0, SAMPLES.scoreCard));
  const { inner } = panelWidth(k);
  // A long text beside the score is made smaller before the score itself is.
  const rp = infoFit(k, rest, 64, inner - 20 * U - Math.min(0.5 * inner, numberWidth(score, 96 * U)));
  const [np, h, gap] = [numberFit(k, [score], 190, inner - infoWidth(rest, rp) - 20 * U), 24 * U, 8 * U];
  const p = labelledPanel(k, 1.06 * np + 30 * U + h);
  const baseline = p.y0 + 0.96 * np;
  const { width, end } = count(k, p, p.x0, baseline, score, np, {
    an: 1,
    color: p.accent,
    delay: 420,
    dur: 1000,
  });
  if (rest)
    say(k, p, p.x0 + width + 12 * U, baseline - 0.08 * np, rest, rp, {
      an: 1,
      font: 'title',
      color: p.look.sub,
      delay: end,
    });

  const w = (inner - 9 * gap) / 10;
  const [segment, y] = [k.rrect(w, h, h / 2), p.bottom - p.pad - h];
  for (let j = 0; j < 10; j += 1) {
    const x = p.x0 + j * (w + gap);
    put(k, p, x, y, segment, fading(k, p.look.grid, 'E0', 300, 160));
    if (j >= lit) continue;
    const at = Math.round(420 + 900 * timeOfShare((j + 1) / 10));
    const color = k.mixColor(p.accent, WHITE, p.look.lift * 0.03 * j);
    const tags = hiddenUntil(at) + popIn(k, at, { from: 30, over: 112, dur: 260 });
    put(k, p, x + w / 2, y + h / 2, segment, { an: 5, color, tags });
  }
}

/** Returns the width of a number that has commas from 1000 up. */
function groupedWidth(text: string, px: number): number {
  const number = splitNumber(text);
  return number ? numberParts({ ...number, grouped: true }, number.value, px).width : infoWidth(text, px);
}

export function counter(k: MotionKit): void {
  const { U } = k;
  const [text, label] = [k.line(0, SAMPLES.counter), k.line(1)];
  const size = panelWidth(k, false);
  const np = numberFit(k, [text], 170, size.inner, groupedWidth);
  const lp = optionalFit(k, label, 50, size.inner - 24 * U);
  const p = panel(k, size, 1.5 * lp + 1.1 * np + 1.7 * size.pad);
  const top = p.top + p.pad;
  if (label) {
    const tags = grow('y', 200, 480, 0.5);
    put(k, p, p.x0, top + 0.08 * lp, k.rrect(8 * U, 0.9 * lp, 4 * U), { color: p.accent, tags });
    say(k, p, p.x0 + 24 * U, top, label, lp, { color: p.look.sub, delay: 240 });
  }
  count(k, p, p.x0 - 0.03 * np, top + 1.5 * lp + 0.55 * np, text, np, {
    an: 4,
    color: p.accent,
    delay: 420,
    dur: 1100,
    group: true,
  });
}
