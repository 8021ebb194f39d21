/** Computes what a built stage shows at a moment, without a page. */
import { clamp } from '#shared/numbers.ts';
import { STAGE_FPS } from '../plan/stage-plan.ts';
import type { Drawing, NodeSpec } from '../stage-nodes.ts';
import { tracksOf, type Values, valuesOf } from './tween-values.ts';

interface NodeState {
  values: Values;
  /** Address of the picture. */
  src?: string;
}

/** The visible nodes, with parents first. Nodes inside a hidden or fully transparent one are left out. */
export type Moment = Map<NodeSpec, NodeState>;

export function pictureAt({ src, frames }: NodeSpec, t: number): string | undefined {
  if (!frames) return src;
  // Times are rounded to microseconds, so the time of a frame may lie slightly before it.
  const number = clamp(Math.floor((t - frames.start) * STAGE_FPS + 0.001) + 1, 1, frames.count);
  return frames.pattern.replace(/%04d(?!.*%04d)/, String(number).padStart(4, '0'));
}

export function createMoments({ nodes, tweens }: Drawing) {
  const tracks = tracksOf(tweens);

  function at(t: number): Moment {
    const moment: Moment = new Map();
    function visit(node: NodeSpec): void {
      const values = valuesOf(tracks.get(node.key), t);
      if (values.visible === 0 || (values.opacity ?? node.style.opacity) === 0) return;
      moment.set(node, { values, src: pictureAt(node, t) });
      node.children?.forEach(visit);
    }
    nodes.forEach(visit);
    return moment;
  }

  const textAt = (t: number) => JSON.stringify(Array.from(at(t), ([{ key }, state]) => [key, state]));
  const scenes = nodes
    .filter(({ cls }) => cls === 'scene')
    .map((node) => ({
      node,
      start:
        tracks
          .get(node.key)
          ?.get('visible')
          ?.find(({ to }) => to === 1)?.at ?? 0,
    }));

  return {
    at,
    /** Whether two moments show the same frame. */
    areEqual: (one: number, other: number) => textAt(one) === textAt(other),
    /** Returns the first scene that begins after `t`. */
    nextScene: (t: number) => scenes.find(({ start }) => start > t)?.node,
  };
}
