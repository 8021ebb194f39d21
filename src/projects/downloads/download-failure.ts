import { FAIL_CODES, type FailCode } from '#shared/fail-codes.ts';
import { PROGRESS_MARK } from './progress.ts';

const KEPT_LINES = 6;
const KEPT_CHARS = 700;
const PROGRESS_LINE = new RegExp(`^(?:\\[download\\] +\\d|${PROGRESS_MARK} |(?:frame|size)= *\\d)`);

/** An error whose fail code is already known, so that its text needn't be examined. */
export class DownloadFailure extends Error {
  override name = 'DownloadFailure';
  readonly code: FailCode;

  constructor(code: FailCode, options?: ErrorOptions) {
    super(`the download failed: ${code}`, options);
    this.code = code;
  }
}

/** The last lines of a failed program's output. Errors come after its normal output, which is too long to keep. */
export function getCompactProcessMessage(error: unknown): string {
  const { message, stderr, stdout } = Object(error) as Record<string, unknown>;
  const lines = [stdout, stderr, message]
    .flatMap((text) => (typeof text === 'string' ? text.split(/[\r\n]+/) : []))
    .map((line) => line.trim())
    .filter((line) => line && !PROGRESS_LINE.test(line));
  // The error's message often repeats its error output, so equal lines are kept once.
  return [...new Set(lines)].slice(-KEPT_LINES).join(' ').slice(-KEPT_CHARS);
}

/** The error's own fail code, or else the one that `classify` derives from its last lines. */
export function failCodeOf(error: unknown, classify: (text: string) => FailCode): FailCode {
  const own = FAIL_CODES.find((code) => code === Object(error).code);
  return own ?? classify(getCompactProcessMessage(error));
}

/** Whether reading the link again may help. Other failures would only happen again. */
export const retryFresh = (code: FailCode): boolean => code === 'failed' || code === 'blocked';

export const isFormatMissing = (error: unknown): boolean =>
  /Requested format (?:is )?not available/i.test(getCompactProcessMessage(error));
