import { failed } from '#shared/answer.ts';

/** Makes an error that carries the reason for the answer to the page. */
export function reasonError(reason: string): Error & { reason: string } {
  return Object.assign(new Error(reason), { reason });
}

/** Makes the error with which a cancelled run ends. */
export const cancelledError = () => reasonError('cancelled');

/** Returns the reason that an error carries, or null. */
export function reasonOf(error: unknown): string | null {
  const reason = (error as { reason?: unknown } | null)?.reason;
  return typeof reason === 'string' ? reason : null;
}

/**
 * Returns the answer for a step that threw an error: "cancelled" when the run was stopped, else the given reason with
 * the error's text.
 */
export function stepFailed(
  reason: string,
  error: unknown,
  signal: AbortSignal,
): { ok: false; reason: string; detail?: string } {
  if (signal.aborted) return failed('cancelled');
  return { ...failed(reason), detail: error instanceof Error ? error.message : String(error) };
}
