// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import type { CloseRequest } from '#platform/types.ts';
import { keepInMind } from '#ui/editor/project/activity.ts';
import { QuitQuestion } from './quit-question.tsx';

test('the window closes as wished once nothing would be lost, but not between two steps of the work', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('qxDesktop', { jobs: { quitLosses: async () => [] } });
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  HTMLDialogElement.prototype.showModal ??= () => {};
  HTMLDialogElement.prototype.close ??= () => {};
  const close = vi.spyOn(window, 'close').mockImplementation(() => {});
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  await act(async () => root.render(<QuitQuestion />));
  const seconds = (count: number) => act(() => vi.advanceTimersByTimeAsync(1000 * count));

  const endFirst = keepInMind('ai');
  const detail: CloseRequest = { reason: 'close', answers: [] };
  await act(async () => window.dispatchEvent(new CustomEvent('close-request', { detail })));
  expect(await Promise.all(detail.answers)).toEqual([false]);
  endFirst();
  await seconds(1);
  const endSecond = keepInMind('script');
  await seconds(3);
  expect([close.mock.calls.length, place.textContent]).toEqual([0, expect.stringContaining('대본이 있어요')]);
  endSecond();
  await seconds(2);
  expect(close).toHaveBeenCalledOnce();
  expect(place.textContent).toBe('');
  await act(async () => root.unmount());
});
