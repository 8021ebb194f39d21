/** Draws values as lines and points. */

import { clamp } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  barsAlong,
  blur,
  DATA,
  fitLabels,
  INFO,
  infoWidth,
  type Pair,
  WHITE,
} from '../style/index.ts';
import { bubble, drawLine } from './curves.ts';
import { SAMPLES } from './ko-rows.ts';
import {
  count,
  dot,
  gridLine,
  legend,
  type Panel,
  panel,
  panelWidth,
  put,
  say,
  sayRows,
  titledPanel,
} from './panel.ts';
import { grow, popIn } from './pieces.ts';
import {
  indexOfLargest,
  labelsOf,
  linesOr,
  namedValues,
  plainNumber,
  quantitiesOf,
  seriesOf,
  sumOf,
  valueText,
} from './series.ts';
import { fitAll, numberFit, widest } from './sizes.ts';

/** Draws four horizontal lines from the top of the plot to its stronger base line. */
function plotGrid(k: MotionKit, p: Panel, x: number, top: number, w: number, h: number): void {
  for (const g of [0, 1, 2, 3]) gridLine(k, p, x, top + (h * g) / 3, w, 160 + 40 * g, g === 3);
}

interface LineChart {
  centred: boolean;
  samples: readonly string[];
  area: 'soft' | 'strong';
  /** The point that gets the bubble. */
  mark: 'last' | 'max';
}

function drawLineChart(k: MotionKit, { centred, samples, area, mark }: LineChart): void {
  const { U } = k;
  const { title, items } = seriesOf(k, samples);
  const size = panelWidth(k, centred);
  const slot = size.inner / items.length;
  const labels = fitLabels(k, labelsOf(items), DATA.axis, slot - 6 * U, { maxRows: 3 });
  const [headRoom, plotH] = [110 * U, 420 * U];
  const p = titledPanel(k, size, title, headRoom + plotH + 18 * U + labels.h + 0.7 * size.pad);
  const base = p.y0 + headRoom + plotH;
  plotGrid(k, p, p.x0, base - plotH, size.inner, plotH);

  // The axis starts near the smallest value, so that small changes are visible.
  const values = items.map(({ level }) => level);
  const [low, high] = [Math.min(...values), Math.max(...values)];
  const floor = Math.max(Math.min(0, 1.25 * low), low - 0.25 * (high - low || Math.abs(high)));
  const points = values.map(
    (value, i): Pair => [
      p.x0 + slot * (i + 0.5),
      base - ((value - floor) / (high - floor || 1)) * plotH * 0.92,
    ],
  );
  const passes = drawLine(k, p, points, {
    color: p.accent,
    width: 9 * U,
    area,
    base,
    top: p.y0,
    delay: 380,
    dur: 900,
  });
  for (const [i, rows] of labels.rows.entries()) {
    const delay = Math.round(passes[i]!) - 80;
    sayRows(k, p, points[i]![0], base + 16 * U, rows, labels.px, { an: 8, color: p.look.sub, delay });
  }
  const marked = mark === 'last' ? items.length - 1 : indexOfLargest(values);
  const delay = Math.round(Math.max(passes[marked]!, 1000)) + 40;
  bubble(k, p, points[marked]!, items[marked]!.text, delay);
}

export const lineChart = (k: MotionKit) =>
  drawLineChart(k, { centred: false, samples: SAMPLES.lineChart, area: 'soft', mark: 'last' });

export const area = (k: MotionKit) =>
  drawLineChart(k, { centred: true, samples: SAMPLES.area, area: 'strong', mark: 'max' });

export function dualLine(k: MotionKit): void {
  const { U } = k;
  const both = SAMPLES.dualLine.map((sample, index) => namedValues(k.line(index, sample)));
  const size = panelWidth(k);
  const names = both.map(({ name }) => name);
  const [legendH, plotH] = [names.some(Boolean) ? 70 * U : 0, 440 * U];
  const lasts = both.map(({ values, unit }) => valueText(values.at(-1) ?? 0, unit));
  const vp = numberFit(k, lasts, DATA.minNumber, 0.5 * size.inner);
  const endW = widest(lasts, vp) + 30 * U;
  const p = panel(k, size, legendH + plotH + 2.2 * size.pad);
  legend(k, p, p.top + p.pad + 18 * U, names, {
    swatch: [40, 10, 5],
    indent: 54,
    gap: 44,
    size: DATA.label,
    delayOf: (index) => 200 + 100 * index,
    track: INFO.titleTrack,
    text: { font: 'title' },
  });

  const top = p.top + p.pad + legendH;
  const base = top + plotH;
  plotGrid(k, p, p.x0, top, size.inner - endW, plotH);
  const all = both.flatMap(({ values }) => values);
  const [low, high] = [Math.min(0, ...all), Math.max(1, ...all)];
  const [left, w] = [p.x0 + 10 * U, size.inner - endW - 36 * U];
  const ends = both.flatMap(({ values }, i) => {
    if (values.length < 2) return [];
    const points = values.map(
      (value, j): Pair => [
        left + (w * j) / (values.length - 1),
        base - ((value - low) / (high - low)) * plotH * 0.9,
      ],
    );
    const [color, delay] = [p.look.series[i]!, 420 + 260 * i];
    drawLine(k, p, points, {
      color,
      width: 8 * U,
      delay,
      dur: 1000,
      base,
      top,
      area: i === 0 ? 'soft' : undefined,
    });
    return { text: lasts[i]!, y: points.at(-1)![1], color, delay: delay + 700 };
  });

  const [upper, lower] = ends.toSorted((a, b) => a.y - b.y);
  if (upper && lower && lower.y - upper.y < 1.1 * vp) {
    const mean = (upper.y + lower.y) / 2;
    [upper.y, lower.y] = [mean - 0.58 * vp, mean + 0.58 * vp];
  }
  for (const { text, y, color, delay } of ends) {
    count(k, p, left + w + 22 * U, y, text, vp, { an: 4, color, delay, dur: 500 });
  }
}

function pairOf(line: string): Pair | null {
  const [x, y] = quantitiesOf(line);
  return x && y ? [x.value, y.value] : null;
}

const TREND_DASHES = 14;

/** Returns the least-squares line through the points. */
function trendOf(xs: readonly number[], ys: readonly number[]): (x: number) => number {
  const [meanX, meanY] = [sumOf(xs) / xs.length, sumOf(ys) / ys.length];
  const sxx = sumOf(xs.map((x) => (x - meanX) ** 2)) || 1;
  const slope = sumOf(xs.map((x, i) => (x - meanX) * (ys[i]! - meanY))) / sxx;
  return (x) => meanY + slope * (x - meanX);
}

export function dots(k: MotionKit): void {
  const { U } = k;
  const [title = '', ...rows] = linesOr(k, SAMPLES.dots);
  const pairs = rows.map(pairOf).filter((pair) => pair !== null);
  const [xs, ys] = [pairs.map(([x]) => x), pairs.map(([, y]) => y)];
  const [minX, maxX] = [Math.min(0, ...xs), Math.max(1, ...xs)];
  const [minY, maxY] = [Math.min(0, ...ys), Math.max(1, ...ys)];

  const size = panelWidth(k);
  const plotH = 470 * U;
  const p = titledPanel(k, size, title, plotH + 20 * U + 1.4 * DATA.axis * U + 0.6 * size.pad);
  // Long numbers on the axis are made smaller and take space from the plot.
  const yTexts = [maxY, minY].map(plainNumber);
  const ap = fitAll(k, [...yTexts, plainNumber(maxX)], DATA.axis, 0.3 * size.inner);
  const left = Math.max(p.x0 + 70 * U, p.left + widest(yTexts, ap, infoWidth) * 1.1 + 30 * U);
  const [base, plotW] = [p.y0 + plotH, p.x1 - left];
  const place = (x: number, y: number): Pair => [
    left + 20 * U + ((plotW - 40 * U) * (x - minX)) / (maxX - minX),
    base - 20 * U - ((plotH - 40 * U) * (y - minY)) / (maxY - minY),
  ];

  plotGrid(k, p, left, p.y0, plotW, plotH);
  const rises = { an: 2, color: p.look.grid, alpha: 'B0', tags: grow('y', 160, 680, 0.45) };
  put(k, p, left, base, k.rrect(3 * U, plotH, 0), rises);
  const axisNumber = (x: number, y: number, value: number, an: number) =>
    say(k, p, x, y, plainNumber(value), ap, { an, font: 'title', color: p.look.sub, delay: 300 });
  axisNumber(left - 14 * U, p.y0, maxY, 9);
  axisNumber(left - 14 * U, base, minY, 3);
  axisNumber(p.x1, base + 14 * U, maxX, 9);

  const hot = indexOfLargest(ys);
  for (const [i, pair] of pairs.entries()) {
    const [point, at, d] = [place(...pair), 420 + 120 * i, (i === hot ? 40 : 30) * U];
    put(k, p, ...point, k.disc(1.9 * d), {
      an: 5,
      color: p.accent,
      alpha: 'B0',
      tags: blur(8 * U) + popIn(k, at),
    });
    dot(k, p, point, d, k.mixColor(p.accent, WHITE, i === hot ? 0 : 0.15), at, { over: 128 });
    if (i === hot) dot(k, p, point, 0.42 * d, p.look.panel, at + 60);
  }

  if (pairs.length < 2) return;
  const trend = trendOf(xs, ys);
  for (let dash = 0; dash < TREND_DASHES; dash += 1) {
    const ends = [dash, dash + 0.55].map((step) => {
      const x = minX + ((maxX - minX) * step) / TREND_DASHES;
      return place(x, clamp(trend(x), minY, maxY));
    });
    const tags = appear(k, 420 + 120 * pairs.length + 35 * dash, 80);
    put(k, p, 0, 0, barsAlong(ends, 6 * U), { color: p.look.series[1], tags });
  }
}
