/** A motion layer's events. Every edit of a clip writes its whole document, so those of unchanged layers are kept. */

import { escapeAssText, formatAssTime } from '#ass/ass-text.ts';
import type { Box } from '#geometry/crop-framing.ts';
import type { MotionOptions } from '#motion/kit/motion-kit.ts';
import { motionBoxOf } from '#motion/motion-box.ts';
import { type MotionEvents, motionEvents } from '#motion/motion-graphics.ts';
import { MAX_LAYERS, type MotionLayer } from '#shared/project/project-types.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';

type DrawnMotion = Readonly<MotionEvents> & { box(): Box | null };

const MOST_KEPT = 3 * MAX_LAYERS;
/** Its width tells one measure from another. */
const MEASURED = '가나 Ab1';

/** The one used last comes last. */
const kept = new Map<string, DrawnMotion>();

function draw(
  layer: MotionLayer,
  playRes: PlayRes,
  family: string,
  measure: MotionOptions['measure'],
): DrawnMotion {
  const drawn = motionEvents(layer, {
    playResX: playRes.x,
    playResY: playRes.y,
    family,
    measure,
    escapeAssText,
    formatTime: formatAssTime,
  });
  let box: Box | null | undefined;
  return { ...drawn, box: () => (box ??= motionBoxOf(drawn.events, playRes)) };
}

export const drawnMotion: typeof draw = (layer, playRes, family, measure) => {
  const key = JSON.stringify([layer, playRes, family, measure?.(MEASURED, 100)]);
  const drawn = kept.get(key) ?? draw(layer, playRes, family, measure);
  kept.delete(key);
  kept.set(key, drawn);
  if (kept.size > MOST_KEPT) kept.delete(kept.keys().next().value!);
  return drawn;
};
