/** Draws values as vertical bars. */

import type { MotionKit } from '../kit/motion-kit.ts';
import {
  curvePoints,
  DATA,
  drawStroke,
  fitLabels,
  gradBar,
  infoFit,
  infoWidth,
  type Pair,
  roundTop,
} from '../style/index.ts';
import { bubble, drawLine } from './curves.ts';
import { SAMPLES } from './ko-rows.ts';
import { count, gridLine, legend, type Panel, panelWidth, put, sayRows, titledPanel } from './panel.ts';
import { badgeText, inkOn, popIn } from './pieces.ts';
import {
  labelsOf,
  linesOr,
  namedValues,
  peakOf,
  percentText,
  plainNumber,
  seriesOf,
  sumOf,
  textsOf,
  untitledSeriesOf,
  valueText,
} from './series.ts';
import { numberFit } from './sizes.ts';

function columnGrid(k: MotionKit, p: Panel, base: number, plotH: number): void {
  for (const g of [1, 2, 3]) gridLine(k, p, p.x0, base - (plotH * g) / 3, p.x1 - p.x0, 160 + 40 * g);
  gridLine(k, p, p.x0, base, p.x1 - p.x0, 140, true);
}

/** Returns the share of its height that a `gradBar` with a duration of 680 ms has reached after this time. */
function grownAfter(ms: number): number {
  if (ms <= 0) return 0;
  if (ms < 476) return 1.035 * (ms / 476) ** 0.55;
  return ms < 680 ? 1.035 - 0.035 * ((ms - 476) / 204) ** 1.3 : 1;
}

/** With `line`, the bars are only a pale background for a line. */
function columns(k: MotionKit, samples: readonly string[], { centred = true, line = false }) {
  const { U } = k;
  const { title, items } = seriesOf(k, samples);
  const size = panelWidth(k, centred);
  const slot = size.inner / items.length;
  const [valueRoom, labelRoom, plotH] = [slot - 10 * U, slot - 8 * U, 440 * U];
  const vp = numberFit(k, textsOf(items), 60, valueRoom);
  const labels = fitLabels(k, labelsOf(items), DATA.axis, labelRoom, { maxRows: 3 });
  const p = titledPanel(k, size, title, 1.3 * vp + plotH + 18 * U + labels.h + 0.7 * size.pad);
  const { soft, text: ink, sub, lift } = p.look;
  const base = p.y0 + 1.3 * vp + plotH;
  columnGrid(k, p, base, plotH);

  const { top, hot } = peakOf(items);
  const w = Math.min(slot * (line ? 0.5 : 0.58), 132 * U);
  const tops = items.map(({ value, text }, i): Pair => {
    const [x, h] = [p.x0 + slot * (i + 0.5), Math.max(10 * U, (plotH * value) / top)];
    const [delay, isHot] = [380 + 110 * i, i === hot];
    const bar = { radius: Math.min(0.3 * w, 22 * U), delay, dur: 680, lift, tags: p.move() };
    gradBar(k, x - w / 2, base, w, h, isHot && !line ? p.accent : soft, bar);
    if (!line) {
      const yAt = (ms: number) => base - h * grownAfter(ms - delay) - 12 * U;
      const color = isHot ? p.accent : ink;
      count(k, p, x, yAt(Infinity), text, vp, {
        an: 2,
        color,
        delay,
        dur: 680,
        pop: isHot,
        yAt,
        room: valueRoom,
      });
    }
    const color = isHot ? ink : sub;
    sayRows(k, p, x, base + 16 * U, labels.rows[i]!, labels.px, { an: 8, color, delay });
    return [x, base - h];
  });
  return { p, tops, items, hot };
}

export function bars(k: MotionKit): void {
  columns(k, SAMPLES.bars, { centred: false });
}

export function comboChart(k: MotionKit): void {
  const { p, tops, items, hot } = columns(k, SAMPLES.comboChart, { line: true });
  const points = tops.map(([x, y]): Pair => [x, y - 34 * k.U]);
  const passes = drawLine(k, p, points, {
    color: p.accent,
    width: 8 * k.U,
    delay: 900,
    dur: 900,
    base: p.bottom,
    top: p.top,
  });
  const delay = Math.round(Math.max(passes.at(-1)!, 1500));
  bubble(k, p, points.at(-1)!, items.at(-1)!.text, delay);
  k.entered(Math.max(passes[hot] ?? 0, 1500) + 900);
}

function stackOf(line: string, index: number) {
  const { name, values, unit } = namedValues(line);
  const parts = values.filter((part) => part >= 0).slice(0, 4);
  const value = sumOf(parts);
  return { label: name || String(index + 1), parts, value, text: valueText(value, unit) };
}

export function stackedBars(k: MotionKit): void {
  const { U } = k;
  const [title = '', names = '', ...rows] = linesOr(k, SAMPLES.stackedBars);
  const stacks = (rows.length > 0 ? rows : ['']).slice(0, 5).map(stackOf);
  const size = panelWidth(k);
  const slot = size.inner / stacks.length;
  const [w, valueRoom] = [Math.min(0.5 * slot, 140 * U), slot - 12 * U];
  const vp = numberFit(k, textsOf(stacks), 60, valueRoom);
  const labels = fitLabels(k, labelsOf(stacks), DATA.axis, slot - 8 * U, { maxRows: 3 });
  const plotH = 420 * U;
  const above = (names ? 64 * U : 0) + 1.3 * vp + plotH;
  const p = titledPanel(k, size, title, above + 16 * U + labels.h + 0.7 * size.pad);
  legend(k, p, p.y0 + 20 * U, names.split(' ').slice(0, 4), {
    swatch: [24, 24, 7],
    indent: 34,
    gap: 34,
    size: 40,
    delayOf: (index) => 300 + 80 * index,
    text: { color: p.look.sub },
  });
  const base = p.y0 + above;
  columnGrid(k, p, base, plotH);

  const { top } = peakOf(stacks);
  for (const [i, { parts, value, text }] of stacks.entries()) {
    const [x, at] = [p.x0 + slot * (i + 0.5), 380 + 150 * i];
    let y = base;
    for (const [j, part] of parts.entries()) {
      const share = (plotH * part) / top;
      if (share < 2 * U) continue;
      const isLast = j === parts.length - 1;
      const h = isLast ? share : Math.max(2 * U, share - 5 * U);
      gradBar(k, x - w / 2, y, w, h, p.look.series[j]!, {
        path: roundTop(w, h, isLast ? Math.min(0.26 * w, 20 * U) : 0),
        delay: at + 170 * j,
        dur: 420,
        lift: 0.8 * p.look.lift,
        tags: p.move(),
      });
      y -= share;
    }
    const delay = at + 170 * parts.length - 300;
    count(k, p, x, y - 12 * U, text, vp, { an: 2, delay, dur: 600, pop: value === top, room: valueRoom });
    const naming = { an: 8, color: p.look.sub, delay: at };
    sayRows(k, p, x, base + 16 * U, labels.rows[i]!, labels.px, naming);
  }
}

function changeText(before: number, after: number): string {
  const change = before > 0 ? Math.round(((after - before) / before) * 100) : after - before;
  return (change >= 0 ? '+' : '') + (before > 0 ? percentText(change) : plainNumber(change));
}

function curvedArrow(k: MotionKit, p: Panel, curve: readonly Pair[]): void {
  const pen = { color: p.look.text, width: 7 * k.U, shadow: false, taper: false, tags: p.move() };
  drawStroke(k, curve, { ...pen, delay: 1100, dur: 420, pieces: 14 });
  const [[fromX, fromY], [x, y]] = [curve.at(-4)!, curve.at(-1)!];
  for (const [index, turn] of [-0.6, 0.6].entries()) {
    const angle = Math.atan2(y - fromY, x - fromX) + turn;
    const outer: Pair = [x - 26 * k.U * Math.cos(angle), y - 26 * k.U * Math.sin(angle)];
    drawStroke(k, [outer, [x, y]], { ...pen, delay: 1500 + 20 * index, dur: 80, pieces: 1 });
  }
}

export function beforeAfter(k: MotionKit): void {
  const { U } = k;
  const { title, items: both } = untitledSeriesOf(k, SAMPLES.beforeAfter, 2);
  const size = panelWidth(k);
  const { inner } = size;
  const vp = numberFit(k, textsOf(both), 72, 0.3 * inner);
  const labels = fitLabels(k, labelsOf(both), DATA.label, 0.44 * inner);
  const plotH = 400 * U;
  const above = 120 * U + 1.3 * vp + plotH;
  const p = titledPanel(k, size, title, above + 18 * U + labels.h + 0.6 * size.pad);
  const { soft, sub, text: ink, lift } = p.look;
  const base = p.y0 + above;
  gridLine(k, p, p.x0, base, inner, 140, true);

  const { top } = peakOf(both);
  const w = Math.min(170 * U, 0.24 * inner);
  const [from, to] = both.map(({ value, text }, i): Pair => {
    const isAfter = i === 1;
    const [x, delay] = isAfter ? [p.x0 + 0.76 * inner, 760] : [p.x0 + 0.24 * inner, 400];
    const h = Math.max(10 * U, (plotH * value) / top);
    const bar = { radius: Math.min(0.22 * w, 24 * U), delay, dur: 700, lift, tags: p.move() };
    gradBar(k, x - w / 2, base, w, h, isAfter ? p.accent : soft, bar);
    count(k, p, x, base - h - 14 * U, text, vp, {
      an: 2,
      color: isAfter ? p.accent : sub,
      delay,
      dur: 700,
      pop: isAfter,
      // Every value before the last would be a wrong price.
      steps: text.endsWith('원') ? 1 : undefined,
    });
    sayRows(k, p, x, base + 18 * U, labels.rows[i]!, labels.px, {
      an: 8,
      font: isAfter ? 'title' : 'body',
      color: isAfter ? ink : sub,
      delay,
    });
    return [x, base - h - 1.3 * vp - 18 * U];
  });
  const [before, after] = both;
  if (!before || !after || !from || !to) return;

  const [x1, x2] = [from[0] + 0.2 * w, to[0] - 0.25 * w];
  const [mid, peak] = [(x1 + x2) / 2, Math.max(p.y0 + 40 * U, Math.min(from[1], to[1]) - 90 * U)];
  curvedArrow(k, p, curvePoints([x1, from[1]], [mid, peak], [x2, to[1] - 4 * U]));

  const change = changeText(before.value, after.value);
  const px = infoFit(k, change, 46, 0.8 * inner);
  const pill = k.rrect(infoWidth(change, px) + 40 * U, 69 * U, 34.5 * U);
  put(k, p, mid, peak - 4 * U, pill, { an: 5, color: p.accent, tags: popIn(k, 1560, { over: 116 }) });
  const tags = popIn(k, 1600, { over: 116 }) + p.move();
  badgeText(k, [mid, peak - 4 * U], change, px, { color: inkOn(k, p.accent), tags });
}
