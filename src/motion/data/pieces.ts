/** Draws small tags and texts for cards, badges and marks. */

import type { EventTimes, MotionKit } from '../kit/motion-kit.ts';
import { emit, FONTS, INK, scale, scaleKeys, stroke, WHITE, whole } from '../style/index.ts';

/** Scales from `from` percent to `over` percent and then to the normal size. */
export function popIn(k: MotionKit, delay: number, { from = 0, over = 118, dur = 320 } = {}): string {
  const rise = Math.round(0.55 * dur);
  return scaleKeys(k, delay, from, [
    [rise, over, 0.6],
    [dur - rise, 100, 1.3],
  ]);
}

/** Grows from nothing along one axis. */
export const grow = (axis: 'x' | 'y', start: number, end: number, acceleration: number) =>
  whole`\\fsc${axis}0\\t(${start},${end},${String(acceleration)},\\fsc${axis}100)`;

/** Fades in the fill (1) or the outline (3). Unlike `appear`, this doesn't count as an entrance. */
export const riseTo = (part: 1 | 3, alpha: string, start: number, length: number) =>
  whole`\\${part}a&HFF&\\t(${start},${start + length},\\${part}a&H${alpha}&)`;

/** Options of a shape that has only an outline. */
export const hollow = (k: MotionKit, color: string, width: number, tags: string) => ({
  color,
  alpha: 'FF',
  an: 5,
  tags: stroke(k, color, width) + tags,
});

/** Draws one ring that spreads to `percent` and fades out. */
export const ripple = (at: number, length: number, alpha: string, percent: number) =>
  `\\t(${at},${at + 1},${scale(100)}\\3a&H${alpha}&)\\t(${at + 1},${at + length},${scale(percent)}\\3a&HFF&)`;

/** Returns the text colour for this background colour. */
export const inkOn = (k: MotionKit, color: string) => (k.isLightColor(color) ? INK : WHITE);

/** Writes a bold text in the middle of a disc or a pill. */
export function badgeText(
  k: MotionKit,
  [x, y]: readonly [number, number],
  text: string,
  px: number,
  { color, tags, end }: { color: string; tags: string; end?: EventTimes['end'] },
): void {
  emit(k, x, y, text, px, { color, end, tags: `${FONTS.heavy}\\bord0\\shad0${tags}` });
}

/**
 * Hides a shape until its pop begins. One that doesn't start at 0 % would otherwise be visible from the first frame.
 */
export const hiddenUntil = (delay: number) => riseTo(1, '00', delay, 1);
