// How far a motion can be moved. The engine that knows it is loaded only when a motion is on the stage.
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

/** Undefined for a layer that may go anywhere. */
export function anchorRangeOf(layer: Layer, { design: { aspect } }: Clip): AnchorRange | undefined {
  if (layer.kind !== 'motion' || !measure) return undefined;
  const key = JSON.stringify([{ ...layer, x: 0, y: 0 }, aspect]);
  if (last?.key !== key) last = { key, range: measure(layer, geometryFor(aspect).renderSize) };
  return last.range;
}
