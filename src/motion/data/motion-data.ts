/** Draws charts, counting cards, badges and emphasis marks. */

import { drawFitted } from '../kit/draw-fitted.ts';
import type { Drawing, MotionKit } from '../kit/motion-kit.ts';
import { alignedExtent, eventTextWidth, extentOfEvents } from '../kit/read-events.ts';
import { priceTag, rankBadge, statPop, verdict, wait } from './badges.ts';
import { bars, beforeAfter, comboChart, stackedBars } from './column-charts.ts';
import { bigStat, counter, kpiRow, people, scoreCard, waffle } from './count-cards.ts';
import { flow, stepProgress, timeline, venn, vs } from './diagrams.ts';
import { equalizer, scope, thermo } from './instruments.ts';
import { area, dots, dualLine, lineChart } from './line-charts.ts';
import { arrow, boxMark, circle, magnifier, stampO, stampX, underline } from './marks.ts';
import { donut, gauge, halfDonut, pie, radar, rings } from './round-charts.ts';
import { barRace, funnel, hBars } from './row-charts.ts';

const DRAW: Readonly<Record<string, Drawing>> = {
  scope,
  funnel,
  flow,
  timeline,
  vs,
  circle,
  underline,
  arrow,
  magnifier,
  'stamp-o': stampO,
  'stamp-x': stampX,
  'box-mark': boxMark,
  'dual-line': dualLine,
  area,
  dots,
  bars,
  'line-chart': lineChart,
  venn,
  wait,
  'step-progress': stepProgress,
  equalizer,
  'bar-race': barRace,
  'combo-chart': comboChart,
  pie,
  gauge,
  rings,
  'h-bars': hBars,
  'stacked-bars': stackedBars,
  radar,
  waffle,
  people,
  'before-after': beforeAfter,
  'kpi-row': kpiRow,
  counter,
  donut,
  'stat-pop': statPop,
  thermo,
  'price-tag': priceTag,
  'half-donut': halfDonut,
  'score-card': scoreCard,
  verdict,
  'big-stat': bigStat,
  'rank-badge': rankBadge,
};

/** Light that moves across a card is ignored when the size is measured. */
function extent(events: readonly string[]) {
  return extentOfEvents(events, (event) => {
    const { moves, drawing, size, outline } = event;
    if (moves) return null;
    const width = drawing?.w ?? 1.04 * eventTextWidth(event);
    return alignedExtent(event, width, drawing?.h ?? 1.2 * size, outline);
  });
}

export const draws = (template: string) => Object.hasOwn(DRAW, template);

export function draw(template: string, kit: MotionKit): void {
  drawFitted(kit, DRAW[template]!, { extent, margin: 16, redraws: 4 });
}
