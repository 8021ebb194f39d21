import { appendFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Os, Shell } from '#platform/types.ts';
import type { Variables } from '#shared/variables.ts';

/** A folder of its own isn't enough: the browser would open the user's real keychain, and the system would ask. */
const ISOLATED_SWITCHES = ['use-mock-keychain'];
const REHEARSAL_OPEN_FILE = 'rehearsal-opened.txt';

/** Answers the switches that were added. Only before the desktop is ready. */
export function applyIsolatedSwitches(
  shell: Pick<Shell, 'appendSwitch' | 'hasSwitch'>,
  userDataDir: string | null,
): string[] {
  const missing = userDataDir ? ISOLATED_SWITCHES.filter((name) => !shell.hasSwitch(name)) : [];
  for (const name of missing) shell.appendSwitch(name);
  return missing;
}

/** Stands in for one of the user's own folders; null outside isolated runs. */
export function isolatedSubdir(
  userDataDir: string | null,
  name: 'Downloads' | 'Home' | 'Videos',
): string | null {
  return userDataDir && join(userDataDir, name);
}

interface RehearsalOptions {
  env: Variables;
  userDataDir: string | null;
}

/** A rehearsal writes down which links it would have opened, one a line. */
export function withRehearsalOpen(
  openExternal: Os['openExternal'],
  { env, userDataDir }: RehearsalOptions,
): Os['openExternal'] {
  if (env.QX_REHEARSAL_NO_OPEN !== '1' || !userDataDir) return openExternal;
  const file = join(userDataDir, REHEARSAL_OPEN_FILE);
  return (url) => appendFile(file, `${url}\n`);
}
