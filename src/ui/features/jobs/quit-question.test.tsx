// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import type { CloseRequest } from '#platform/types.ts';
import { keepInMind } from '#ui/editor/project/activity.ts';
import { QUIT_TEXTS } from './ko-jobs.ts';
import { QuitQuestion } from './quit-question.tsx';

/** Closes the window while an AI works, so that the question is shown. */
async function closeDuringWork() {
  vi.useFakeTimers();
  const quitLosses = vi.fn(async () => [] as string[]);
  vi.stubGlobal('qxDesktop', { jobs: { quitLosses } });
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  HTMLDialogElement.prototype.showModal ??= () => {};
  HTMLDialogElement.prototype.close ??= () => {};
  const close = vi
    .spyOn(window, 'close')
    .mockClear()
    .mockImplementation(() => {});
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  await act(async () => root.render(<QuitQuestion />));
  const unmount = () => act(async () => root.unmount());
  const seconds = (count: number) => act(() => vi.advanceTimersByTimeAsync(1000 * count));

  const endWork = keepInMind('late');
  const detail: CloseRequest = { reason: 'close', answers: [] };
  await act(async () => window.dispatchEvent(new CustomEvent('close-request', { detail })));
  expect(await Promise.all(detail.answers)).toEqual([false]);
  return { quitLosses, close, place, seconds, endWork, unmount };
}

test('the window closes as wished once nothing would be lost, but not between two steps of the work', async () => {
  const { close, place, seconds, endWork, unmount } = await closeDuringWork();
  expect(place.textContent).toContain(QUIT_TEXTS.close.late);
  expect(place.textContent).toContain(QUIT_TEXTS.close.ends);
  expect(place.textContent).not.toContain(QUIT_TEXTS.close.lost);
  endWork();
  await seconds(1);
  const endSecond = keepInMind('script');
  await seconds(3);
  expect(close).not.toHaveBeenCalled();
  expect(place.textContent).toMatch(/대본이 있어요.*처음부터/);
  expect(place.textContent).not.toContain(QUIT_TEXTS.close.ends);
  endSecond();
  await seconds(2);
  expect(close).toHaveBeenCalledOnce();
  expect(place.textContent).toBe('');
  await unmount();
});

test('a window whose user stays remains open, even if the work ends at that moment', async () => {
  const { quitLosses, close, place, seconds, endWork, unmount } = await closeDuringWork();
  endWork();
  await seconds(1);
  let answer = (_: string[]) => {};
  quitLosses.mockReturnValueOnce(
    new Promise((done) => {
      answer = done;
    }),
  );
  await seconds(1);
  const stay = [...place.querySelectorAll('button')].find((each) => each.textContent === QUIT_TEXTS.stay);
  await act(async () => stay!.click());
  await act(async () => answer([]));
  expect([close.mock.calls.length, place.textContent]).toEqual([0, '']);
  await unmount();
});
