import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Layer, Project } from '#shared/project/project-types.ts';
import { labelAfterEdit } from '../plan/card-words.ts';
import { sceneLine } from './film-lines.ts';
import { isPlaceOf } from './template-motion.ts';

/** The number before a name that stands in the same text: 2. and 5위. */
const NUMBERED = /^(\d+(?:\.|위)\s)(.+)$/su;

type Patch = Extract<EditCommand, { type: 'update-layer' }>['patch'];

function corrected(layer: Layer, rename: (name: string) => string): Patch | null {
  if (layer.kind === 'motion') {
    const [number = '', name = ''] = layer.lines;
    const next = rename(name);
    return next && next !== name ? { lines: [number, next] } : null;
  }
  const [, number = '', name = ''] = (layer.kind === 'text' && NUMBERED.exec(layer.text)) || [];
  const next = rename(name);
  return next && next !== name ? { text: number + next } : null;
}

function placesIn(was: Clip, clip: Clip, { source }: Project): EditCommand[] {
  return source!.scratch!.scenes.flatMap((scene, at) => {
    const layer = clip.design.layers?.find(isPlaceOf(at));
    // What already follows a quoted line isn't corrected twice.
    if (!layer || !was.design.layers?.includes(layer)) return [];
    const [before, now] = [sceneLine(was, scene), sceneLine(clip, scene)];
    const patch =
      before && now && before !== now && corrected(layer, (name) => labelAfterEdit(name, before, now));
    return patch ? [{ type: 'update-layer', clipId: clip.id, layerId: layer.id, patch }] : [];
  });
}

/** Corrects the card of a step or a place along with its line. A card of other words stays. */
export function followPlaces(before: Project, after: Project): EditCommand[] {
  if (!after.source?.scratch || before.clips === after.clips) return [];
  return after.clips.flatMap((clip) => {
    const was = before.clips.find(({ id }) => id === clip.id);
    return was && was.segments !== clip.segments ? placesIn(was, clip, after) : [];
  });
}
