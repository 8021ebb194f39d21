import { FAIL_CODES, type FailCode } from '#shared/fail-codes.ts';
import { PROGRESS_MARK } from './progress.ts';

const KEPT_LINES = 6;
const KEPT_CHARS = 700;
const PROGRESS_LINE = new RegExp(`^(?:\\[download\\] +\\d|${PROGRESS_MARK} |(?:frame|size)= *\\d)`);

/** A failure whose cause is known without reading its text. */
export class DownloadFailure extends Error {
  override name = 'DownloadFailure';
  readonly code: FailCode;

  constructor(code: FailCode, options?: ErrorOptions) {
    super(`the download failed: ${code}`, options);
    this.code = code;
  }
}

/**
 * The last words of a failed run. Its complaints come after its ordinary output, which is long enough to push them
 * out.
 */
export function getCompactProcessMessage(error: unknown): string {
  const { message, stderr, stdout } = Object(error) as Record<string, unknown>;
  const lines = [stdout, stderr, message]
    .flatMap((text) => (typeof text === 'string' ? text.split(/[\r\n]+/) : []))
    .map((line) => line.trim())
    .filter((line) => line && !PROGRESS_LINE.test(line));
  // The message often repeats the error output.
  return [...new Set(lines)].slice(-KEPT_LINES).join(' ').slice(-KEPT_CHARS);
}

/** The error's own code, else what `classify` makes of its last words. */
export function failCodeOf(error: unknown, classify: (text: string) => FailCode): FailCode {
  const own = FAIL_CODES.find((code) => code === Object(error).code);
  return own ?? classify(getCompactProcessMessage(error));
}

/** Whether asking the site anew may help. Every other failure would only come again. */
export const retryFresh = (code: FailCode): boolean => code === 'failed' || code === 'blocked';

export const isFormatMissing = (error: unknown): boolean =>
  /Requested format (?:is )?not available/i.test(getCompactProcessMessage(error));
