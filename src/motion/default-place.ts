/** Chooses position and duration of a new motion layer. */

import type { Point } from '#shared/render/caption-types.ts';
import { CENTERED_TEMPLATES, idList, MOTION_GROUPS, WHOLE } from './catalogue.ts';

const LOWER_THIRDS = [
  ...idList('name-tag name-bar source footnote speaker'),
  ...MOTION_GROUPS.cards.filter((id) => id.startsWith('lt-')),
  ...MOTION_GROUPS.names,
];

/** Shares of the frame. The first row that contains a template is used. */
const PLACES: [templates: readonly string[], x: number, y: number][] = [
  [['news-ticker'], 0, 0.1],
  [LOWER_THIRDS, 0.06, 0.7],
  [['vs'], 0, 0.3],
  [['comment'], 0.1, 0.2],
  [['osd'], 0.06, 0.05],
  [['polaroid'], 0.26, 0.28],
  [['place-band'], 0, 0.72],
  [['flashback', ...WHOLE], 0, 0],
  [['scene-label', 'weather'], 0.06, 0.08],
  [['yt-bar'], 0.08, 0.86],
  [['music-card'], 0.08, 0.72],
  [['phone-notice'], 0.04, 0.05],
  [['desktop-notice'], 0.05, 0.06],
  [['live-badge'], 0.06, 0.06],
  [CENTERED_TEMPLATES, 0.5, 0.4],
];

export function motionDefaultPlace(template: string): Point {
  const [, x = 0.08, y = 0.24] = PLACES.find(([templates]) => templates.includes(template)) ?? [];
  return { x, y };
}

const COVERS = idList('scene-card wipe-card iris-card push-card');

/**
 * A cover hides the video, so it is short. Other motions stay for 1.5 s after their entrance, and last at least 3 s.
 */
export function motionDefaultSeconds(template: string, settleSeconds: number): number {
  return COVERS.includes(template) ? 1.5 : Math.max(3, settleSeconds + 1.5);
}
