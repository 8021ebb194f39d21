/*
 * Checks the rules for the size and place of the window, for its stored state and for the text
 * sizes it has room for. The fitting and step functions are called with plain rectangles, while
 * the state is written to a real temporary file and read back. Where a window is needed, a fake
 * returns fixed bounds or records the calls it gets, so that their order can be compared too.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import type { Win } from '#platform/types.ts';
import { allowedSteps, applyStep, bestFit, fromZoomLevel, stepBy, stepOf } from './font-steps.ts';
import { fitWindowToWorkArea } from './window-fit.ts';
import { readWindowState, writeWindowState } from './window-state.ts';

const area = (width: number, height: number, x = 0, y = 0) => ({ x, y, width, height });

// The expected values are x, y, width and height. On the second screen, x may be at most 1920 +
// 1920 − 1200 = 2640, and y is raised from −50 to 0. On the screen of 1280×600 the minimum height
// of 680 wins, so the window starts at the top and reaches past the bottom.
test.each([
  ['inside', area(1440, 920, 100, 80), area(1920, 1040), [100, 80, 1440, 920]],
  ['on a smaller screen', area(1440, 920, 100, 80), area(1366, 728), [0, 0, 1366, 728]],
  ['on a screen below the minimum', area(1440, 920), area(1280, 600), [0, 0, 1280, 680]],
  [
    'past the right edge of a second screen',
    area(1200, 700, 5000, -50),
    area(1920, 1080, 1920, 0),
    [2640, 0, 1200, 700],
  ],
  ['without a position', { width: 1440, height: 2000 }, area(1920, 1040), [undefined, undefined, 1440, 1040]],
  ['without a screen', area(900, 920, 7, 8), null, [7, 8, 1180, 920]],
])('a window %s is fitted', (_, wanted, workArea, [x, y, width, height]) => {
  expect(fitWindowToWorkArea(wanted, workArea)).toEqual({ x, y, width, height });
});

test('each field of the window state counts alone, and a broken file is none', () => {
  const path = join(mkdtempSync(join(tmpdir(), 'window-')), 'window-state.json');
  const read = (state: unknown) => {
    writeFileSync(path, typeof state === 'string' ? state : JSON.stringify(state));
    return readWindowState(path);
  };
  // A number in a string is accepted, but the string 'true' is not. The width of 1000 is below the
  // minimum of 1180 and is dropped, while 680.4 passes the minimum of 680 before it is rounded. A
  // zoom level of 3 is just within the limit.
  expect(read({ x: '120', y: 'top', width: 1000, height: 680.4, zoomLevel: 3, maximized: 'true' })).toEqual({
    x: 120,
    y: undefined,
    width: undefined,
    height: 680,
    zoomLevel: 3,
    maximized: false,
  });
  expect(read({ zoomLevel: 3.5 })?.zoomLevel).toBe(0);
  expect([read('{'), read([]), readWindowState('/nowhere')]).toEqual([null, null, null]);

  // Both kinds of bounds differ, to show that a maximised window stores the ones it returns to and
  // not those of the full screen.
  const win = {
    isDestroyed: () => false,
    isMaximized: () => true,
    bounds: () => area(1920, 1040),
    normalBounds: () => area(1300, 800, 10, 20),
    page: { zoomLevel: () => 1 },
  } as unknown as Win;
  expect(writeWindowState(path, win)).toBe(true);
  expect(readFileSync(path, 'utf8')).toBe(
    '{"x":10,"y":20,"width":1300,"height":800,"zoomLevel":1,"maximized":true}',
  );
  // Besides cleaning up, this makes the next write fail, because its directory is gone.
  rmSync(dirname(path), { recursive: true });
  expect([writeWindowState(path, win), writeWindowState(path, null)]).toEqual([false, false]);
  expect(readWindowState(path)).toBeNull();
});

test('text sizes are offered where their window has room', () => {
  // A step needs the minimum window times its factor: 1298×748 for `large` and 1416×816 for
  // `xlarge`. Here the height of 728 is too small for `large`.
  expect(allowedSteps(area(1366, 728))).toEqual(['normal']);
  expect(allowedSteps(area(1300, 800))).toEqual(['normal', 'large']);
  expect(allowedSteps(area(1440, 875))).toEqual(['normal', 'large', 'xlarge']);
  expect(allowedSteps(null)).toEqual(['normal']);
  expect(bestFit('xlarge', area(1300, 800))).toBe('large');
  // Takes logarithmic zoom levels, whereas `stepOf` below takes factors. The border between
  // `large` and `xlarge` lies just above 0.75.
  expect([-1, 0, 0.5, 0.75, 0.76, 2, Number.NaN].map(fromZoomLevel)).toEqual([
    'normal',
    'normal',
    'large',
    'large',
    'xlarge',
    'xlarge',
    'normal',
  ]);
  expect([1.05, 1.1, 1.5, Number.NaN].map(stepOf)).toEqual(['normal', 'large', 'xlarge', 'normal']);
  expect([stepBy('normal', -1), stepBy('large', 1), stepBy('xlarge', 1)]).toEqual([
    'normal',
    'xlarge',
    'xlarge',
  ]);
});

test('a window grows before its letters do, but a maximised one keeps its place', () => {
  // One list for the three setters, so that the order among them is checked as well.
  const calls: unknown[] = [];
  let maximized = false;
  const win = {
    setMinimumSize: (...size: number[]) => calls.push(size),
    isMaximized: () => maximized,
    isFullScreen: () => false,
    bounds: () => area(1200, 700, 500, 100),
    setBounds: (bounds: unknown) => calls.push(bounds),
    page: { setZoomFactor: (factor: number) => calls.push(factor) },
  } as unknown as Win;
  expect(applyStep(win, 'large', area(1600, 900))).toBe('large');
  // The minimum is 1180×680 times 1.1. At a width of 1298, x can be at most 1600 − 1298 = 302,
  // while y stays at 100. `splice(0)` also empties the list for the second half.
  expect(calls.splice(0)).toEqual([[1298, 748], area(1298, 748, 302, 100), 1.1]);
  maximized = true;
  expect(applyStep(win, 'xlarge', area(1600, 900))).toBe('xlarge');
  // No bounds are set on a maximised window, but the minimum size and the zoom still change.
  expect(calls).toEqual([[1416, 816], 1.2]);
});
