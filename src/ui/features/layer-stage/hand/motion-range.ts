// Limits how far an animation can be moved. The animation engine is loaded only when the stage shows an animation.
import { geometryFor } from '#geometry/render-geometry.ts';
import type { AnchorRange, motionRange } from '#motion/motion-size.ts';
import type { Clip, Layer } from '#shared/project/project-types.ts';
import { reportFailure } from '#ui/places/report-failure.ts';

let measure: typeof motionRange | undefined;
let last: { key: string; range: AnchorRange } | undefined;

export function prepareMotionRanges(): void {
  import('#motion/motion-size.ts').then(
    (engine) => {
      measure = engine.motionRange;
    },
    (error) => reportFailure('motion ranges', error),
  );
}

/** Undefined for a layer that can be moved anywhere. */
export function anchorRangeOf(layer: Layer, { design: { aspect } }: Clip): AnchorRange | undefined {
  if (layer.kind !== 'motion' || !measure) return undefined;
  const key = JSON.stringify([{ ...layer, x: 0, y: 0 }, aspect]);
  if (last?.key !== key) last = { key, range: measure(layer, geometryFor(aspect).renderSize) };
  return last.range;
}
