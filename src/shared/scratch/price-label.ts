/** Reads what a price card's label says when that is sure. Any other label is shown as it is written. */
import type { PlanScene } from './plan.ts';
import { priceOf, pricesIn } from './prices.ts';

export interface PriceLabel {
  /** What costs that. Empty when the label is only a price. */
  name: string;
  price: string;
  /** The price before a cut, as in 텀블러 39,000원 → 19,900원. */
  old?: string;
  value: number;
}

const ARROW = /^ ?(?:→|➔|➜|➡|⇒|▶|->|=>)\ufe0f? ?$/u;
/** 9,900원부터, but not 만 원짜리 양말 or 5,000원 쿠폰. */
const LAST = /^(?:부터|~)?$/;

/** Null for a label that says more than one thing's price or its cut. */
export function priceLabelOf(label: string): PriceLabel | null {
  const [first, last = first, more] = pricesIn(label);
  if (!first || !last || more || !LAST.test(label.slice(last.end).trim())) return null;
  const isCut = last.value < first.value && ARROW.test(label.slice(first.end, last.start));
  if (last !== first && !isCut) return null;
  const name = label.slice(0, first.start).trim();
  if (/[~∼–→>-]$/.test(name)) return null;
  const old = isCut ? label.slice(first.start, first.end) : undefined;
  return { name, price: label.slice(last.start).trim(), value: last.value, old };
}

/**
 * Whether a scene's card may show its price. Without a name, it may be the old price or another thing's, when the line goes on
 * to a further one. The price that the user has typed is always right.
 */
export function isSurePrice({ text, card }: Pick<PlanScene, 'text' | 'card'>): boolean {
  const label = card?.kind === 'price' && !card.isTyped ? priceLabelOf(card.label) : null;
  const isAlone = label && !label.name && !label.old;
  return !isAlone || (pricesIn(text).at(-1)?.value ?? label.value) === label.value;
}

export const askedOn = (label: string): number | null => priceLabelOf(label)?.value ?? priceOf(label);
