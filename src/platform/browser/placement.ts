import { setTimeout as pause } from 'node:timers/promises';
import type { Protocol } from 'puppeteer-core';
import { createSerialQueue } from '#kit/serial-queue.ts';
import type { createEvents } from '../events.ts';
import type { Rect, WindowOptions, WinEvents } from '../types.ts';
import type { Tab } from './page.ts';
import { isFramedOutside, type Screens } from './screens.ts';

/** Moving or resizing counts as finished when nothing has changed for this many milliseconds. */
const SETTLED_MS = 200;
/** How many milliseconds the system may take to maximise, minimise or restore the window. Some systems refuse. */
const STATE_MS = 2000;

type WindowState = Protocol.Browser.WindowState;

export interface WindowTab extends Tab {
  windowId: number;
}

interface PlacementOptions {
  tab: Promise<WindowTab>;
  wanted: WindowOptions;
  events: ReturnType<typeof createEvents<WinEvents>>;
  screens: Screens;
}

/**
 * Keeps track of the window's position and state. Calls get the last known values, because the browser answers
 * asynchronously.
 */
export function createPlacement({ tab, wanted, events, screens }: PlacementOptions) {
  const inTurn = createSerialQueue();
  let bounds: Rect = { x: wanted.x ?? 0, y: wanted.y ?? 0, width: wanted.width, height: wanted.height };
  let normalBounds = bounds;
  let minimum = { width: wanted.minWidth ?? 0, height: wanted.minHeight ?? 0 };
  let state: WindowState = 'normal';
  let hidden = false;
  let isOver = false;
  let settle: NodeJS.Timeout | undefined;

  /** Runs commands one at a time, and skips them when the window is gone. */
  const act = (job: (tab: WindowTab) => Promise<unknown>) =>
    inTurn(async () => {
      const known = await tab;
      if (!isOver) await job(known);
    }).catch(() => {});

  async function look({ session, windowId }: WindowTab): Promise<void> {
    const { bounds: now } = await session.send('Browser.getWindowBounds', { windowId });
    const next = { x: now.left!, y: now.top!, width: now.width!, height: now.height! };
    const last = { bounds, state };
    state = now.windowState ?? 'normal';
    // A minimised window has no useful position.
    if (state !== 'minimized') bounds = next;
    if (state === 'normal') normalBounds = next;
    if (hidden && last.state === 'minimized' && state !== 'minimized') {
      hidden = false;
      events.emit('show');
    }
    if (last.bounds.width !== bounds.width || last.bounds.height !== bounds.height) events.emit('resized');
    if (last.bounds.x !== bounds.x || last.bounds.y !== bounds.y) events.emit('moved');
  }

  async function change(tab: WindowTab, next: Protocol.Browser.Bounds): Promise<void> {
    const last = state;
    await tab.session.send('Browser.setWindowBounds', { windowId: tab.windowId, bounds: next });
    await look(tab);
    if (!next.windowState || next.windowState === last) return;
    // While the system is still maximising the window, it counts as normal, and placing it would end the new state.
    for (const end = Date.now() + STATE_MS; state === last && Date.now() < end; await look(tab))
      await pause(50);
  }

  const place = (tab: WindowTab, { x, y, width, height }: Rect) =>
    change(tab, {
      left: Math.round(x),
      top: Math.round(y),
      width: Math.round(width),
      height: Math.round(height),
    });

  /** Ends a special state such as full screen. A window that was maximised before is maximised again. */
  async function leaveState(tab: WindowTab, ...states: WindowState[]): Promise<void> {
    await look(tab);
    if (states.includes(state)) await change(tab, { windowState: 'normal' });
  }

  const enter = (wanted: WindowState) =>
    act(async (tab) => {
      await look(tab);
      // Browsers can't change directly from minimised or full screen to another special state.
      if (state !== wanted) await leaveState(tab, 'minimized', 'fullscreen');
      if (state !== wanted) await change(tab, { windowState: wanted });
    });

  /** Called when the user may have moved or resized the window. */
  function lookSoon(): void {
    clearTimeout(settle);
    settle = setTimeout(() => {
      void act(async (tab) => {
        await screens.refresh(tab.session);
        await look(tab);
        const width = Math.max(bounds.width, minimum.width);
        const height = Math.max(bounds.height, minimum.height);
        // The browser doesn't enforce a minimum size, so a window that the user made too small is enlarged again.
        const isTooSmall = width > bounds.width || height > bounds.height;
        if (state === 'normal' && isTooSmall) await place(tab, { ...bounds, width, height });
      });
    }, SETTLED_MS);
  }

  /** Centres the window, because browsers open windows without a position in a corner. */
  const centre = () =>
    act(async (tab) => {
      await look(tab);
      const area = screens.matching(bounds);
      const width = Math.min(bounds.width, Math.max(area.width, minimum.width));
      const height = Math.min(bounds.height, Math.max(area.height, minimum.height));
      const x = area.x + Math.max(0, area.width - width) / 2;
      const y = area.y + Math.max(0, area.height - height) / 2;
      if (state !== 'normal') return;
      await place(tab, { x, y, width, height });
      // Only the system knows the size of the window's frame. A window as high as the screen is therefore maximised, so
      // that the system fits it.
      if (isFramedOutside && height >= area.height) await change(tab, { windowState: 'maximized' });
    });

  return {
    look: () => act(look),
    centre,
    lookSoon,
    enter,
    end(): void {
      isOver = true;
      clearTimeout(settle);
    },
    /** The functions of a window that concern its size and position. */
    calls: {
      show() {
        void act(async (tab) => {
          await leaveState(tab, 'minimized');
          await tab.session.send('Page.bringToFront');
        });
      },
      hide() {
        // A browser's window can't be hidden, so it is minimised instead.
        hidden = true;
        void enter('minimized');
      },
      focus: () => void act(({ session }) => session.send('Page.bringToFront')),
      restore: () => void act((tab) => leaveState(tab, 'minimized')),
      maximize: () => void enter('maximized'),
      setFullScreen: (on: boolean) =>
        void (on ? enter('fullscreen') : act((tab) => leaveState(tab, 'fullscreen'))),
      isVisible: () => !isOver && !hidden,
      isMinimized: () => state === 'minimized',
      isMaximized: () => state === 'maximized',
      isFullScreen: () => state === 'fullscreen',
      bounds: () => bounds,
      normalBounds: () => normalBounds,
      setBounds(change: Partial<Rect>) {
        const goal = { ...bounds, ...change };
        bounds = goal;
        // The window may have been maximised in the meantime, and setting its position would end that.
        void act((tab) => (state === 'normal' ? place(tab, goal) : look(tab)));
      },
      setMinimumSize(width: number, height: number) {
        minimum = { width, height };
        lookSoon();
      },
    },
  };
}
