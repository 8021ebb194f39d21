/** Draws values as horizontal bars. */

import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  clipRect,
  DATA,
  fitLabels,
  gradBar,
  infoFit,
  infoWidth,
  type Pair,
  scalePath,
  WHITE,
} from '../style/index.ts';
import { SAMPLES } from './ko-rows.ts';
import {
  count,
  cutText,
  dim,
  dot,
  fading,
  panelWidth,
  put,
  say,
  sayRows,
  titledPanel,
  track,
} from './panel.ts';
import { badgeText, inkOn, popIn } from './pieces.ts';
import { labelsOf, peakOf, percentText, seriesOf, textsOf } from './series.ts';
import { fitAll, numberFit, numberWidth, widest } from './sizes.ts';

export function hBars(k: MotionKit): void {
  const { U } = k;
  const { title, items } = seriesOf(k, SAMPLES.hBars);
  const size = panelWidth(k);
  const vp = numberFit(k, textsOf(items), 60, 0.34 * size.inner);
  const room = size.inner - widest(textsOf(items), vp) - 30 * U;
  const lp = fitAll(k, labelsOf(items), DATA.label, room);
  const rowH = 1.12 * vp + 68 * U;
  const p = titledPanel(k, size, title, items.length * rowH + 0.4 * size.pad);
  const { top, hot } = peakOf(items);
  for (const [i, { label, value, text }] of items.entries()) {
    const [y, delay, isHot] = [p.y0 + i * rowH, 380 + 120 * i, i === hot];
    say(k, p, p.x0, y + 0.56 * vp, label, lp, { an: 4, delay: delay - 60, room });
    count(k, p, p.x1, y + 0.56 * vp, text, vp, {
      an: 6,
      color: isHot ? p.accent : p.look.text,
      delay,
      dur: 760,
      pop: isHot,
    });
    const color = isHot ? p.accent : dim(k, p, p.accent, 0.38);
    track(k, p, y + 1.12 * vp + 12 * U, 26 * U, value / top, { color, delay, dur: 760 });
  }
}

const MEDALS = ['#ffcf3f', '#d9dee6', '#e8a06a'];

export function barRace(k: MotionKit): void {
  const { U } = k;
  const { title, items } = seriesOf(k, SAMPLES.barRace);
  const size = panelWidth(k);
  const [h, gap, D] = [76 * U, 18 * U, 66 * U];
  const vp = numberFit(k, textsOf(items), 60, 0.24 * size.inner);
  const longest = size.inner - D - widest(textsOf(items), vp) - 44 * U;
  const room = 0.62 * longest - 36 * U;
  const lp = fitAll(k, labelsOf(items), DATA.label, room);
  const p = titledPanel(k, size, title, items.length * (h + gap) - gap + size.pad);
  const [left, { top }] = [p.x0 + D + 22 * U, peakOf(items)];
  for (const [i, item] of items.toSorted((a, b) => b.value - a.value).entries()) {
    const [cy, delay, color] = [p.y0 + i * (h + gap) + h / 2, 380 + 110 * i, p.look.series[i]!];
    const medal = MEDALS[i] ?? p.look.soft;
    const centre: Pair = [p.x0 + D / 2, cy];
    dot(k, p, centre, D, medal, delay - 120);
    badgeText(k, centre, String(i + 1), 0.6 * D, {
      color: inkOn(k, medal),
      tags: popIn(k, delay - 80) + p.move(),
    });
    const label = cutText(item.label, lp, room);
    const w = Math.max(infoWidth(label, lp) + 48 * U, (longest * item.value) / top);
    gradBar(k, left, cy - h / 2, w, h, color, {
      dir: 'right',
      radius: 0.32 * h,
      delay,
      dur: 900,
      lift: p.look.lift,
      tags: p.move(),
    });
    say(k, p, left + 24 * U, cy, label, lp, { an: 4, color: inkOn(k, color), delay: delay + 260 });
    count(k, p, left + w + 18 * U, cy, item.text, vp, { an: 4, delay, dur: 900, pop: i === 0 });
  }
}

/** Possible differences in width between the first and the last bar of a funnel. */
const TAPERS = [0.5, 0.38, 0.26];

export function funnel(k: MotionKit): void {
  const { U } = k;
  const { title, items } = seriesOf(k, SAMPLES.funnel, 5);
  const size = panelWidth(k, false);
  const [h, gap, last] = [108 * U, 46 * U, items.length - 1];
  const vp = numberFit(k, textsOf(items), 62, 0.3 * size.inner);
  /** With long names, the funnel gets less narrow. */
  const funnels = TAPERS.map((taper) => {
    const widths = items.map((_, row) => 0.86 * size.inner * (1 - (taper * row) / (last || 1)));
    const rooms = items.map(({ text }, row) => widths[row]! - numberWidth(text, vp) - 76 * U);
    return { widths, labels: fitLabels(k, labelsOf(items), DATA.label, rooms, { tall: h }) };
  });
  const { widths, labels } = funnels.find((each) => each.labels.px >= DATA.axis * U) ?? funnels.at(-1)!;
  const p = titledPanel(k, size, title, items.length * h + last * gap + 0.8 * size.pad);
  const cx = p.x0 + 0.43 * size.inner;

  function conversion(row: number, y: number, delay: number): void {
    const before = items[row - 1]?.value;
    if (!before) return;
    const rate = percentText(Math.round((items[row]!.value / before) * 100));
    const isCrowded = cx + widths[row - 1]! / 2 + 16 * U > p.x1 - infoWidth(rate, 40 * U) - 50 * U;
    const x = isCrowded ? cx : cx + widths[row]! / 2 + 24 * U;
    const arrow = scalePath('m 0 0 l 1 0 l 0.5 1', 22 * U, 14 * U);
    put(k, p, x, y, arrow, { ...fading(k, p.look.sub, '00', delay, 160), an: 5 });
    const room = p.x1 - x - 22 * U;
    say(k, p, x + 22 * U, y, rate, infoFit(k, rate, 40, room), {
      an: 4,
      font: 'title',
      color: p.look.sub,
      delay,
      room,
    });
  }

  for (const [i, { text }] of items.entries()) {
    const [w, top, at] = [widths[i]!, p.y0 + i * (h + gap), 380 + 220 * i];
    const [cy, color, body] = [top + h / 2, dim(k, p, p.accent, 0.2 * i), k.rrect(w, h, 0.3 * h)];
    const grows = `\\fscx40\\t(${at},${at + 300},0.55,\\fscx103)\\t(${at + 300},${at + 460},\\fscx100)${appear(k, at, 140)}`;
    put(k, p, cx, cy, body, { an: 5, color, tags: grows });
    const upperPart = clipRect(cx - w, top - 4, cx + w, top + 0.42 * h);
    put(k, p, cx, cy, body, {
      an: 5,
      color: k.mixColor(color, WHITE, p.look.lift / 2),
      tags: grows + upperPart,
    });
    k.entered(at + 460);
    const ink = inkOn(k, color);
    const naming = { an: 4, color: ink, delay: at + 160 };
    sayRows(k, p, cx - w / 2 + 30 * U, cy, labels.rows[i]!, labels.px, naming);
    count(k, p, cx + w / 2 - 30 * U, cy, text, vp, {
      an: 6,
      color: ink,
      delay: at + 120,
      dur: 640,
      pop: false,
    });
    conversion(i, top - gap / 2, at);
  }
}
