// Writes texts that were edited elsewhere, in a list or by a translation, back into their layers.
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { same } from '#shared/project/fields.ts';
import type { Clip } from '#shared/project/project-types.ts';

/** A line break, and the marks that part the cells of a motion's line. */
const GLUE = /(\s*[\n|]\s*| · )/;

/** Entries are called `layer:ID:LINE`, or `layer:ID:LINE:PIECE` where a line has several pieces. */
export function textEditCommands(
  clip: Clip,
  entries: readonly { id: string; text: string }[],
): EditCommand[] {
  const edited = new Map(
    entries.flatMap(({ id, text }) => (text.trim() ? [[id, text.trim()] as const] : [])),
  );
  const rewritten = (key: string, text: string) => {
    const parts = text.split(GLUE);
    if (parts.length === 1) return edited.get(key) ?? text;
    const next = parts.map((part, place) =>
      place % 2 === 1 || !part ? part : edited.get(`${key}:${place / 2}`),
    );
    return next.includes(undefined) ? text : next.join('');
  };
  return (clip.design.layers ?? []).flatMap((layer) => {
    const before = layer.kind === 'text' ? [layer.text] : layer.kind === 'motion' ? layer.lines : [];
    const lines = before.map((line, place) => rewritten(`layer:${layer.id}:${place}`, line));
    if (same(lines, before)) return [];
    const patch = layer.kind === 'text' ? { text: lines[0] } : { lines };
    return { type: 'update-layer', clipId: clip.id, layerId: layer.id, patch };
  });
}
