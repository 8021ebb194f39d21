import { readFileSync, writeFileSync } from 'node:fs';
import type { Win } from '#platform/types.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { WINDOW_MIN } from './window-fit.ts';

/** The last state of the window. Values that are missing or invalid in the file are absent. */
interface WindowState {
  x?: number;
  y?: number;
  width?: number;
  height?: number;
  /** Logarithmic zoom of the page engine. 0 means 100 %. */
  zoomLevel: number;
  maximized: boolean;
}

const MAX_ZOOM_LEVEL = 3;

function wholeOf(value: unknown, min = Number.NEGATIVE_INFINITY): number | undefined {
  const number = finiteNumber(value);
  return number !== null && number >= min ? Math.round(number) : undefined;
}

/** Returns null when the file is missing or unreadable. */
export function readWindowState(path: string): WindowState | null {
  let state: Record<string, unknown> | null;
  try {
    state = asRecord(JSON.parse(readFileSync(path, 'utf8')));
  } catch {
    return null;
  }
  if (!state) return null;
  const zoomLevel = finiteNumber(state.zoomLevel) ?? 0;
  return {
    x: wholeOf(state.x),
    y: wholeOf(state.y),
    width: wholeOf(state.width, WINDOW_MIN.width),
    height: wholeOf(state.height, WINDOW_MIN.height),
    zoomLevel: Math.abs(zoomLevel) <= MAX_ZOOM_LEVEL ? zoomLevel : 0,
    maximized: state.maximized === true,
  };
}

/** Writes synchronously, because the window may be about to close. Returns whether the file was written. */
export function writeWindowState(path: string, win: Win | null): boolean {
  if (!win || win.isDestroyed()) return false;
  try {
    const maximized = win.isMaximized();
    const { x, y, width, height } = maximized ? win.normalBounds() : win.bounds();
    const zoomLevel = win.page.zoomLevel() || 0;
    writeFileSync(path, JSON.stringify({ x, y, width, height, zoomLevel, maximized }));
    return true;
  } catch {
    return false;
  }
}
