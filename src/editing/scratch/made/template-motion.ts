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
import { priceCutIn, priceTurnAt } from '#shared/scratch/price-cut.ts';
import { priceOf, splitLabel, statedPriceOf, wonText } from '#shared/scratch/prices.ts';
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

/** The new price above the old one, which is struck out. */
const cutLines = (cut: NonNullable<ReturnType<typeof priceCutIn>>) =>
  [cut.sale, cut.old].map(({ value }) => wonText(value));

function priceLines(label: string): string[] {
  const cut = priceCutIn(label);
  return cut ? cutLines(cut) : [statedPriceOf(label)?.text ?? label];
}

/** What the label's price is for. */
function priceNameOf(label: string): string {
  const cut = priceCutIn(label);
  const words = cut
    ? `${label.slice(0, cut.old.start)} ${label.slice(cut.sale.end)}`
    : (statedPriceOf(label)?.name ?? '');
  return oneLine(words.replace(/정가|할인가|[→>~]/g, ' '));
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

/** "전 3만 원" as the chart reads it: a name and a number. Of a range it would draw one end. */
function chartLine(label: string, name: string): string | null {
  const price = statedPriceOf(label);
  return price && /^[\d,.]+원$/.test(price.text) ? `${oneLine(price.name) || name} ${price.text}` : null;
}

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
  const compared = told.map((label, at) => chartLine(label, at === 0 ? '전' : '후'));
  const template = motion === 'before-after' && compared.includes(null) ? 'vs' : motion;
  const lines =
    template === 'before-after'
      ? compared.flatMap((line) => line ?? [])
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
  const layers: Layer[] = [layer];
  const cut = layer.lines.length === 1 ? priceCutIn(text) : null;
  const turn = scenes[at] && priceTurnAt(text, label, scenes[at]);
  if (cut && turn) {
    const lines = cutLines(cut);
    const hasRoom = turn - from >= SHORTEST_SECONDS && to - turn >= SHORTEST_SECONDS;
    layers[0] = hasRoom ? { ...layer, to: turn, still: true } : { ...layer, lines };
    if (hasRoom) layers.push({ ...layer, id: `${id}-sale`, from: turn, lines });
  } else if (cut?.sale.value === priceOf(label)) {
    layers[0] = { ...layer, lines: cutLines(cut) };
  }

  const name = splitLabel(priceNameOf(label));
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
