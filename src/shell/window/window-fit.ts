import type { Rect, Win } from '#platform/types.ts';
import { clamp } from '#shared/numbers.ts';

/** The window fits a laptop with 1366×768 pixels, and one with full HD at 150 %. */
export const WINDOW_MIN_WIDTH = 1180;
export const WINDOW_MIN_HEIGHT = 680;
export const WINDOW_DEFAULT_WIDTH = 1440;
export const WINDOW_DEFAULT_HEIGHT = 920;

export interface Size {
  width: number;
  height: number;
}

export const WINDOW_MIN: Readonly<Size> = { width: WINDOW_MIN_WIDTH, height: WINDOW_MIN_HEIGHT };

/** Without a position, the system places the window. */
export interface Bounds extends Size {
  x?: number;
  y?: number;
}

/** Fits one axis: limits the size, and moves the window so that all of it is visible. */
function fitSpan(wanted: number, at: number | undefined, start: number, room: number, min: number) {
  const size = Math.max(min, Math.min(wanted, room));
  return { size, at: at === undefined ? at : clamp(at, start, Math.max(start, start + room - size)) };
}

/** Fits a stored window to the current screen, but never makes it smaller than the page allows. */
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

/** Fits an open window to the screen. A maximised window is left to the system. */
export function fitWindow(win: Win, workArea: Rect | null, min: Readonly<Size> = WINDOW_MIN): void {
  if (win.isMaximized() || win.isFullScreen()) return;
  const now = win.bounds();
  const fitted = fitWindowToWorkArea(now, workArea, min);
  const differs = (['x', 'y', 'width', 'height'] as const).some((side) => fitted[side] !== now[side]);
  if (differs) win.setBounds(fitted);
}
