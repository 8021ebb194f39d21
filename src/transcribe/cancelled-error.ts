/** What a stopped run fails with inside the transcription. */
export function cancelledError(): Error & { reason: string } {
  return Object.assign(new Error('cancelled'), { reason: 'cancelled' });
}

/** The word that a failure inside the transcription carries for its answer. */
export function reasonOf(error: unknown): string | null {
  const reason = (error as { reason?: unknown } | null)?.reason;
  return typeof reason === 'string' ? reason : null;
}
