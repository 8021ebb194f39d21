import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Caption, Project } from '#shared/project/project-types.ts';
import { pricesIn } from '#shared/scratch/prices.ts';

/**
 * Corrects the price cards along with the line that says their price, or the film would show two prices at once. A price
 * that another line says as well stays, because the card may belong to that line.
 */
export function priceCardCommands(
  { clips }: Project,
  clipId: string,
  { captionId, text: said }: Caption,
  text: string,
): EditCommand[] {
  const clip = clips.find(({ id }) => id === clipId);
  const [was, is] = [pricesIn(said), pricesIn(text)];
  if (!clip || was.length !== is.length) return [];
  const others = clip.segments.flatMap(({ captions }) =>
    captions.flatMap((line) => (line.captionId === captionId ? [] : pricesIn(line.text))),
  );
  const corrected = new Map(
    was.flatMap(({ value }, at) => {
      const { start, end, value: now } = is[at]!;
      const isOurs = now !== value && !others.some((other) => other.value === value);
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
