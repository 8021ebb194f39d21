import { geometryFor } from '#geometry/render-geometry.ts';
import { clamp } from '#shared/numbers.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Project } from '#shared/project/project-types.ts';
import { matesOf } from './template-motion.ts';

/** The largest distance that a film's own name has from its price, in pixels. */
const MOST_APART = 320;

/**
 * Keeps the name of a product with its price when that moves or the frame changes. Their places are shares of the frame's
 * height, but their letters keep their size, so the name would lie on the price in a lower frame. A name that the user has
 * moved away from its price stays where it is.
 */
export function followFrame(before: Project, after: Project): EditCommand[] {
  if (!after.source?.scratch || before.clips === after.clips) return [];
  return after.clips.flatMap(({ id: clipId, design }): EditCommand[] => {
    const was = before.clips.find(({ id }) => id === clipId)?.design;
    if (!was?.layers || !design.layers || was === design) return [];
    const [oldHeight, height] = [was, design].map(({ aspect }) => geometryFor(aspect).playRes.y) as [
      number,
      number,
    ];
    return design.layers.flatMap((price): EditCommand[] => {
      const old = was.layers!.find(({ id }) => id === price.id);
      if (!old || (oldHeight === height && old.x === price.x && old.y === price.y)) return [];
      return matesOf(price, design.layers).flatMap((mate) => {
        const apart = (mate.y - old.y) * oldHeight;
        if (mate.x !== old.x || Math.abs(apart) > MOST_APART) return [];
        const patch = { x: price.x, y: clamp(price.y + apart / height, 0, 1) };
        return [{ type: 'update-layer', clipId, layerId: mate.id, patch }];
      });
    });
  });
}
