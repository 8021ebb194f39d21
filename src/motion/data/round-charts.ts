/** Draws shares as rings, dials and a radar chart. */

import { clamp, decimalText, fixedText, roundTo } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import { percentOf } from '../kit/texts.ts';
import {
  appear,
  BLACK,
  barsAlong,
  blur,
  DATA,
  during,
  easeOut,
  fitLabels,
  infoFit,
  infoWidth,
  infoWrap,
  NO_FADE,
  polygon,
  ROW_PITCH,
  scalePath,
  stroke,
  themeId,
  times,
  whole,
} from '../style/index.ts';
import { capAt, polar, ringPath, sweepArc } from './curves.ts';
import { SAMPLES } from './ko-rows.ts';
import { count, dot, fading, panel, panelWidth, put, say, sayRows, TITLE, titledPanel } from './panel.ts';
import { popIn, riseTo } from './pieces.ts';
import {
  indexOfLargest,
  labelsOf,
  percentText,
  seriesOf,
  sumOf,
  tenth,
  topScore,
  untitledSeriesOf,
  valuesOf,
} from './series.ts';
import { numberFit, optionalFit, TRACKED, widest } from './sizes.ts';

export function pie(k: MotionKit): void {
  const { U } = k;
  const { title, items } = seriesOf(k, SAMPLES.pie);
  const values = valuesOf(items);
  const total = sumOf(values) || 1;
  const shares = values.map((value) => percentText(Math.round((value / total) * 100)));
  const size = panelWidth(k);
  const D = Math.min(380 * U, 0.48 * size.inner);
  const legendW = size.inner - D - 46 * U;
  const vp = numberFit(k, shares, 60, 0.4 * legendW);
  const labels = fitLabels(k, labelsOf(items), DATA.label, legendW - widest(shares, vp) - 60 * U);
  const rowH = Math.max(82 * U, labels.h);
  const bodyH = Math.max(D, items.length * rowH);
  const p = titledPanel(k, size, title, 16 * U + bodyH + size.pad);
  const { series, grid, sub, text: ink } = p.look;
  const ring = { cx: p.x0 + D / 2, cy: p.y0 + 16 * U + bodyH / 2, R: D / 2, t: 0.18 * D };
  put(k, p, 0, 0, ringPath(k, ring), fading(k, grid, 'EC'));

  const gap = (((5 * U) / ring.R) * 180) / Math.PI;
  let angle = 0;
  for (const [i, value] of values.entries()) {
    const span = (value / total) * 360;
    const sweep = {
      color: series[i]!,
      delay: 420 + (1100 * angle) / 360,
      dur: Math.max(160, (1100 * span) / 360),
      caps: false,
    };
    if (span > 2 * gap) sweepArc(k, p, ring, angle + gap / 2, angle + span - gap / 2, sweep);
    angle += span;
  }
  k.entered(1520);

  const [hot, x] = [indexOfLargest(values), p.x1 - legendW];
  for (const [i, rows] of labels.rows.entries()) {
    const [y, delay, isHot] = [ring.cy + rowH * (i + 0.5 - items.length / 2), 700 + 110 * i, i === hot];
    put(k, p, x, y, k.rrect(28 * U, 28 * U, 8 * U), { an: 4, color: series[i], tags: popIn(k, delay) });
    const [font, color] = isHot ? (['title', ink] as const) : (['body', sub] as const);
    sayRows(k, p, x + 44 * U, y, rows, labels.px, { an: 4, font, color, delay });
    count(k, p, p.x1, y, shares[i]!, vp, {
      an: 6,
      color: isHot ? p.accent : ink,
      delay,
      dur: 700,
      pop: isHot,
    });
  }

  const [hole, { label }] = [ring.R - ring.t, items[hot]!];
  const cp = Math.min(1.1 * DATA.minNumber * U, 0.62 * hole);
  count(k, p, ring.cx, ring.cy - 0.12 * cp, shares[hot]!, cp, { delay: 600, dur: 900 });
  const name = fitLabels(k, [label], 40, 1.6 * hole, { maxRows: 1 });
  sayRows(k, p, ring.cx, ring.cy + 0.5 * cp, name.rows[0]!, name.px, { an: 8, color: sub, delay: 900 });
}

/** Times shared by an arc and its number. */
const FILLING = { delay: 420, dur: 1000 };

export function donut(k: MotionKit): void {
  const { U } = k;
  const { percent, told } = percentOf(k.line(0, '73'));
  const size = panelWidth(k, false);
  const D = Math.min(320 * U, 0.44 * size.inner);
  const p = panel(k, size, D + 2 * size.pad);
  const ring = { cx: p.x0 + D / 2, cy: p.cy, R: D / 2, t: 40 * U };
  put(k, p, 0, 0, ringPath(k, ring), fading(k, p.look.grid, 'E0'));
  sweepArc(k, p, ring, 0, 3.6 * percent, { ...FILLING, color: p.accent });
  count(k, p, ring.cx, ring.cy, told, numberFit(k, [told], 84, D - 2 * ring.t - 30 * U), FILLING);

  const x = p.x0 + D + 50 * U;
  const { px, rows } = infoWrap(k, k.line(1), 58, p.x1 - x, 2, TRACKED);
  // A share of something else isn't one of people: 「국내산 100%」.
  const hint = !k.line(1) || /명/.test(k.line(0) + k.line(1)) ? tenth(percent) : '';
  const hp = hint ? infoFit(k, hint, DATA.label, p.x1 - x) : 0;
  const captionH = rows.length > 0 ? rows.length * 1.22 * px + 18 * U : 0;
  const top = p.cy - (captionH + 1.3 * hp) / 2;
  for (const [j, row] of rows.entries())
    say(k, p, x, top + j * 1.22 * px, row, px, { ...TITLE, delay: 300 + 80 * j });
  if (!hint) return;
  const y = top + captionH + 0.62 * hp;
  put(k, p, x, y, k.disc(18 * U), { an: 4, color: p.accent, tags: popIn(k, 900) });
  say(k, p, x + 30 * U, y, hint, hp, { an: 4, color: p.look.sub, delay: 900 });
}

export function halfDonut(k: MotionKit): void {
  const { U } = k;
  const [{ percent, told }, caption] = [percentOf(k.line(0, '64')), k.line(1)];
  const size = panelWidth(k);
  const R = Math.min(300 * U, size.inner / 2 - 30 * U);
  const t = 0.2 * R;
  // The caption must fit between the two end marks.
  const room = 2 * R - t - infoWidth('100', 40 * U) - 24 * U;
  const lp = optionalFit(k, caption, DATA.label, room);
  // The marks are below the ring's round ends.
  const marksAt = Math.max(18 * U, t / 2 + 2 * U);
  const p = panel(k, size, R + Math.max(30 * U + 1.6 * lp, marksAt + 36 * U) + 1.8 * size.pad);
  const ring = { cx: p.cx, cy: p.top + 1.2 * p.pad + R, R, t };
  const { cx, cy } = ring;
  // The track is a single shape, because overlaps of two transparent ones would be visible.
  const rail = `${ringPath(k, ring, -90, 90)} ${capAt(k, ring, -90)} ${capAt(k, ring, 90)}`;
  put(k, p, 0, 0, rail, fading(k, p.look.grid, 'E0'));
  sweepArc(k, p, ring, -90, -90 + 1.8 * percent, { ...FILLING, color: p.accent });
  const np = numberFit(k, [told], 132, 1.5 * (R - t));
  count(k, p, cx, cy - 0.04 * np, told, np, { ...FILLING, an: 2 });
  const mark = { an: 8, font: 'title', color: p.look.sub, delay: 300 } as const;
  say(k, p, cx - R + t / 2, cy + marksAt, '0', 40 * U, mark);
  say(k, p, cx + R - t / 2, cy + marksAt, '100', 40 * U, mark);
  if (caption) say(k, p, cx, cy + 30 * U, caption, lp, { ...TITLE, an: 8, delay: 500, room });
}

const DIAL_SEGMENTS = 24;

/** Green, yellow and red. */
const DIAL_TONES = ['#3ddc97', '#ffd23f', '#ff4d4f'] as const;
/** Used on a yellow card, where yellow couldn't be seen. */
const TONES_ON_YELLOW = ['#16a34a', '#8a6a00', '#e53935'] as const;

function toneOf(k: MotionKit, share: number): string {
  const [low, middle, high] = themeId(k) === 'yellow' ? TONES_ON_YELLOW : DIAL_TONES;
  return share < 0.5 ? k.mixColor(low, middle, 2 * share) : k.mixColor(middle, high, 2 * share - 1);
}

/** The needle turns around the dial's centre, so it can't use the card's glide. */
function needle(k: MotionKit, cx: number, cy: number, length: number, angle: number, color: string): void {
  const tip = roundTo(-length / k.U, 2);
  const path = scalePath(`m -10 0 l -3 ${tip} l 3 ${tip} l 10 0 l 6 22 l -6 22`, k.U);
  const pointAt = (degrees: number) => `\\frz${fixedText(-degrees, 1)}`;
  const swings = whole`\\org(${cx},${cy})\\frz120\\t(380,1180,0.5,${pointAt(angle + 6)})\\t(1180,1420,1.4,${pointAt(angle)})`;
  k.shape(cx, cy, path, {
    color: BLACK,
    alpha: '80',
    tags: blur(5 * k.U) + swings + appear(k, 300, 160, { fill: '80' }),
  });
  k.shape(cx, cy, path, { color, tags: swings + appear(k, 300, 160) });
  k.entered(1420);
}

export function gauge(k: MotionKit): void {
  const { U } = k;
  const [{ percent: value, told }, caption] = [percentOf(k.line(0, '75')), k.line(1)];
  const size = panelWidth(k);
  const [R, t, np] = [Math.min(270 * U, size.inner / 2 - 40 * U), 34 * U, 96 * U];
  const lp = optionalFit(k, caption, DATA.label, size.inner);
  const p = panel(k, size, 1.5 * R + 1.1 * np + 1.5 * lp + 1.6 * size.pad);
  const { text: ink, sub, light } = p.look;
  const [cx, cy] = [p.cx, p.top + 1.1 * p.pad + R];

  const lit = Math.round((DIAL_SEGMENTS * value) / 100);
  for (let s = 0; s < DIAL_SEGMENTS; s += 1) {
    const segment = ringPath(k, { cx, cy, R, t }, -118.9 + 10 * s, -111.1 + 10 * s);
    const color = toneOf(k, s / (DIAL_SEGMENTS - 1));
    put(k, p, 0, 0, segment, fading(k, color, 'B8'));
    const at = 420 + 684 * Math.sqrt(easeOut(s / DIAL_SEGMENTS));
    if (s < lit) put(k, p, 0, 0, segment, { color, tags: riseTo(1, '00', at, 60) });
  }
  const angleOf = (percent: number) => -120 + 2.4 * percent;
  for (const mark of [0, 50, 100]) {
    const [x, y] = polar(cx, cy, R - t - 34 * U, angleOf(mark));
    say(k, p, x, y, String(mark), 40 * U, { an: 5, font: 'title', color: sub, delay: 300 });
  }
  needle(k, cx, cy, R - t - 64 * U, angleOf(value), ink);
  dot(k, p, [cx, cy], 46 * U, ink, 300);
  dot(k, p, [cx, cy], 20 * U, p.accent, 340);
  const color = light ? ink : toneOf(k, value / 100);
  count(k, p, cx, cy + 0.5 * R, told.replace(/%$/, ''), np, { an: 8, color, delay: 380, dur: 1040 });
  if (caption) say(k, p, cx, cy + 0.5 * R + 1.1 * np, caption, lp, { ...TITLE, an: 8, delay: 500 });
}

export function rings(k: MotionKit): void {
  const { U } = k;
  const { title, items } = untitledSeriesOf(k, SAMPLES.rings, 3);
  // Only a number without a unit counts as a percentage: 수면 7시간 is not 7 %.
  const texts = items.map(({ text, value }) => (/^[\d,.]+$/.test(text) ? percentText(value) : text));
  // Amounts above 100 are compared with the largest one.
  const full = texts.every((text) => text.endsWith('%')) ? 100 : Math.max(100, ...valuesOf(items));
  const size = panelWidth(k);
  const D = Math.min(400 * U, 0.5 * size.inner);
  const legendW = size.inner - D - 50 * U;
  const vp = numberFit(k, texts, 62, 0.5 * legendW);
  const room = legendW - widest(texts, vp) - 20 * U;
  const labels = fitLabels(k, labelsOf(items), DATA.label, room, {
    maxRows: 3,
    tall: (0.9 * D) / items.length,
  });
  const p = titledPanel(k, size, title, D + size.pad);
  for (const [i, { value }] of items.entries()) {
    const ring = { cx: p.x0 + D / 2, cy: p.y0 + D / 2, R: D / 2 - 48 * U * i, t: 38 * U };
    const filling = { color: p.look.series[i]!, delay: 420 + 170 * i, dur: 1000 };
    put(k, p, 0, 0, ringPath(k, ring), fading(k, filling.color, 'D0'));
    sweepArc(k, p, ring, 0, Math.min(360, (360 * value) / full), filling);
    const y = p.y0 + (D * (i + 0.5)) / items.length;
    const naming = { an: 4, color: p.look.sub, delay: 500 + 120 * i };
    sayRows(k, p, p.x1 - legendW, y, labels.rows[i]!, labels.px, naming);
    count(k, p, p.x1, y, texts[i]!, vp, { ...filling, an: 6 });
  }
}

const RADAR_FRAMES = 12;

export function radar(k: MotionKit): void {
  const { U } = k;
  const { title, items } = seriesOf(k, SAMPLES.radar);
  const axes = Math.max(3, items.length);
  const size = panelWidth(k);
  const R = Math.min(220 * U, size.inner / 2 - 140 * U);
  const p = titledPanel(k, size, title, 2 * R + 210 * U + 0.3 * size.pad);
  const { grid, sub } = p.look;
  const [cx, cy] = [p.cx, p.y0 + 100 * U + R];
  const onAxis = (axis: number, share: number) => polar(cx, cy, R * share, (axis / axes) * 360);

  const hair = Math.max(1, 1.5 * U);
  for (const g of [0, 1, 2]) {
    const web = polygon(times(axes, (axis) => onAxis(axis, 1 - g / 3)));
    const edge = `\\3c${k.ass(grid)}\\bord${decimalText(roundTo(hair, 1))}`;
    put(k, p, 0, 0, web, { alpha: 'FF', tags: edge + riseTo(3, g === 0 ? 'B8' : 'D0', 160 + 60 * g, 200) });
  }
  const spokes = times(axes, (axis) => barsAlong([[cx, cy], onAxis(axis, 1)], hair));
  put(k, p, 0, 0, spokes.join(' '), fading(k, grid, 'D0'));

  const largest = Math.max(...valuesOf(items));
  const ratioOf = (axis: number) =>
    clamp((items[axis]?.value ?? 0) / Math.max(1, topScore(largest)), 0.06, 1);
  const length = 640 / RADAR_FRAMES;
  for (let frame = 1; frame <= RADAR_FRAMES; frame += 1) {
    const [at, isLast] = [420 + length * (frame - 1), frame === RADAR_FRAMES];
    const grown = isLast ? 1 : 1.04 * easeOut(frame / RADAR_FRAMES);
    k.shape(0, 0, polygon(times(axes, (axis) => onAxis(axis, grown * ratioOf(axis)))), {
      color: p.accent,
      alpha: '90',
      tags: (isLast ? '' : NO_FADE) + stroke(k, p.accent, 4 * U) + p.move(at),
      ...during(k, at, isLast ? undefined : length),
    });
  }
  for (const axis of items.keys()) {
    const [point, at] = [onAxis(axis, ratioOf(axis)), 1060 + 60 * axis];
    dot(k, p, point, 20 * U, p.accent, at);
    dot(k, p, point, 9 * U, p.look.panel, at + 30);
  }

  const roomAt = (x: number) => Math.min(200 * U, p.w / 2 - Math.abs(x - cx) - 16 * U);
  for (const [axis, { label, value, text }] of items.entries()) {
    const [endX, endY] = onAxis(axis, 1);
    const side = Math.abs(endX - cx) < 0.2 * R ? 0 : Math.sign(endX - cx);
    const shift = endY > cy ? 50 : -56;
    const [x, y] = [endX + side * 22 * U, endY + (Math.abs(endY - cy) > 0.6 * R ? shift * U : 0)];
    const [an, room] = [5 - side, roomAt(x)];
    const vp = numberFit(k, [text], DATA.minNumber, room);
    const { px: lp, rows } = fitLabels(k, [label], DATA.axis, room);
    const above = (rows[0]!.length - 1) * ROW_PITCH * lp;
    sayRows(k, p, x, y - 0.62 * lp - above / 2, rows[0]!, lp, { an, color: sub, delay: 360 + 60 * axis });
    count(k, p, x, y + 0.44 * vp, text, vp, { an, delay: 420, dur: 840, pop: value === largest, room });
  }
}
