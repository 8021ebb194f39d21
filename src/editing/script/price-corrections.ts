import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Caption, Project } from '#shared/project/project-types.ts';
import { pricesIn } from '#shared/scratch/prices.ts';

/** The prices of a line, each with the word before it, which tells what it is for. */
const toldPrices = (line: string) =>
  pricesIn(line).map((price, at, all) => {
    const before = line.slice(all[at - 1]?.end ?? 0, price.start).trim();
    return { ...price, lead: before.split(' ').at(-1) };
  });

/**
 * Corrects the price cards along with the line that says their price, or the film would show two prices at once. A price
 * that another line says as well stays, because the card may belong to that line. So does one whose place in the line
 * was taken by the price of something else, such as the delivery, or by the price before the sale.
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
    was.flatMap(({ value, lead }, at) => {
      const { start, end, value: now, lead: leadNow } = is[at]!;
      const isOurs = now !== value && leadNow === lead && !others.some((other) => other.value === value);
      return isOurs ? [[value, text.slice(start, end).replaceAll(' ', '')] as const] : [];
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
