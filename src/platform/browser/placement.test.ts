import { expect, it } from 'vitest';
import { createEvents } from '../events.ts';
import type { WinEvents } from '../types.ts';
import { createPlacement, type WindowTab } from './placement.ts';
import { createScreens } from './screens.ts';

/** A window that a slow system maximises only after it has been looked at twice. Placing the window ends that. */
function slowWindow() {
  const window = { left: 0, top: 40, width: 1200, height: 800, windowState: 'normal' };
  let looksToWait = 0;
  const send = async (command: string, { bounds }: { bounds?: { windowState?: string } }) => {
    if (command === 'Browser.setWindowBounds') {
      looksToWait = bounds?.windowState === 'maximized' ? 3 : 0;
      if (!looksToWait) Object.assign(window, { windowState: 'normal' }, bounds);
    } else if (looksToWait > 0) {
      looksToWait -= 1;
      if (looksToWait === 0) window.windowState = 'maximized';
    }
    return { bounds: window };
  };
  return { window, tab: { session: { send }, windowId: 1 } as unknown as WindowTab };
}

it('fits no window to the screen that the system is still maximising', async () => {
  const { window, tab } = slowWindow();
  const placement = createPlacement({
    tab: Promise.resolve(tab),
    wanted: { width: 1200, height: 800, title: '', show: true },
    events: createEvents<WinEvents>(),
    screens: createScreens(),
  });
  placement.calls.maximize();
  placement.calls.setBounds({ height: 700 });
  await placement.look();
  expect([window.windowState, placement.calls.isMaximized()]).toEqual(['maximized', true]);
});
