import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Caption, Project } from '#shared/project/project-types.ts';
import { isAsked } from '#shared/scratch/price-cut.ts';
import { type Amount, countBefore, pricesIn } from '#shared/scratch/prices.ts';
import { OTHER_COST } from '../scratch/plan/price-cards.ts';

/** The prices of a line, each with the word and the quantity before it, which tell what it is for. */
const toldPrices = (line: string) =>
  pricesIn(line).map((price, at, all) => {
    const before = line.slice(all[at - 1]?.end ?? 0, price.start).trim();
    return { ...price, lead: before.split(' ').at(-1)!, count: countBefore(before) };
  });

const says = (prices: readonly Amount[], { value }: Amount) => prices.some((price) => price.value === value);

/**
 * Corrects the price cards along with the line that says their price, or the film would show two prices at once. A price
 * that another line says as well stays, because the card may belong to that line. Where other words stand before a price
 * now, the line may tell the same prices in another order, a discount, or what another quantity or the delivery costs.
 */
export function priceCardCommands(
  { clips }: Project,
  clipId: string,
  { captionId, text: said }: Caption,
  text: string,
): EditCommand[] {
  const clip = clips.find(({ id }) => id === clipId);
  const [was, is] = [toldPrices(said), toldPrices(text)];
  if (!clip || was.length !== is.length) return [];
  const others = clip.segments.flatMap(({ captions }) =>
    captions.flatMap((line) => (line.captionId === captionId ? [] : pricesIn(line.text))),
  );
  const corrected = new Map(
    was.flatMap((price, at) => {
      const now = is[at]!;
      const isSameThing = isAsked(text, now) && now.count === price.count && !OTHER_COST.test(now.lead);
      const isCorrection = now.lead === price.lead || (isSameThing && !says(is, price) && !says(was, now));
      const isOurs = now.value !== price.value && isCorrection && !says(others, price);
      return isOurs ? [[price.value, text.slice(now.start, now.end).replaceAll(' ', '')] as const] : [];
    }),
  );
  if (corrected.size === 0) return [];
  return (clip.design.layers ?? []).flatMap((layer): EditCommand[] => {
    if (layer.kind !== 'motion' || layer.template !== 'price-tag') return [];
    const lines = layer.lines.map((line) =>
      pricesIn(line).reduceRight(
        (words, { value, start, end }) =>
          words.slice(0, start) + (corrected.get(value) ?? words.slice(start, end)) + words.slice(end),
        line,
      ),
    );
    if (lines.every((line, at) => line === layer.lines[at])) return [];
    return [{ type: 'update-layer', clipId, layerId: layer.id, patch: { lines } }];
  });
}
