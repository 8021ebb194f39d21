import { escapeAssText, formatAssTime } from '#ass/ass-text.ts';
import { createMotionKit, type Drawing } from '../kit/motion-kit.ts';

/** A kit in the middle of a vertical frame, for a layer of so many seconds. */
export const kitOf = (seconds = 3) =>
  createMotionKit({ from: 0, to: seconds, x: 0.5, y: 0.5 }, { formatTime: formatAssTime, escapeAssText });

/** What a drawing writes, and when it has entered. */
export function written(drawing: Drawing, seconds?: number) {
  const { kit, settleMs } = kitOf(seconds);
  drawing(kit);
  return { events: kit.events, settle: settleMs() };
}
