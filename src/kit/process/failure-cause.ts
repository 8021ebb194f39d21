/** Tells the log why work on this computer failed, without paths or texts of the user. */
import { basename } from 'node:path';
import { ProcessFailure } from './run-process.ts';

/**
 * Answers of the system that ffmpeg repeats. All else in its output stays out, because it quotes file names and the words
 * on text cards.
 */
const SYSTEM_ANSWERS =
  /No such file or directory|Permission denied|Cannot allocate memory|Resource temporarily unavailable|Too many open files|No space left on device|Input\/output error|Invalid data found/g;

/** The innermost of our own functions in a stack trace. */
const OWN_FUNCTION = /^ +at (?:async )?([\w.$]+) \((?!node:)/m;

export function causeOf(error: unknown): string {
  if (error instanceof ProcessFailure) {
    const { command = 'program', end = error.code, stderr = '' } = error;
    return [basename(command), end, ...new Set(stderr.match(SYSTEM_ANSWERS))].join(' ');
  }
  if (!(error instanceof Error)) return typeof error;
  const { name, code, syscall, message, stack = '' } = error as NodeJS.ErrnoException;
  const place = OWN_FUNCTION.exec(stack.slice(stack.indexOf(message) + message.length))?.[1];
  return [code ?? name, syscall, place && `in ${place}`].filter(Boolean).join(' ');
}
