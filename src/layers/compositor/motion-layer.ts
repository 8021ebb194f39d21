/**
 * The subtitle events of an animation layer. Every edit writes the clip's whole document again, so the events of
 * unchanged layers are cached.
 */

import { escapeAssText, formatAssTime } from '#ass/ass-text.ts';
import type { Box } from '#geometry/crop-framing.ts';
import type { MotionOptions } from '#motion/kit/motion-kit.ts';
import { motionBoxOf } from '#motion/motion-box.ts';
import { type MotionEvents, motionEvents } from '#motion/motion-graphics.ts';
import { MAX_LAYERS, type MotionLayer } from '#shared/project/project-types.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';

type DrawnMotion = Readonly<MotionEvents> & { box(): Box | null };

const MOST_KEPT = 3 * MAX_LAYERS;
/** A sample text whose width distinguishes one font from another. */
const MEASURED = '가나 Ab1';

/** The most recently used entry is at the end. */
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
