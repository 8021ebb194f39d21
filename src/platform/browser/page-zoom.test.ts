import { expect, test, vi } from 'vitest';
import type { Tab } from './page.ts';
import { createPageZoom } from './page-zoom.ts';

test('when the trial browser crashes, the tab is zoomed and the own browser left alone', async () => {
  const browser = { send: vi.fn() };
  const session = { send: async () => ({ cssVisualViewport: { zoom: 1 } }) };
  const zoomTab = vi.fn(async () => {});
  const applyZoom = createPageZoom({ startTrial: () => Promise.reject(new Error('crashed')), zoomTab });
  await applyZoom({ browser, session } as unknown as Tab, 1.2);
  expect(zoomTab.mock.calls).toEqual([[1.2]]);
  expect(browser.send).not.toHaveBeenCalled();
});
