/** Draws cards that show a state: a monitor, an equaliser and a thermometer. */

import { clamp } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import {
  blur,
  every,
  gradBar,
  INFO,
  infoFit,
  infoWidth,
  type Pair,
  pulse,
  rectPath,
  stroke,
  times,
  WHITE,
} from '../style/index.ts';
import { drawLine } from './curves.ts';
import { SAMPLES } from './ko-rows.ts';
import { count, dot, fading, panel, panelWidth, put, say, TITLE } from './panel.ts';
import { popIn } from './pieces.ts';
import { sumOf } from './series.ts';
import { numberFit, numberWidth, optionalFit, TRACKED, usableWidth } from './sizes.ts';

/** Returns the heartbeat's height at t from 0 to 1, as a share of the screen's height. */
function heartbeat(t: number): number {
  const spikes = [0.22, 0.55, 0.85].map((centre) => {
    const d = (t - centre) * 40;
    if (Math.abs(d) >= 1) return 0;
    return (d < 0 ? -1.9 * (1 + d) : 0.9 * (1 - d) - 0.3) * (1 - Math.abs(d)) * 1.6;
  });
  return 0.06 * Math.sin(7 * Math.PI * t) + 0.32 * sumOf(spikes);
}

export function scope(k: MotionKit): void {
  const { U } = k;
  const label = k.line(0, SAMPLES.scope);
  const size = panelWidth(k);
  const [w, h] = [size.inner, 360 * U];
  const lp = infoFit(k, label, 48, w - 60 * U);
  const p = panel(k, size, 1.5 * lp + h + 1.8 * size.pad);
  const top = p.top + 0.9 * p.pad + 1.5 * lp;
  put(k, p, p.x0, top, k.rrect(w, h, 18 * U), fading(k, k.mixColor(p.look.panel, p.accent, 0.07), '00', 160));
  const t = Math.max(1, 1.5 * U);
  const lines = [
    ...times(9, (i) => (w * (i + 1)) / 10).map((x) => rectPath(x, 0, x + t, h)),
    ...times(5, (i) => (h * (i + 1)) / 6).map((y) => rectPath(0, y, w, y + t)),
  ];
  put(k, p, p.x0, top, lines.join(' '), fading(k, p.accent, 'D8', 220));

  const y = p.top + 0.9 * p.pad + 0.62 * lp;
  put(k, p, p.x0 + 12 * U, y, k.disc(20 * U), {
    an: 5,
    color: '#ff3b30',
    tags: popIn(k, 200) + pulse(k, 700),
  });
  say(k, p, p.x0 + 40 * U, y, label, lp, { an: 4, font: 'title', delay: 220 });

  // The lowest point of the curve is at the screen's edge.
  const points = times(
    121,
    (i): Pair => [
      p.x0 + 16 * U + ((w - 32 * U) * i) / 120,
      top + h * Math.min(0.98, 0.5 - heartbeat(i / 120)),
    ],
  );
  drawLine(k, p, points, {
    color: p.accent,
    width: 6 * U,
    delay: 420,
    dur: 1300,
    top,
    base: top + h,
    dots: false,
  });
  const tags = stroke(k, p.accent, 6 * U) + blur(4 * U) + popIn(k, 1700) + pulse(k, 2000);
  put(k, p, ...points.at(-1)!, k.disc(22 * U), { an: 5, color: WHITE, tags });
}

/** Height of each bar at rest, in percent. */
const LEVELS = [34, 62, 46, 88, 58, 76, 40, 66, 30];

export function equalizer(k: MotionKit): void {
  const { U } = k;
  const title = k.line(0, SAMPLES.equalizer);
  const [margin, titleAt, room] = [44 * U, 294 * U, usableWidth(k)];
  const px = infoFit(k, title, 64, room - titleAt - margin, TRACKED);
  const w = Math.max(0.7 * k.W, Math.min(room, titleAt + infoWidth(title, px, INFO.titleTrack) + margin));
  const p = panel(k, { w, centred: true }, 96 * U + 1.3 * margin);
  for (const [i, low] of LEVELS.entries()) {
    const at = 200 + 40 * i;
    const rises = `\\fscy8\\t(${at},${at + 220},0.6,\\fscy${low + 20})\\t(${at + 220},${at + 300},\\fscy${low})`;
    const beat = (t: number) =>
      `\\t(${t},${t + 220},\\fscy${100 - low / 4})\\t(${t + 220},${t + 440},\\fscy${low})`;
    put(k, p, p.left + margin + (25 * i + 8) * U, p.cy, k.rrect(16 * U, 96 * U, 8 * U), {
      an: 5,
      color: k.mixColor(p.accent, p.look.series[1]!, i / 8),
      tags: rises + every(k, 460 + 70 * (i % 3), 500 + 30 * i, 24, beat),
    });
  }
  k.entered(860);
  say(k, p, p.left + titleAt, p.cy, title, px, { ...TITLE, an: 4, delay: 260 });
}

/** Degrees at the lower end of the scale. */
const COLDEST = -10;

function heatOf(degrees: number): string {
  if (degrees >= 25) return '#ff5a3c';
  return degrees >= 10 ? '#ffb020' : '#3a86ff';
}

export function thermo(k: MotionKit): void {
  const { U } = k;
  const [text, label] = [k.line(0, SAMPLES.thermo), k.line(1)];
  const degrees = k.trailingNumber(text.replace(/(\d\s*[°도]).*/, '$1')) ?? COLDEST;
  const size = panelWidth(k);
  const [length, tube, D] = [360 * U, 54 * U, 112 * U];
  const p = panel(k, size, length + 0.7 * D + 1.6 * size.pad);
  const [x, top, { sub, light }] = [p.x0 + 60 * U + D / 2, p.top + p.pad, p.look];
  const bulb: Pair = [x, top + length + 0.12 * D];
  const [heat, glass] = [heatOf(degrees), fading(k, light ? '#e6e9ee' : '#2a2f3a', '00')];
  put(k, p, x, top, k.rrect(tube, length, tube / 2), { ...glass, an: 8 });
  put(k, p, ...bulb, k.disc(D), { ...glass, an: 5 });
  for (const [i, mark] of ['-10°', '', '', '', '', '40°'].entries()) {
    const y = top + tube / 2 + ((length - tube) * (5 - i)) / 5;
    const tick = k.rrect((mark ? 30 : 20) * U, 3 * U, 1.5 * U);
    put(k, p, x + tube / 2 + 12 * U, y, tick, { ...fading(k, sub, '00', 260 + 30 * i, 160), an: 4 });
    if (mark)
      say(k, p, x - tube / 2 - 14 * U, y, mark, 40 * U, { an: 6, font: 'title', color: sub, delay: 300 });
  }
  dot(k, p, bulb, D - 22 * U, heat, 380);
  const [w, level] = [tube - 22 * U, clamp((degrees - COLDEST) / 50, 0.05, 1)];
  const rising = { delay: 520, dur: 1000 };
  gradBar(k, x - w / 2, top + length + 10 * U, w, (length - tube / 2) * level + tube / 2, heat, {
    ...rising,
    radius: w / 2,
    tags: p.move(),
  });
  const gloss = k.rrect(0.14 * tube, length - tube, 0.07 * tube);
  put(k, p, x - 0.18 * tube, top + 0.4 * tube, gloss, { ...fading(k, WHITE, 'B0', 300), an: 8 });

  const left = x + D / 2 + 90 * U;
  const unitScale = 0.9;
  const np = numberFit(k, [text], 170, p.x1 - left, (part, px) => numberWidth(part, px, unitScale));
  const lp = optionalFit(k, label, 48, p.x1 - left);
  // Pale orange couldn't be read on a light card.
  const color = light ? p.look.text : heat;
  count(k, p, left, p.cy - 0.6 * lp, text, np, { ...rising, an: 4, color, unitScale });
  if (label) say(k, p, left, p.cy + 0.5 * np, label, lp, { color: sub, delay: 600 });
}
