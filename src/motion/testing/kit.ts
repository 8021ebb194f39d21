import { escapeAssText, formatAssTime } from '#ass/ass-text.ts';
import { createMotionKit, type Drawing } from '../kit/motion-kit.ts';

/** Makes a kit in the middle of a vertical frame, for a layer of this many seconds. */
export const kitOf = (seconds = 3) =>
  createMotionKit({ from: 0, to: seconds, x: 0.5, y: 0.5 }, { formatTime: formatAssTime, escapeAssText });

/** Returns the events that a drawing writes, and when its entrance has ended. */
export function written(drawing: Drawing, seconds?: number) {
  const { kit, settleMs } = kitOf(seconds);
  drawing(kit);
  return { events: kit.events, settle: settleMs() };
}
