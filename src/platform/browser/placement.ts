import type { Protocol } from 'puppeteer-core';
import { createSerialQueue } from '#kit/serial-queue.ts';
import type { createEvents } from '../events.ts';
import type { Rect, WindowOptions, WinEvents } from '../types.ts';
import type { Tab } from './page.ts';
import { isFramedOutside, type Screens } from './screens.ts';

/** Resizing and moving are finished when nothing has changed for this long. */
const SETTLED_MS = 200;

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

/** Where the window is and how it stands there: as last seen, since the browser only answers later. */
export function createPlacement({ tab, wanted, events, screens }: PlacementOptions) {
  const inTurn = createSerialQueue();
  let bounds: Rect = { x: wanted.x ?? 0, y: wanted.y ?? 0, width: wanted.width, height: wanted.height };
  let normalBounds = bounds;
  let minimum = { width: wanted.minWidth ?? 0, height: wanted.minHeight ?? 0 };
  let state: WindowState = 'normal';
  let hidden = false;
  let isOver = false;
  let settle: NodeJS.Timeout | undefined;

  /** Steps of several commands never mix, and a window that is gone needs none. */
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
    // A minimised window has no place of its own.
    if (state !== 'minimized') bounds = next;
    if (state === 'normal') normalBounds = next;
    if (hidden && last.state === 'minimized' && state !== 'minimized') {
      hidden = false;
      events.emit('show');
    }
    if (last.state === 'fullscreen' && state !== 'fullscreen') events.emit('leave-full-screen');
    if (last.bounds.width !== bounds.width || last.bounds.height !== bounds.height) events.emit('resized');
    if (last.bounds.x !== bounds.x || last.bounds.y !== bounds.y) events.emit('moved');
  }

  async function change(tab: WindowTab, next: Protocol.Browser.Bounds): Promise<void> {
    await tab.session.send('Browser.setWindowBounds', { windowId: tab.windowId, bounds: next });
    await look(tab);
  }

  const place = (tab: WindowTab, { x, y, width, height }: Rect) =>
    change(tab, {
      left: Math.round(x),
      top: Math.round(y),
      width: Math.round(width),
      height: Math.round(height),
    });

  /** Ends a special state. What was maximised before is so again. */
  async function leaveState(tab: WindowTab, ...states: WindowState[]): Promise<void> {
    await look(tab);
    if (states.includes(state)) await change(tab, { windowState: 'normal' });
  }

  const enter = (wanted: WindowState) =>
    act(async (tab) => {
      await look(tab);
      // The browser goes from neither of these to another special state.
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
        // Nothing keeps a user from making the window too small, so it springs back.
        const isTooSmall = width > bounds.width || height > bounds.height;
        if (state === 'normal' && isTooSmall) await place(tab, { ...bounds, width, height });
      });
    }, SETTLED_MS);
  }

  /** Browsers put a window without a place of its own into a corner. */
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
      // Only the system knows the frame's size, so only it can fit a window that is as high as the screen.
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
    /** This part of what the window offers. */
    calls: {
      show() {
        void act(async (tab) => {
          await leaveState(tab, 'minimized');
          await tab.session.send('Page.bringToFront');
        });
      },
      hide() {
        // The window system has no hidden windows for a browser; a minimised one is the nearest.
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
        // It may have been maximised since this was asked for, and would come out of that.
        void act((tab) => (state === 'normal' ? place(tab, goal) : look(tab)));
      },
      setMinimumSize(width: number, height: number) {
        minimum = { width, height };
        lookSoon();
      },
    },
  };
}
