// Finds the scene on which the price card should stand. A script names many amounts, and most of them aren't the
// product's price.
import { askedOn, priceLabelOf } from '#shared/scratch/price-label.ts';
import { pricesIn, wonText } from '#shared/scratch/prices.ts';
import { isCorrected, isOutOfDate, labelAfterEdit, saidIn } from '../../script/figures.ts';
import type { ProductFacts } from '../asking/input.ts';
import { templateOf } from '../ko-templates.ts';
import { firstLineOf } from './first-lines.ts';
import { LIMITS, type PagePlan, type ScratchScene } from './planned.ts';

/** Moves a price card to the scene that names the product, unless the card's own line says the price. */
export function movePriceCard(scenes: ScratchScene[]): void {
  for (const scene of scenes) {
    if (scene.card?.kind !== 'price') continue;
    const { label } = scene.card;
    const words =
      priceLabelOf(label)
        ?.name.split(' ')
        .filter((word) => word.length >= 2) ?? [];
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

/**
 * Lets the price card say what the user has typed, where the script shows or says that price, or else where it has another one
 * or its offer.
 */
export function addPriceCard(plan: PagePlan, { price, sale = price }: ProductFacts = {}): PagePlan {
  const { template, scenes } = plan;
  if (!sale || templateOf(template)?.motion !== 'price-tag') return plan;
  const isPriced = ({ card }: ScratchScene) => card?.kind === 'price';
  const shows = ({ card }: ScratchScene) => card?.kind === 'price' && askedOn(card.label) === sale;
  const says = ({ text }: ScratchScene) => pricesIn(text).some(({ value }) => value === sale);
  const isOffer = ({ role }: ScratchScene) => role === 'offer';
  const places = [shows, says, isPriced, isOffer].map((each) => scenes.findIndex(each));
  const at = places.find((place) => place >= 0) ?? scenes.length - 1;
  const told = priceLabelOf(scenes[at]!.card?.label ?? '');
  const name = told?.value === sale ? told.name : '';
  const typed = price && price > sale ? `${wonText(price)} → ${wonText(sale)}` : wonText(sale);
  const named = `${name} ${typed}`.trim();
  const label = named.length > LIMITS.label ? typed : named;
  const card = { kind: 'price', label, isTyped: true };
  return { ...plan, scenes: scenes.with(at, { ...scenes[at]!, card }) };
}

/**
 * Replaces the line of a scene, and the words on its card with those that the line says now. Lines change letter by letter
 * while typing, so the card is always made from the script's own line: 5,000원 may go on as 5,000원 쿠폰.
 */
export function withLine(scene: ScratchScene, text: string, source = firstLineOf(scene)): ScratchScene {
  const { card: _card, ...rest } = scene;
  const edited = { ...rest, text, first: firstLineOf(scene) };
  const { kind, isTyped } = source;
  // The figure that was corrected is another one than the typed price, such as the price of the delivery.
  const isOther =
    isTyped && isCorrected(source.text, text) && !isOutOfDate(source.label, saidIn([source.text]));
  const label = isOther ? source.label : labelAfterEdit(source.label, { before: source.text, text });
  return kind ? { ...edited, card: { kind, label, isTyped } } : edited;
}
