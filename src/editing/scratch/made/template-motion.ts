// Makes the graphic that a template lays over its video, from the cards of the script.
import { getCaptionLineMeasure, inTwoRows } from '#captions/caption-lines.ts';
import { parseSetTemplate } from '#motion/catalogue.ts';
import { motionDefaultPlace } from '#motion/default-place.ts';
import { motionBoxOf } from '#motion/motion-box.ts';
import { drawPlainly } from '#motion/motion-size.ts';
import { motionRow } from '#motion/rows.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { type Layer, type MotionLayer, roundSeconds, type TextLayer } from '#shared/project/project-types.ts';
import { CAPTIONS_FROM } from '#shared/scratch/bake.ts';
import type { ScratchPlan } from '#shared/scratch/plan.ts';
import { isSurePrice, type PriceLabel, priceLabelOf } from '#shared/scratch/price-label.ts';
import { priceOf, pricesIn, wonText } from '#shared/scratch/prices.ts';
import { type ScratchTemplate, templateOf } from '../ko-templates.ts';
import { lookOf, titleCardOf } from './title-card.ts';
import { type ToldPlace, toldPlaces } from './told-places.ts';

/**
 * Times are seconds of the reel. `cardY` is the middle of the scene's calm area, as a share of the height. It is null when
 * a card would cover a face or text everywhere, and absent when that is unknown.
 */
export interface ReelScene {
  start: number;
  end: number;
  voiceAt: number;
  voiceSeconds: number;
  cardY?: number | null;
  /** The scene is a plain colour, on which the label is all that there is to see. */
  isPlain?: boolean;
}

const SHORTEST_SECONDS = 0.5;
/** A price or a comparison shows for at least this long, so that it can be read. */
const READ_SECONDS = 1.5;
/** A comparison leaves this share of its scene to the picture, which shows the result that viewers wait for. */
const SHOWN_RESULT = 0.5;
/** Heights between the title and the captions, as shares of the frame. */
const CARD_Y = { min: 0.25, max: 0.62 };
const FREE_BAND = { top: 0.235, bottom: CAPTIONS_FROM };
/** Height for a card in a scene without a calm area. In most pictures this is below a face. */
const CALM_Y = 0.6;
/** The core names no lower height. There the card would reach the captions, so it is raised. */
const LOWEST_CALM_Y = 0.72;
/** The core only names another height when a card at the usual one would cover something. */
const USUAL_Y = 0.4;
/** Tallest card that fits a calm area, as a share of the height. */
const CALM_HEIGHT = 0.2;
const FRAME = { x: 1080, y: 1920 };
/**
 * Distances from the middle of a price to its name, as shares of the height. A struck-out price may stand between them.
 */
const NAME = { above: 0.035, aboveStruck: 0.085, below: 0.07, line: 0.04, size: 68, room: 9 };
/** When a price stands higher than this, its name goes below it, because the title is in the way above. */
const NAME_ABOVE_FROM = 0.38;

/**
 * Share of the frame's height. A text's position is its top edge, so it is raised by this much for each row to look
 * centred.
 */
const PLACE_RISE = 0.03;
const PLACE_LOOK = {
  size: 84,
  color: 'ink',
  box: 'yellow',
  bold: true,
  align: 'center',
  anim: 'slide-up',
} as const;

/** Pixels. A wider row would be broken at any space, even inside 18만 9천 원. */
const PLACE_ROW_WIDTH = 930;

const labelsOf = ({ scenes }: ScratchPlan, kind: string) =>
  scenes.flatMap(({ card }) => (card?.kind === kind && card.label.trim()) || []);

/** The price that the user has typed comes before those of the script. */
function priceSceneOf({ scenes }: ScratchPlan): number {
  const typed = scenes.findIndex(({ card }) => card?.isTyped && card.label);
  return typed < 0 ? scenes.findIndex(({ card }) => card?.kind === 'price' && card.label.trim()) : typed;
}

/**
 * Returns the scene in which the motion appears: for a comparison the one that completes it, and for a title card the
 * first.
 */
function cardSceneOf({ scenes }: ScratchPlan, motion: string): number {
  const sides = ['before', 'after'].map((kind) => scenes.findIndex(({ card }) => card?.kind === kind));
  return motion === 'before-after' ? Math.max(0, ...sides) : 0;
}

function linesOf(plan: ScratchPlan, motion: string): string[] {
  if (motion.startsWith('intro-')) return [titleCardOf(plan)].filter(Boolean);
  const lines = ['before', 'after'].flatMap((kind) => labelsOf(plan, kind)[0] ?? []);
  return lines.length === 2 ? lines : [];
}

const boxOf = (layer: MotionLayer) => motionBoxOf(drawPlainly(layer, FRAME).events, FRAME);

/** An old price above the new one makes the card taller, so that it could reach the title or the captions. */
function betweenTexts(layer: MotionLayer): MotionLayer {
  const { y, h } = boxOf(layer) ?? { y: FREE_BAND.top, h: 0 };
  const up = Math.max(0, y + h - FREE_BAND.bottom);
  const down = Math.max(0, FREE_BAND.top - (y - up));
  return { ...layer, y: roundTo(layer.y - up + down, 3) };
}

/**
 * Moves a card to the scene's calm area, clear of title and captions. Returns null when the card would still cover what
 * that area avoids, such as a face.
 */
function calmly(layer: MotionLayer, cardY?: number | null): MotionLayer | null {
  if (cardY === null) return null;
  let { y } = layer;
  let height = 0;
  for (let pass = 0; pass < 2; pass += 1) {
    const box = boxOf({ ...layer, y });
    if (!box) return layer;
    const top = Math.min((cardY ?? CALM_Y) - box.h / 2, FREE_BAND.bottom - box.h);
    y = clamp(y + Math.max(FREE_BAND.top, top) - box.y, 0, 1);
    height = box.h;
  }
  const isUsual = cardY === undefined || cardY === USUAL_Y;
  return isUsual || height <= CALM_HEIGHT ? { ...layer, y: roundTo(y, 3) } : null;
}

const spanOf = (from: number, to: number) => ({
  from,
  to: roundSeconds(Math.max(to, from + SHORTEST_SECONDS)),
});

/**
 * Converts "전 3만 원" to the name and number that the chart needs. A range is refused, because the chart would draw only
 * one end.
 */
function chartLine(label: string, name: string): string | null {
  const price = priceLabelOf(label);
  return price && !price.old && price.price.endsWith('원')
    ? `${price.name || name} ${wonText(price.value)}`
    : null;
}

function templateMotion(
  plan: ScratchPlan,
  scenes: readonly ReelScene[],
  id: string,
  motion: string,
): MotionLayer | null {
  const scene = scenes[cardSceneOf(plan, motion)];
  const told = linesOf(plan, motion);
  if (told.length === 0 || !scene) return null;
  // The chart needs two numbers. Two labels without numbers are shown as cards.
  const compared = told.map((label, at) => chartLine(label, at === 0 ? '전' : '후'));
  const template = motion === 'before-after' && compared.includes(null) ? 'vs' : motion;
  const lines =
    template === 'before-after'
      ? compared.flatMap((line) => line ?? [])
      : told.slice(0, motionRow(template)?.fields.length);
  const layer: MotionLayer = {
    id,
    ...spanOf(scene.start, scene.end),
    kind: 'motion',
    template,
    theme: 'white',
    ...motionDefaultPlace(template),
    lines,
  };
  if (parseSetTemplate(template)) layer.kicker = '';

  if (motion === 'before-after' && !scene.isPlain) {
    const half = (scene.end - scene.start) * (1 - SHOWN_RESULT);
    layer.to = Math.min(layer.to, roundSeconds(scene.start + Math.max(half, READ_SECONDS)));
  }
  const placed = calmly(layer, scene.cardY);
  if (placed || template !== 'before-after') return placed;
  const words = { ...layer, template: 'vs', ...motionDefaultPlace('vs'), lines: told };
  return calmly(words, scene.cardY);
}

/** When a place and its name need two rows, the name isn't torn if it fits one. */
function placeRows(text: string, room: number): string[] {
  const rows = inTwoRows(text, room);
  const [place = '', name] = text.split(/(?<=^\d+위) /);
  return rows.length > 1 && name && getCaptionLineMeasure(name) <= room ? [place, name] : rows;
}

/** A scene without a picture has room for a whole card. */
function drawnPlace(
  card: NonNullable<ScratchTemplate['placeCard']>,
  { number, name }: ToldPlace,
  scene: ReelScene,
  id: string,
) {
  const layer: MotionLayer = {
    id,
    ...spanOf(scene.start, scene.end),
    kind: 'motion',
    ...card,
    ...motionDefaultPlace(card.template),
    lines: [number, name],
    kicker: '',
  };
  return calmly(layer, scene.cardY);
}

function textCard(text: string, scene: ReelScene, id: string): TextLayer {
  // When every place would cover a face, the lowest one covers the least of it.
  const { cardY = CALM_Y } = scene;
  const calmY = clamp(cardY ?? CARD_Y.max, CARD_Y.min, CARD_Y.max);
  const rows = placeRows(text, PLACE_ROW_WIDTH / PLACE_LOOK.size);
  const y = Math.max(CARD_Y.min - PLACE_RISE, calmY - rows.length * PLACE_RISE);
  const widest = Math.max(...rows.map(getCaptionLineMeasure));
  const size = Math.min(PLACE_LOOK.size, Math.floor(PLACE_ROW_WIDTH / widest));
  const span = spanOf(scene.start, scene.end);
  return { id, kind: 'text', text: rows.join('\n'), ...span, x: 0.5, ...PLACE_LOOK, y, size };
}

/** Ends the ids of a film's own graphics. */
export const MOTION_ID = '-motion';
/** The id of the text that names what a price is for. */
const nameIdOf = (price: string) => `${price}-name`;
const saleIdOf = (price: string) => `${price}-sale`;
/** Whether a layer belongs to a film's own price card. */
export const isOfPrice = ({ id }: Layer): boolean =>
  [MOTION_ID, nameIdOf(MOTION_ID), saleIdOf(MOTION_ID)].some((end) => id.endsWith(end));
/** What stands together with a price: its name, and the new price to which it turns. */
export const matesOf = ({ id }: Pick<Layer, 'id'>, layers: readonly Layer[] = []): Layer[] =>
  layers.filter((other) => [nameIdOf(id), saleIdOf(id)].includes(other.id));
const placeId = (id: string, scene: number) => `${id}-${scene + 1}`;
/** Whether a layer is the card of the step or place that this scene tells. */
export const isPlaceOf =
  (scene: number) =>
  ({ id }: Layer): boolean =>
    id.endsWith(placeId(MOTION_ID, scene));

/** Makes a card for each place of a ranking or step of a method, shown while its line is spoken. */
function placeLayers(plan: ScratchPlan, scenes: readonly ReelScene[], id: string, kind: 'rank' | 'step') {
  const card = templateOf(lookOf(plan))?.placeCard;
  return toldPlaces(plan, kind).flatMap((place): Layer[] => {
    const scene = scenes[place.at];
    if (!scene) return [];
    const own = placeId(id, place.at);
    const drawn = card && scene.isPlain && place.name && drawnPlace(card, place, scene, own);
    return [drawn || textCard(place.text, scene, own)];
  });
}

/** The second at which a line moves on from the old price on its card to the new one. Null when it doesn't say both. */
function priceTurnAt(line: string, { old = '', value }: PriceLabel, { voiceAt, voiceSeconds }: ReelScene) {
  const prices = pricesIn(line);
  const was = prices.find((price) => price.value === priceOf(old));
  const sale = was && prices.find((price) => price.start > was.start && price.value === value);
  if (!sale || !(voiceSeconds > 0)) return null;
  const before = line.slice(0, sale.start);
  const wordStart = before.trimEnd().search(/\S*$/);
  const turn = Math.max(before.lastIndexOf(','), wordStart, Math.min(was.end + 1, sale.start));
  return roundTo(voiceAt + (voiceSeconds * turn) / line.length, 3);
}

/** A price in large letters, with what costs that. */
function priceLayers(plan: ScratchPlan, scenes: readonly ReelScene[], id: string): Layer[] {
  const at = priceSceneOf(plan);
  const [planned, scene] = [plan.scenes[at], scenes[at]];
  if (!planned?.card || !scene || !isSurePrice(planned)) return [];
  const told = priceLabelOf(planned.card.label);
  // A longer text would be too small to read in the letters of a price.
  if (!told) return [textCard(planned.card.label, scene, id)];

  const { cardY } = scene;
  const isCalm = typeof cardY === 'number' && cardY >= CARD_Y.min && cardY <= LOWEST_CALM_Y;
  const price = betweenTexts({
    id,
    ...spanOf(scene.start, scene.end),
    kind: 'motion',
    template: 'price-tag',
    theme: 'white',
    ...motionDefaultPlace('price-tag'),
    ...(isCalm && { y: Math.min(cardY, CARD_Y.max) }),
    lines: told.old ? [told.price, told.old] : [told.price],
    // The number doesn't count up, because every value before the last would be a wrong price.
    still: true,
  });
  const { from, to, x, y } = price;
  // In another look, the price gets another place if this one is taken there.
  const found = { at: { x, y }, wanted: { x, y } };
  const turn = priceTurnAt(planned.text, told, scene);
  const turns = told.old && turn && turn - from >= SHORTEST_SECONDS && to - turn >= SHORTEST_SECONDS;
  const prices = turns
    ? [
        { ...price, to: turn, lines: [told.old!], found },
        { ...price, id: saleIdOf(id), from: turn },
      ]
    : [{ ...price, found }];
  const name = inTwoRows(told.name, NAME.room);
  if (name.length === 0) return prices;
  const rise = (told.old ? NAME.aboveStruck : NAME.above) + NAME.line * name.length;
  const named: TextLayer = {
    id: nameIdOf(id),
    kind: 'text',
    text: name.join('\n'),
    from,
    to,
    x,
    y: y < NAME_ABOVE_FROM ? y + NAME.below : y - rise,
    size: NAME.size,
    // The font of the captions may be a thin pen, which the outline would fill.
    fontPreset: 'pretendard-bold',
    color: 'white',
    bold: true,
    align: 'center',
    outline: { color: 'ink', width: 6 },
  };
  return [...prices, named];
}

/** Returns the layers of the template's graphic. */
export function templateLayers(plan: ScratchPlan, scenes: readonly ReelScene[], id: string): Layer[] {
  const { motion } = templateOf(lookOf(plan)) ?? {};
  if (!motion || !scenes[0]) return [];
  if (motion === 'rank' || motion === 'step') return placeLayers(plan, scenes, id, motion);
  if (motion === 'price-tag') return priceLayers(plan, scenes, id);
  const layer = templateMotion(plan, scenes, id, motion);
  return layer ? [layer] : [];
}

const SHOWN_CARDS: Record<string, readonly string[]> = {
  'price-tag': ['price'],
  'before-after': ['before', 'after'],
  rank: ['rank'],
  step: ['step'],
};

/** Whether the template's graphic shows such a card. Without one, its label is seen only in a scene without a picture. */
export const showsCards = (plan: ScratchPlan, kind: string): boolean =>
  SHOWN_CARDS[templateOf(lookOf(plan))?.motion ?? '']?.includes(kind) ?? false;

/** The scenes on which the template's graphic stands. It tells what they are about, so they need no words besides. */
export function scenesWithGraphic(plan: ScratchPlan): ReadonlySet<number> {
  const seconds = 4;
  const scenes = plan.scenes.map((_, at) => ({
    start: at * seconds,
    end: (at + 1) * seconds,
    voiceAt: at * seconds,
    voiceSeconds: seconds,
  }));
  return new Set(templateLayers(plan, scenes, '').map(({ from }) => Math.floor(from / seconds)));
}
