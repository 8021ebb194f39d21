/**
 * Returns a code for why extracting a source's sound in one pass has failed. The caller then tries it piece by piece.
 */

const VALIDATION_FAILED = 'SHORTS_AUDIO_VALIDATION_FAILED';

type AudioValidationReason =
  | 'chunk-count-mismatch'
  | 'empty-chunk'
  | 'unreadable-chunk'
  | 'audio-format-mismatch'
  | 'chunk-duration-mismatch'
  | 'chunk-timeline-gap';

export function createAudioValidationError(reason: AudioValidationReason): Error {
  return Object.assign(new Error('Single-pass audio chunk validation failed'), {
    code: VALIDATION_FAILED,
    reason,
  });
}

export function getAudioExtractionFailureReason(error: unknown): string {
  const { code, reason } = (error ?? {}) as { code?: unknown; reason?: unknown };
  if (code === VALIDATION_FAILED) return typeof reason === 'string' ? reason : 'validation-failed';
  return code === 'SHORTS_AUDIO_FALLBACK_FORCED' ? 'forced-for-test' : 'single-pass-process-failed';
}
