import { DesktopError } from '../platform/desktop-error.ts';
import type { Shell } from '../platform/types.ts';

/** Ends a run that can't open its window: with one line where the reason is known, else with the whole error. */
export function failToStart(shell: Pick<Shell, 'exit'>, error: unknown): void {
  console.error(error instanceof DesktopError ? error.message : error);
  shell.exit(1);
}
