/** What a stopped run fails with inside the transcription. */
export function cancelledError(): Error & { reason: string } {
  return Object.assign(new Error('cancelled'), { reason: 'cancelled' });
}

/** The word that a failure inside the transcription carries for its answer. */
export function reasonOf(error: unknown): string | null {
  const reason = (error as { reason?: unknown } | null)?.reason;
  return typeof reason === 'string' ? reason : null;
}

/** An answer that also tells what went wrong, for the log and for the page's advice. */
export function failedWith(reason: string, error: unknown): { ok: false; reason: string; detail: string } {
  return { ok: false, reason, detail: error instanceof Error ? error.message : String(error) };
}
