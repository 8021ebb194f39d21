/** How one cut is read from a file. */
import { decimalText } from '#shared/numbers.ts';

const lengthArg = (seconds: number) => ['-t', decimalText(Math.max(0.05, seconds || 0))];

/**
 * Seeks before the input, which is exact and fast. A seek behind it would drop the first seconds after the filters
 * ran, and captions burned in the same run would come early. With further inputs the length belongs to the next
 * one: the caller then repeats it for the output.
 */
export function buildClipSeekArgs(
  videoPath: string,
  { startSeconds, durationSeconds }: { startSeconds: number; durationSeconds: number },
): string[] {
  return ['-ss', decimalText(Math.max(0, startSeconds || 0)), '-i', videoPath, ...lengthArg(durationSeconds)];
}

/**
 * Reads a prepared camera file from its beginning. Its sound begins a frame before its first picture, and even a
 * seek to 0 would drop that sound and leave a gap at the cut.
 */
export function buildPreparedClipArgs(filePath: string, durationSeconds: number): string[] {
  return ['-i', filePath, ...lengthArg(durationSeconds)];
}
