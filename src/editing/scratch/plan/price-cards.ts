// Finds the scene on which the price card should stand. A script names many amounts, and most of them aren't the
// product's price.
import { askedOn, isAsked, labelCutIn, priceCutIn } from '#shared/scratch/price-cut.ts';
import { type Amount, countBefore, pricesIn, withoutAmounts } from '#shared/scratch/prices.ts';
import type { ProductFacts } from '../asking/input.ts';
import { templateOf } from '../ko-templates.ts';
import { labelAfterEdit } from './card-words.ts';
import { type FirstLine, firstLineOf } from './first-lines.ts';
import type { PagePlan, ScratchScene } from './planned.ts';

/** Words before an amount that isn't the price itself: 배송비, 적립금, 커피값, 이벤트로. */
export const OTHER_COST = /(?:(?:비|(?<![지요])금|료|값|쿠폰|포인트)[은는이가만도]?|(?<!가)로) ?$/;
/** Moves a price card to the scene that names the product, unless the card's own line says the price. */
export function movePriceCard(scenes: ScratchScene[]): void {
  for (const scene of scenes) {
    if (scene.card?.kind !== 'price') continue;
    const { label } = scene.card;
    const words = withoutAmounts(label)
      .split(/\s+/)
      .filter((word) => word.length >= 2);
    const names = ({ text }: ScratchScene) => words.some((word) => text.includes(word));
    const says = ({ text }: ScratchScene) => pricesIn(text).some(({ value }) => value === askedOn(label));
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
  `${countBefore(text.slice(0, price.start))} ${amountText(text, price)}`.trim();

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

/** Returns the price in the edited line that stands where the first line said `value`. */
function priceNow(first: string, value: number, text: string): Amount | undefined {
  const [old, now] = [pricesIn(first), pricesIn(text)];
  const same = now.find((price) => price.value === value);
  if (same) return same;
  const at = old.findIndex((price) => price.value === value);
  const [was, is] = [old[at], now[at]];
  const isSamePlace = was && is && old.length === now.length && (isAsked(text, is) || !isAsked(first, was));
  return isSamePlace ? is : askedPrice(text);
}

/**
 * Returns the label for an edited line, or an empty one when the line no longer says what the label says. A price that
 * only stood on the label stays until the line names another one.
 */
function labelNow({ text: first, label }: FirstLine, text: string): string {
  if (text === first) return label;
  const shown = pricesIn(label);
  const wasSaid = ({ value }: Amount) => pricesIn(first).some((price) => price.value === value);
  if (!shown.some(wasSaid) && !askedPrice(text)) return label;

  const cut = labelCutIn(label);
  const [asked, now] = [cut?.sale ?? shown[0]!, priceCutIn(text)];
  const found = shown.map((price) => {
    if (cut && now) return price === shown.find(({ start }) => start === asked.start) ? now.sale : now.old;
    // The old price often stands only on the card.
    return wasSaid(price) || !shown.some(wasSaid) ? priceNow(first, price.value, text) : price;
  });
  if (found.includes(undefined) || new Set(found.map((price) => price!.value)).size < shown.length) return '';
  const [old, sale] = [cut?.old, cut?.sale].map(
    (each) => found[shown.findIndex(({ start }) => start === each?.start)]?.value,
  );
  if (old !== undefined && sale !== undefined && sale >= old) return '';

  if (shown.every(({ value }, index) => value === found[index]!.value)) return label;
  const names =
    withoutAmounts(label)
      .match(/\p{L}{2,}/gu)
      ?.filter((word) => first.includes(word)) ?? [];
  // Another thing's price isn't a correction.
  if (names.length > 0 && !names.some((word) => text.includes(word))) return '';

  const relabelled = shown.reduceRight((words, { value, start, end }, index) => {
    const price = found[index]!;
    if (price.value === value) return words;
    const before = words.slice(0, start);
    const [was, is] = [countBefore(before), countBefore(text.slice(0, price.start))];
    const named = was ? before.slice(0, before.lastIndexOf(was)) : before;
    return `${named}${is && `${is} `}${amountText(text, price)}${words.slice(end)}`;
  }, label);
  // A discount in per cent was that of the old prices.
  return relabelled.replace(/ *[([]?\d+ ?% ?(?:할인|↓|off)?[)\]]?/gi, '');
}

/**
 * Replaces the line of a scene, and the words on its card with those that the line says now. Lines change letter by letter
 * while typing, so the card is always made from the script's own line: 5,000원 may go on as 5,000원 쿠폰.
 */
export function withLine(scene: ScratchScene, text: string, source = firstLineOf(scene)): ScratchScene {
  const { card: _card, ...rest } = scene;
  const edited = { ...rest, text, first: firstLineOf(scene) };
  const { kind } = source;
  if (!kind) return edited;
  const hasPrice = kind === 'price' && pricesIn(source.label).length > 0;
  const label = hasPrice ? labelNow(source, text) : labelAfterEdit(source.label, source.text, text);
  return { ...edited, card: { kind, label } };
}
