import type { Shell } from '#platform/types.ts';

/**
 * With some graphics drivers of Windows, decoded frames reach the editor's canvases black, and so do the captions
 * over the video.
 */
const WIN_SWITCHES = ['disable-accelerated-video-decode', 'disable-direct-composition'];

/** Answers the switches that were added. Only before the desktop is ready. */
export function applySwitches(shell: Pick<Shell, 'appendSwitch'>, platform: NodeJS.Platform): string[] {
  const names = platform === 'win32' ? WIN_SWITCHES : [];
  for (const name of names) shell.appendSwitch(name);
  return names;
}

/** What a user's machine draws with, for the diagnostic log. */
export function gpuLine(
  { features, devices }: Awaited<ReturnType<Shell['gpu']>>,
  switches: readonly string[],
): string {
  const known = Object.entries(features)
    .filter(([name, value]) => /^\w{1,40}$/.test(name) && typeof value === 'string')
    .map(([name, value]) => [name, value.slice(0, 40)]);
  const cards = devices.slice(0, 3).map(({ vendorId, deviceId, active, driverVersion }) => ({
    vendor: vendorId || 0,
    device: deviceId || 0,
    active,
    driver: (driverVersion ?? '').slice(0, 40),
  }));
  return (
    `[qx-preview] gpu switches=${switches.join(',') || '-'} ` +
    `status=${JSON.stringify(Object.fromEntries(known))} cards=${JSON.stringify(cards)}`
  );
}
