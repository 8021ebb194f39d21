import type { CDPSession } from 'puppeteer-core';
import { createEvents } from '../events.ts';
import type { Displays, Rect } from '../types.ts';

/**
 * The assumed height of the title bar. Linux draws it above the window, outside its bounds, and doesn't report its
 * height. On other systems it is part of the window.
 */
const TITLE_BAR = process.platform === 'linux' ? 40 : 0;
export const isFramedOutside = TITLE_BAR > 0;

const overlap = (a: Rect, b: Rect) =>
  Math.max(0, Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)) *
  Math.max(0, Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y));

const distance = (a: Rect, b: Rect) =>
  Math.hypot(a.x + a.width / 2 - b.x - b.width / 2, a.y + a.height / 2 - b.y - b.height / 2);

/** The area that contains most of a rectangle, or the nearest one when none contains any part of it. */
function matchingArea(areas: readonly Rect[], bounds: Rect): Rect {
  const [best] = areas.toSorted(
    (a, b) => overlap(b, bounds) - overlap(a, bounds) || distance(a, bounds) - distance(b, bounds),
  );
  if (!best) throw new Error('The displays are not known before the first window');
  return best;
}

export interface Screens extends Displays {
  /** Reads the displays from the browser again, and notifies listeners about changes. */
  refresh(session: CDPSession): Promise<void>;
}

/** The displays as the browser reports them. Nothing is known before the first window is open. */
export function createScreens(): Screens {
  const events = createEvents<{ metrics: () => void; removed: () => void }>();
  /** The part of each display that windows can use, the primary display first. */
  let areas: Rect[] = [];
  return {
    primary: () => matchingArea(areas.slice(0, 1), { x: 0, y: 0, width: 0, height: 0 }),
    matching: (bounds) => matchingArea(areas, bounds),
    on: events.on,
    async refresh(session) {
      const { screenInfos } = await session.send('Emulation.getScreenInfos');
      const last = areas;
      areas = screenInfos
        .toSorted((a, b) => Number(b.isPrimary) - Number(a.isPrimary))
        .map(({ availLeft, availTop, availWidth, availHeight }) => ({
          x: availLeft,
          y: availTop + TITLE_BAR,
          width: availWidth,
          height: availHeight - TITLE_BAR,
        }));
      if (last.length === 0 || JSON.stringify(last) === JSON.stringify(areas)) return;
      events.emit(areas.length < last.length ? 'removed' : 'metrics');
    },
  };
}
