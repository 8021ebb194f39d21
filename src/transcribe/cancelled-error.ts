import { failed } from '#shared/answer.ts';

/** A failure inside the transcription, with the word that its answer will carry. */
export function reasonError(reason: string): Error & { reason: string } {
  return Object.assign(new Error(reason), { reason });
}

/** What a stopped run fails with inside the transcription. */
export const cancelledError = () => reasonError('cancelled');

/** The word that a failure inside the transcription carries for its answer. */
export function reasonOf(error: unknown): string | null {
  const reason = (error as { reason?: unknown } | null)?.reason;
  return typeof reason === 'string' ? reason : null;
}

/** What a step answers that threw: what went wrong, unless somebody stopped it. */
export function stepFailed(
  reason: string,
  error: unknown,
  signal: AbortSignal,
): { ok: false; reason: string; detail?: string } {
  if (signal.aborted) return failed('cancelled');
  return { ...failed(reason), detail: error instanceof Error ? error.message : String(error) };
}
