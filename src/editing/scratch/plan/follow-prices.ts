/** Lets a script follow prices that the user has corrected in its material. A new script would cost the whole film again. */
import { plainText } from '#shared/letters.ts';
import { same } from '#shared/project/checks/fields.ts';
import { pricesIn, replacePrices, wonText } from '#shared/scratch/prices.ts';
import type { ScratchPlanRequest } from '../asking/plan-request.ts';
import { setSceneLine } from './plan-edits.ts';
import type { ScratchPlanned } from './planned.ts';

type Material = ScratchPlanRequest['input'];
/** The new price by the old one. */
type Corrected = ReadonlyMap<number, number>;

/** Everything that matters but the prices. */
const withoutPrices = ({ text = '', product = {}, link, ...others }: Material) => {
  const { price: _, sale: __, ...facts } = product;
  // What a page says is the same under each of its addresses.
  const page = link && [link.title, plainText(link.text)];
  return { ...others, page, facts, text: plainText(replacePrices(text, () => '#')) };
};

const pricesOf = ({ text = '', product }: Material) => [
  product?.price,
  product?.sale,
  ...pricesIn(text).map(({ value }) => value),
];

/** Whether a script says no price that isn't in the material, such as one that its user has typed into a line. */
export function saysOnlyPricesOf(now: Material, { plan: { title, hook, scenes } }: ScratchPlanned): boolean {
  const told = [title, hook, ...scenes.flatMap(({ text, card }) => [text, card?.label ?? ''])].join('\n');
  return pricesIn(told).every(({ value }) => pricesOf(now).includes(value));
}

/** Returns the prices that were corrected, or null when something else has changed as well. */
export function correctedPrices(before: Material, now: Material): Corrected | null {
  if (!same(withoutPrices(before), withoutPrices(now))) return null;
  const corrected = new Map<number, number>();
  const current = pricesOf(now);
  for (const [at, old] of pricesOf(before).entries()) {
    const own = current[at];
    if (old === own) continue;
    // One that was added or taken out is no correction, nor is one that became two.
    if (!old || !own || (corrected.get(old) ?? own) !== own) return null;
    corrected.set(old, own);
  }
  return corrected;
}

/** Returns the same script if it says none of these prices. */
export function withPrices(planned: ScratchPlanned, corrected: Corrected): ScratchPlanned {
  const follow = (text: string) =>
    replacePrices(text, (price) => {
      const own = corrected.get(price);
      return own === undefined ? own : wonText(own);
    });
  const { title, hook, scenes } = planned.plan;
  const [ownTitle, ownHook] = [follow(title), follow(hook)];
  const titled =
    ownTitle === title && ownHook === hook
      ? planned
      : { ...planned, plan: { ...planned.plan, title: ownTitle, hook: ownHook } };
  return scenes.reduce((known, { text, card }, at) => {
    const edited = follow(text) === text ? known : setSceneLine(known, at, follow(text));
    // A price can stand on the card alone.
    const label = edited.plan.scenes[at]!.card?.label ?? '';
    if (!card || follow(label) === label) return edited;
    const labelled = { ...edited.plan.scenes[at]!, card: { ...card, label: follow(label) } };
    return { ...edited, plan: { ...edited.plan, scenes: edited.plan.scenes.with(at, labelled) } };
  }, titled);
}
