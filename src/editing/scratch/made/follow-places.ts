import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Layer, Project } from '#shared/project/project-types.ts';
import { saysPrice } from '#shared/scratch/prices.ts';
import { hasSameCuts } from '../../layers/follow-cuts.ts';
import { figuresIn, isCorrected, isOutOfDate, labelAfterEdit, saidIn } from '../../script/figures.ts';
import { sceneLine } from './film-lines.ts';
import { isOfPrice, isPlaceOf } from './template-motion.ts';

/** The number before a name that stands in the same text: 2. and 5위. */
const NUMBERED = /^(\d+(?:\.|위)\s)(.+)$/su;

/** Returns the number and the name on a card. */
function partsOf(layer: Layer): readonly string[] {
  if (layer.kind === 'motion') return layer.lines;
  return (layer.kind === 'text' && NUMBERED.exec(layer.text)?.slice(1)) || [];
}

function placesIn(was: Clip, clip: Clip, { source }: Project): EditCommand[] {
  return source!.scratch!.scenes.flatMap((scene, at): EditCommand[] => {
    const layer = clip.design.layers?.find(isPlaceOf(at));
    // What already follows a quoted line isn't corrected twice.
    if (!layer || !was.design.layers?.includes(layer)) return [];
    const [before, now] = [sceneLine(was, scene), sceneLine(clip, scene)];
    const [number = '', name = ''] = partsOf(layer);
    const place = { clipId: clip.id, layerId: layer.id };
    if (!before || !now || before === now) return [];
    const next = labelAfterEdit(name, { before, text: now });
    if (!next)
      return isOutOfDate(name, saidIn([before]), saidIn([now])) ? [{ type: 'remove-layer', ...place }] : [];
    const patch = layer.kind === 'motion' ? { lines: [number, next] } : { text: number + next };
    return next === name ? [] : [{ type: 'update-layer', ...place, patch }];
  });
}

/** Takes a price card away when its line names another price and doesn't tell whether it is for the same. */
function oldPricesIn(was: Clip, clip: Clip, { source }: Project): EditCommand[] {
  const own = (clip.design.layers ?? []).filter(isOfPrice);
  // The old price comes first where the card turns to the new one.
  const card = own.findLast((layer) => layer.kind === 'motion');
  const price = card?.kind === 'motion' && figuresIn(card.lines[0] ?? '')[0]?.key;
  if (!price) return [];
  const lines = source!.scratch!.scenes.map((scene) => {
    const [before, text] = [sceneLine(was, scene), sceneLine(clip, scene)];
    const [old, now] = [before, text].map(
      (line) => figuresIn(line).filter(({ key }) => key === price).length,
    );
    return { before, text, old: old!, now: now! };
  });
  const isOld = lines.some(({ text, old }) => old > 0 && saysPrice(text));
  // Of two equal prices in a line, the corrected one may be the card's.
  const isSaid = lines.some(
    ({ before, text, old, now }) => now > 0 && (now >= old || !isCorrected(before, text)),
  );
  return isOld && !isSaid
    ? own.map(({ id: layerId }) => ({ type: 'remove-layer', clipId: clip.id, layerId }))
    : [];
}

/**
 * Corrects the card of a step or a place along with its line. A card of other words stays, unless it has a number that the
 * line no longer gives. A line that only lost words because its cut was trimmed isn't corrected, and gets them back with it.
 */
export function followPlaces(before: Project, after: Project): EditCommand[] {
  if (!after.source?.scratch || before.clips === after.clips) return [];
  return after.clips.flatMap((clip) => {
    const was = before.clips.find(({ id }) => id === clip.id);
    if (!was || was.segments === clip.segments || !hasSameCuts(was, clip)) return [];
    return [...placesIn(was, clip, after), ...oldPricesIn(was, clip, after)];
  });
}
