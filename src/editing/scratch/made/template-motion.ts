// The graphic that a template lays over its video, made of the script's cards.
import { motionDefaultPlace } from '#motion/default-place.ts';
import { motionRow } from '#motion/rows.ts';
import {
  type Layer,
  MAX_RANK_ITEMS,
  MAX_RANK_LABEL,
  type MotionLayer,
  roundSeconds,
} from '#shared/project/project-types.ts';
import type { ScratchPlan } from '#shared/scratch/plan.ts';
import {
  priceOf,
  pricesIn,
  priceTurnAt,
  saysPrice,
  splitLabel,
  withoutPrices,
} from '#shared/scratch/prices.ts';
import { fittedRankY } from '../../layers/rank-items.ts';
import { templateOf } from '../ko-templates.ts';
import { oneLine } from '../text.ts';

/** In seconds of the reel. `cardY`: the middle of its calm place, as a share of the height. */
export interface ReelScene {
  start: number;
  end: number;
  voiceAt: number;
  voiceSeconds: number;
  cardY?: number | null;
}

const SHORTEST_SECONDS = 0.5;
/** Between the title and the captions. */
const CARD_Y = { min: 0.25, max: 0.72 };
const RANK_PLACE = { x: 0.08, y: 0.24 };
/** From the price's middle to its name, in shares of the height. A struck price stands between them. */
const NAME = { above: 0.035, aboveStruck: 0.075, below: 0.07, line: 0.04, size: 68 };
/** Over a price that stands higher than this, the title is in the way. */
const NAME_ABOVE_FROM = 0.38;

const labelsOf = ({ scenes }: ScratchPlan, kind: string) =>
  scenes.flatMap(({ card }) => (card?.kind === kind && card.label.trim()) || []);

const priceSceneOf = ({ scenes }: ScratchPlan) =>
  scenes.findIndex(({ card }) => card?.kind === 'price' && card.label.trim());

/** In digits alone: the graphic counts them, and would take 1만 9,900원 for 1. */
const wonText = (value: number) => `${value.toLocaleString('ko')}원`;

/** The price, and the one that is struck out when the label names two. */
function priceLines(label: string): string[] {
  const values = [...new Set(pricesIn(label).map(({ value }) => value))].slice(0, 2);
  return values.length > 0 ? values.sort((one, other) => one - other).map(wonText) : [label];
}

function linesOf(plan: ScratchPlan, motion: string): string[] {
  if (motion.startsWith('intro-')) return [plan.title.trim()].filter(Boolean);
  if (motion === 'price-tag') return labelsOf(plan, 'price').slice(0, 1).flatMap(priceLines);
  const lines =
    motion === 'before-after'
      ? ['before', 'after'].flatMap((kind) => labelsOf(plan, kind)[0] ?? [])
      : labelsOf(plan, 'step');
  return lines.length >= 2 ? lines : [];
}

const spanOf = (from: number, to: number) => ({
  from,
  to: roundSeconds(Math.max(to, from + SHORTEST_SECONDS)),
});

/** "전 3만 원" as the chart reads it: a name and a number. */
const chartLine = (label: string, name: string) =>
  `${oneLine(withoutPrices(label)) || name} ${wonText(priceOf(label)!)}`;

function templateMotion(
  plan: ScratchPlan,
  first: ReelScene,
  id = 'scratch-motion',
  scenes: readonly ReelScene[] = [],
): Layer | null {
  const { motion, kicker } = templateOf(plan.template) ?? {};
  if (!motion) return null;
  const opening = { id, ...spanOf(0, first.end - first.start) };
  if (motion === 'rank') {
    const items = labelsOf(plan, 'rank')
      .slice(0, MAX_RANK_ITEMS)
      .map((label) => ({ label: oneLine(label, MAX_RANK_LABEL) }));
    const y = fittedRankY(RANK_PLACE.y, items.length, '9:16');
    return items.length >= 2
      ? { ...opening, kind: 'rank', x: RANK_PLACE.x, y, items, color: 'yellow' }
      : null;
  }

  const told = linesOf(plan, motion);
  if (told.length === 0) return null;
  // The chart needs two numbers; two words meet as cards.
  const template = motion === 'before-after' && !told.every(saysPrice) ? 'vs' : motion;
  const lines =
    template === 'before-after'
      ? told.map((label, at) => chartLine(label, at === 0 ? '전' : '후'))
      : told.slice(0, motionRow(template)?.fields.length);
  const layer: MotionLayer = {
    ...opening,
    kind: 'motion',
    template,
    theme: 'white',
    ...motionDefaultPlace(template),
    lines,
  };
  if (kicker) layer.kicker = kicker;

  const priced = motion === 'price-tag' ? scenes[priceSceneOf(plan)] : undefined;
  if (!priced || priced.end <= priced.start) return layer;
  const { start, end, cardY } = priced;
  const isCalm = typeof cardY === 'number' && cardY >= CARD_Y.min && cardY <= CARD_Y.max;
  return { ...layer, ...spanOf(start, end), y: isCalm ? cardY : layer.y };
}

/** The template's graphic. A price also gets the name of what it is for, and turns to the sale price when that is said. */
export function templateLayers(plan: ScratchPlan, scenes: readonly ReelScene[], id: string): Layer[] {
  const layer = scenes[0] && templateMotion(plan, scenes[0], id, scenes);
  if (layer?.kind !== 'motion' || layer.template !== 'price-tag') return layer ? [layer] : [];

  const at = priceSceneOf(plan);
  const { text, card } = plan.scenes[at]!;
  const [label, { from, to, x, y }] = [card!.label, layer];
  const price = priceOf(label) ?? 0;
  const said = pricesIn(text).map(({ value }) => value);
  const place = said.indexOf(price);
  const sale = said.find((value, index) => index > place && value !== price);
  const turn = scenes[at] && priceTurnAt(text, label, scenes[at]);
  const layers: Layer[] = [layer];
  // Two prices in a line may also be those of two things.
  const isSale =
    /정가|원래|할인|세일|특가|에서|대신|지금|오늘|인데/.test(text) && layer.lines.length === 1 && place >= 0;
  if (isSale && sale && sale < price && turn) {
    const lines = [sale, price].map(wonText);
    const hasRoom = turn - from >= SHORTEST_SECONDS && to - turn >= SHORTEST_SECONDS;
    layers[0] = hasRoom ? { ...layer, to: turn, still: true } : { ...layer, lines };
    if (hasRoom) layers.push({ ...layer, id: `${id}-sale`, from: turn, lines });
  } else if (isSale && place > 0 && said[place - 1]! > price) {
    layers[0] = { ...layer, lines: [price, said[place - 1]!].map(wonText) };
  }

  const name = saysPrice(label)
    ? splitLabel(oneLine(withoutPrices(label).replace(/정가|할인가|[→>~]/g, ' ')))
    : [];
  if (name.length === 0) return layers;
  const look = {
    size: NAME.size,
    color: 'white',
    bold: true,
    align: 'center',
    outline: { color: 'ink', width: 6 },
  } as const;
  const isStruck = layers.some((each) => each.kind === 'motion' && each.lines.length > 1);
  const rise = (isStruck ? NAME.aboveStruck : NAME.above) + NAME.line * name.length;
  const top = y < NAME_ABOVE_FROM ? y + NAME.below : y - rise;
  return [...layers, { id: `${id}-name`, kind: 'text', text: name.join('\n'), from, to, x, y: top, ...look }];
}
