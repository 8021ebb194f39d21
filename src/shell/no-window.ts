import { DesktopError } from '../platform/desktop-error.ts';
import type { Shell } from '../platform/types.ts';

/** Ends a run whose window can't open, with one line for whoever started it. Other errors are left alone. */
export function failWithoutWindow(shell: Pick<Shell, 'exit'>, error: unknown): boolean {
  if (!(error instanceof DesktopError)) return false;
  console.error(error.message);
  shell.exit(1);
  return true;
}
