import type { Shell } from '#platform/types.ts';

/**
 * With some graphics drivers on Windows, decoded video frames and the captions above them turn black in the editor. So
 * the window is composed without overlays, and the processor decodes what the browser has a decoder for. HEVC, in which
 * phones record, has none: the browser plays it only with the graphics card's.
 */
const WIN_SWITCHES = [
  'disable-direct-composition',
  ...['h264', 'vp8', 'vp9', 'av1'].map((codec) => `disable_accelerated_${codec}_decode`),
];

/** Returns the switches that were added. Must be called before the desktop is ready. */
export function applySwitches(shell: Pick<Shell, 'appendSwitch'>, platform: NodeJS.Platform): string[] {
  const names = platform === 'win32' ? WIN_SWITCHES : [];
  for (const name of names) shell.appendSwitch(name);
  return names;
}

/** Describes the graphics hardware for the diagnostic log. */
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
