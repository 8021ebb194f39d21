/** Tags that make something appear, scale or repeat. */

import type { MotionKit } from '../kit/motion-kit.ts';
import { whole } from '../kit/paths.ts';

export type Keyframes = readonly (readonly [ms: number, percent: number, acceleration?: number])[];

/** Grows quickly from nothing. */
export const SPRING: Keyframes = [
  [170, 118, 0.6],
  [110, 95],
  [90, 102],
  [80, 100],
];
/** Falls onto its place from a large size. */
export const SLAM: Keyframes = [
  [150, 92, 1.6],
  [100, 106],
  [90, 100],
];
/** Zooms in quickly. */
export const ZOOM: Keyframes = [
  [200, 126, 0.5],
  [120, 96],
  [80, 100],
];

/** A shorter motion has no exit animation and only fades out. */
export const hasExit = (k: MotionKit) => k.ms >= 1200;

export const scale = (percent: number) => `\\fscx${percent}\\fscy${percent}`;

export const keysEnd = (delay: number, steps: Keyframes) => steps.reduce((end, [ms]) => end + ms, delay);

export function scaleKeys(k: MotionKit, delay: number, start: number, steps: Keyframes): string {
  let tags = scale(start);
  let at = delay;
  for (const [ms, percent, acceleration] of steps) {
    tags += whole`\\t(${at},${at + ms},${acceleration ? `${acceleration},` : ''}${scale(percent)})`;
    at += ms;
  }
  k.entered(at);
  return tags;
}

/** Fades in fill, outline and shadow from invisible to their own alpha values. */
export function appear(
  k: MotionKit,
  delay = 0,
  dur = 90,
  { fill = '00', line = '00', shadow = '00' } = {},
): string {
  k.entered(delay + dur);
  return whole`\\1a&HFF&\\3a&HFF&\\4a&HFF&\\t(${delay},${delay + dur},\\1a&H${fill}&\\3a&H${line}&\\4a&H${shadow}&)`;
}

/** Returns the times `start`, `start + period` and so on inside the motion, at most `max` of them. */
export function beats(k: MotionKit, period: number, start: number, max: number): number[] {
  const found: number[] = [];
  for (let at = start; at + 1 < k.ms && found.length < max; at += period) found.push(at);
  return found;
}

/** Returns the tags for every beat. */
export function every(
  k: MotionKit,
  period: number,
  start: number,
  max: number,
  make: (at: number) => string,
): string {
  return beats(k, period, start, max)
    .map((at) => make(at))
    .join('');
}

/** Grows to `percent` and shrinks back within `length`. */
export function swell(at: number, length: number, percent: number): string {
  const top = at + length / 2;
  return `\\t(${at},${top},${scale(percent)})\\t(${top},${at + length},${scale(100)})`;
}

/** Grows and shrinks by `amount` percent while the motion is shown. This ends 0.3 s before the motion does. */
export function breathe(k: MotionKit, start: number, { period = 1600, amount = 3 } = {}): string {
  return every(k, period, start, 12, (at) =>
    at + period <= k.ms - 300 ? swell(at, period, 100 + amount) : '',
  );
}

/** Makes a shape swell regularly, such as the dot that marks a live stream or a recording. */
export function pulse(k: MotionKit, start: number, period = 1200, amount = 125): string {
  return every(k, period, start, 10, (at) => swell(at, period, amount));
}

/** Big text grows while it fades out. */
export const leave = (k: MotionKit) => (hasExit(k) ? `\\t(${k.ms - 180},${k.ms},1.8,${scale(114)})` : '');

/** A centred drawing grows to its normal size, and shrinks slightly at the end. */
export function settleIn(k: MotionKit, delay = 0, { from = 92, dur = 420 } = {}): string {
  k.entered(delay + dur);
  const mid = delay + Math.round(dur * 0.6);
  const exit = hasExit(k) ? `\\t(${k.ms - 200},${k.ms},2,${scale(96)})` : '';
  return `${scale(from)}\\t(${delay},${mid},0.5,${scale(101.5)})\\t(${mid},${delay + dur},${scale(100)})${exit}`;
}
