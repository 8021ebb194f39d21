// Finds the scene on which the price card should stand. A script names many amounts, and most of them aren't the
// product's price.
import { isAsked, priceCutIn } from '#shared/scratch/price-cut.ts';
import { type Amount, priceOf, pricesIn, withoutAmounts } from '#shared/scratch/prices.ts';
import type { ProductFacts } from '../asking/input.ts';
import { templateOf } from '../ko-templates.ts';
import type { PagePlan, ScratchScene } from './planned.ts';

/** Words before an amount that isn't the price itself: 배송비, 적립금, 커피값, 이벤트로. */
const OTHER_COST = /(?:(?:비|(?<![지요])금|료|값|쿠폰|포인트)[은는이가만도]?|(?<!가)로) ?$/;
/** What an amount pays for, such as 2개 or 한 달. Without it, the card would promise the price for another quantity. */
const COUNT =
  /(?<![\p{L}\d])(?:월|연|하루|(?:\d+|한|두|세|네|다섯|열) ?[가-힣a-z]{1,3}?)(?:당|에|은|는)? ?$/iu;

/** Moves a price card to the scene that names the product, unless the card's own line says the price. */
export function movePriceCard(scenes: ScratchScene[]): void {
  for (const scene of scenes) {
    if (scene.card?.kind !== 'price') continue;
    const { label } = scene.card;
    const words = withoutAmounts(label)
      .split(/\s+/)
      .filter((word) => word.length >= 2);
    const names = ({ text }: ScratchScene) => words.some((word) => text.includes(word));
    const says = ({ text }: ScratchScene) => pricesIn(text).some(({ value }) => value === priceOf(label));
    if (names(scene) || says(scene)) continue;
    const named = scenes.filter((other) => !other.card && names(other));
    const home = named.find(says) ?? named[0];
    if (!home) continue;
    home.card = scene.card;
    delete scene.card;
  }
}

const amountText = (text: string, { start, end }: Amount) => text.slice(start, end).replaceAll(' ', '');

const labelFor = (text: string, price: Amount) =>
  (COUNT.exec(text.slice(0, price.start))?.[0] ?? '') + amountText(text, price);

/** Returns the only price that a line asks for. With several, the text doesn't tell which one is meant. */
function askedPrice(text: string): Amount | undefined {
  const asked = pricesIn(text).filter(
    (price) => isAsked(text, price) && !OTHER_COST.test(text.slice(0, price.start)),
  );
  return priceCutIn(text)?.sale ?? (asked.length === 1 ? asked[0] : undefined);
}

/**
 * Finds the scene that lacks a price card, and the card's label. The price that the user typed is preferred if the
 * script says it, then the script's own offer.
 */
function missingPriceCard(
  { template, scenes }: PagePlan,
  { price, sale = price }: ProductFacts = {},
): { at: number; label: string } | null {
  if (templateOf(template)?.motion !== 'price-tag' || scenes.some(({ card }) => card?.kind === 'price'))
    return null;
  const told = scenes.map(({ text, role }) => {
    if (sale) return pricesIn(text).find(({ value }) => value === sale);
    return role === 'offer' ? askedPrice(text) : undefined;
  });
  const at = told.findIndex(Boolean);
  return at < 0 ? null : { at, label: labelFor(scenes[at]!.text, told[at]!) };
}

export function addPriceCard(plan: PagePlan, product?: ProductFacts): PagePlan {
  const missing = missingPriceCard(plan, product);
  if (!missing) return plan;
  const { at, label } = missing;
  return {
    ...plan,
    scenes: plan.scenes.with(at, { ...plan.scenes[at]!, card: { kind: 'price', label } }),
  };
}

/** Returns the price that replaced the original one after the user edited the line. */
function correctedPrice(first: string, value: number | null, text: string): Amount | undefined {
  const [old, now] = [pricesIn(first), pricesIn(text)];
  const at = old.findIndex((price) => price.value === value);
  const [was, is] = [old[at], now[at]];
  const isSamePlace = was && is && old.length === now.length && (isAsked(text, is) || !isAsked(first, was));
  return isSamePlace ? is : askedPrice(text);
}

/**
 * Replaces the line of a scene. The price card follows when the user corrects the price there. Lines change letter by
 * letter while typing, so the card is always made from the original line: 5,000원 may go on as 5,000원 쿠폰.
 */
export function withLine(scene: ScratchScene, text: string): ScratchScene {
  const { card, first = { text: scene.text, label: card?.label ?? '' } } = scene;
  const [shown, ...others] = pricesIn(first.label);
  if (card?.kind !== 'price' || !shown || others.length > 0) return { ...scene, text };
  const price = correctedPrice(first.text, shown.value, text);
  const { start, end } = shown;
  const label =
    price && price.value !== shown.value
      ? `${first.label.slice(0, start)}${amountText(text, price)}${first.label.slice(end)}`
      : first.label;
  return { ...scene, text, first, card: { ...card, label } };
}
