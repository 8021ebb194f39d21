import { escapeAssText, formatAssTime } from '#ass/ass-text.ts';
import type { Size } from '#shared/render/render-types.ts';
import { WHOLE } from './catalogue.ts';
import { motionDefaultPlace } from './default-place.ts';
import type { MotionSpec } from './kit/motion-kit.ts';
import { motionBoxOf } from './motion-box.ts';
import { motionEvents } from './motion-graphics.ts';

/** How large a motion is drawn on a frame of this shape, in shares of it; at its default place unless it names one. */
export function motionSize(spec: MotionSpec & { template: string }, { width, height }: Size): Size {
  if (WHOLE.includes(spec.template)) return { width: 1, height: 1 };
  const scale = 1080 / Math.min(width, height);
  const frame = { x: width * scale, y: height * scale };
  const { events } = motionEvents(
    { from: 0, to: 3, ...motionDefaultPlace(spec.template), ...spec },
    { playResX: frame.x, playResY: frame.y, formatTime: formatAssTime, escapeAssText },
  );
  const box = motionBoxOf(events, frame);
  return { width: box?.w ?? 0, height: box?.h ?? 0 };
}
