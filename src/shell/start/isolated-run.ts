import { appendFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Os, Shell } from '#platform/types.ts';
import type { Variables } from '#shared/variables.ts';

/**
 * A separate folder isn't enough: the browser would open the user's real keychain, and the system would ask for
 * permission.
 */
const ISOLATED_SWITCHES = ['use-mock-keychain'];
const REHEARSAL_OPEN_FILE = 'rehearsal-opened.txt';

/** Returns the switches that were added. Must be called before the desktop is ready. */
export function applyIsolatedSwitches(
  shell: Pick<Shell, 'appendSwitch' | 'hasSwitch'>,
  userDataDir: string | null,
): string[] {
  const missing = userDataDir ? ISOLATED_SWITCHES.filter((name) => !shell.hasSwitch(name)) : [];
  for (const name of missing) shell.appendSwitch(name);
  return missing;
}

/** Returns the replacement for one of the user's folders, or null in a normal run. */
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

/** A rehearsal writes the links that it would have opened to a file, one per line. */
export function withRehearsalOpen(
  openExternal: Os['openExternal'],
  { env, userDataDir }: RehearsalOptions,
): Os['openExternal'] {
  if (env.QX_REHEARSAL_NO_OPEN !== '1' || !userDataDir) return openExternal;
  const file = join(userDataDir, REHEARSAL_OPEN_FILE);
  return (url) => appendFile(file, `${url}\n`);
}
