import { expect, test, vi } from 'vitest';
import { createDownloadStops } from './download-stops.ts';

test("the user's stop leaves automatic downloads alone", async () => {
  const onUserDownload = vi.fn();
  const stops = createDownloadStops(onUserDownload);
  const automatic = stops.startAutomatic(() => stops.beginDownloadStop());
  expect(() =>
    stops.startAutomatic(() => {
      throw new Error('refused before it began');
    }),
  ).toThrow();
  await Promise.resolve();
  expect(onUserDownload).not.toHaveBeenCalled();
  const own = stops.beginDownloadStop();
  own.signal.addEventListener('abort', own.end);
  expect(stops.running()).toEqual({ user: 1, automatic: 1 });
  expect(stops.stopDownloads()).toBe(1);
  await Promise.resolve();
  expect([own.signal.aborted, automatic.signal.aborted]).toEqual([true, false]);
  expect(onUserDownload).toHaveBeenCalledTimes(1);
  automatic.end();
  expect(stops.running()).toEqual({ user: 0, automatic: 0 });
});
