/** Small tags and texts that cards, badges and marks share. */

import type { EventTimes, MotionKit } from '../kit/motion-kit.ts';
import { emit, FONTS, INK, scale, scaleKeys, stroke, WHITE, whole } from '../style/index.ts';

/** Scales from `from` per cent through `over` to its size. */
export function popIn(k: MotionKit, delay: number, { from = 0, over = 118, dur = 320 } = {}): string {
  const rise = Math.round(0.55 * dur);
  return scaleKeys(k, delay, from, [
    [rise, over, 0.6],
    [dur - rise, 100, 1.3],
  ]);
}

/** Grows along one axis from nothing. */
export const grow = (axis: 'x' | 'y', start: number, end: number, acceleration: number) =>
  whole`\\fsc${axis}0\\t(${start},${end},${String(acceleration)},\\fsc${axis}100)`;

/** The fill (1) or the outline (3) rises from invisible. Unlike `appear` this is no entry of its own. */
export const riseTo = (part: 1 | 3, alpha: string, start: number, length: number) =>
  whole`\\${part}a&HFF&\\t(${start},${start + length},\\${part}a&H${alpha}&)`;

/** The options of a shape that is only its outline. */
export const hollow = (k: MotionKit, color: string, width: number, tags: string) => ({
  color,
  alpha: 'FF',
  an: 5,
  tags: stroke(k, color, width) + tags,
});

/** One wave of a ring that spreads to `percent` and fades. */
export const ripple = (at: number, length: number, alpha: string, percent: number) =>
  `\\t(${at},${at + 1},${scale(100)}\\3a&H${alpha}&)\\t(${at + 1},${at + length},${scale(percent)}\\3a&HFF&)`;

/** The colour of text on this colour. */
export const inkOn = (k: MotionKit, color: string) => (k.isLightColor(color) ? INK : WHITE);

/** A heavy text in the middle of a disc or a pill. */
export function badgeText(
  k: MotionKit,
  [x, y]: readonly [number, number],
  text: string,
  px: number,
  { color, tags, end }: { color: string; tags: string; end?: EventTimes['end'] },
): void {
  emit(k, x, y, text, px, { color, end, tags: `${FONTS.heavy}\\bord0\\shad0${tags}` });
}

/** For a pop that starts above 0 %: its small self would stand on the card from the first frame on. */
export const hiddenUntil = (delay: number) => riseTo(1, '00', delay, 1);
