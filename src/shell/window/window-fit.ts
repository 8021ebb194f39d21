import type { Rect, Win } from '#platform/types.ts';
import { clamp } from '#shared/numbers.ts';

/** A laptop with 1366×768 pixels holds it, and so does one with full HD at 150 %. */
export const WINDOW_MIN_WIDTH = 1180;
export const WINDOW_MIN_HEIGHT = 680;
export const WINDOW_DEFAULT_WIDTH = 1440;
export const WINDOW_DEFAULT_HEIGHT = 920;

export interface Size {
  width: number;
  height: number;
}

export const WINDOW_MIN: Readonly<Size> = { width: WINDOW_MIN_WIDTH, height: WINDOW_MIN_HEIGHT };

/** Without a position the system places the window. */
export interface Bounds extends Size {
  x?: number;
  y?: number;
}

/** One axis: the size between its minimum and the area's, the position so that all of it lies inside. */
function fitSpan(wanted: number, at: number | undefined, start: number, room: number, min: number) {
  const size = Math.max(min, Math.min(wanted, room));
  return { size, at: at === undefined ? at : clamp(at, start, Math.max(start, start + room - size)) };
}

/** A remembered window must be whole on the screen that is there today, but never smaller than the page can stand. */
export function fitWindowToWorkArea(
  { x, y, width, height }: Bounds,
  workArea: Rect | null,
  min: Readonly<Size> = WINDOW_MIN,
): Bounds {
  if (!workArea) return { x, y, width: Math.max(min.width, width), height: Math.max(min.height, height) };
  const across = fitSpan(width, x, workArea.x, workArea.width, min.width);
  const down = fitSpan(height, y, workArea.y, workArea.height, min.height);
  return { x: across.at, y: down.at, width: across.size, height: down.size };
}

/** Fits a window that is open. A maximised one has its place from the system. */
export function fitWindow(win: Win, workArea: Rect | null, min: Readonly<Size> = WINDOW_MIN): void {
  if (win.isMaximized() || win.isFullScreen()) return;
  const now = win.bounds();
  const fitted = fitWindowToWorkArea(now, workArea, min);
  const differs = (['x', 'y', 'width', 'height'] as const).some((side) => fitted[side] !== now[side]);
  if (differs) win.setBounds(fitted);
}
