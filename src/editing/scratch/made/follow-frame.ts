import { geometryFor } from '#geometry/render-geometry.ts';
import { clamp } from '#shared/numbers.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Project } from '#shared/project/project-types.ts';
import { nameIdOf } from './template-motion.ts';

/** The largest distance that a film's own name has from its price, in pixels. */
const MOST_APART = 320;

/**
 * Keeps the name of a product above its price when the frame changes. Their places are shares of the frame's height, but
 * their letters keep their size, so the name would lie on the price in a lower frame. A name that the user has moved away
 * from its price stays where it is.
 */
export function followFrame(before: Project, after: Project): EditCommand[] {
  if (!after.source?.scratch || before.clips === after.clips) return [];
  return after.clips.flatMap(({ id: clipId, design }): EditCommand[] => {
    const was = before.clips.find(({ id }) => id === clipId);
    if (!was || was.design.aspect === design.aspect) return [];
    const [old, own] = [was.design, design].map(({ aspect }) => geometryFor(aspect).playRes.y) as [
      number,
      number,
    ];
    const layers = design.layers ?? [];
    return layers.flatMap((price): EditCommand[] => {
      const name = layers.find(({ id }) => id === nameIdOf(price.id));
      if (!name || name.x !== price.x || Math.abs(name.y - price.y) * old > MOST_APART) return [];
      const y = clamp(price.y + ((name.y - price.y) * old) / own, 0, 1);
      return [{ type: 'update-layer', clipId, layerId: name.id, patch: { y } }];
    });
  });
}
