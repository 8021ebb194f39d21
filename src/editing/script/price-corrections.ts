import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Caption, Project } from '#shared/project/project-types.ts';
import { type Amount, pricesIn } from '#shared/scratch/prices.ts';
import { OTHER_COST } from '../scratch/plan/price-cards.ts';

/** The prices of a line, each with the word before it, which tells what it is for. */
const toldPrices = (line: string) =>
  pricesIn(line).map((price, at, all) => {
    const before = line.slice(all[at - 1]?.end ?? 0, price.start).trim();
    return { ...price, lead: before.split(' ').at(-1)! };
  });

const says = (prices: readonly Amount[], { value }: Amount) => prices.some((price) => price.value === value);

/**
 * Corrects the price cards along with the line that says their price, or the film would show two prices at once. A price
 * that another line says as well stays, because the card may belong to that line. Where other words stand before a price
 * now, the line may tell the same prices in another order, or what something else costs, such as the delivery.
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
      const isCorrection =
        now.lead === price.lead || !(says(is, price) || says(was, now) || OTHER_COST.test(now.lead));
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
