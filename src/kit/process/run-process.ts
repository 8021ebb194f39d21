import type { ChildProcessByStdio } from 'node:child_process';
import { constants, setPriority } from 'node:os';
import { basename } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { StringDecoder } from 'node:string_decoder';
import { errorFailCode } from '#shared/fail-codes.ts';
import { startLimit } from '../time-limit.ts';
import { ownChild, signalChild } from './children.ts';
import { spawnProgram } from './spawn-program.ts';

export interface ProcessResult {
  stdout: string;
  stderr: string;
}

/**
 * Why a program that was started gave no result. A program that couldn't be started throws the system's own error
 * instead.
 */
export class ProcessFailure extends Error {
  override name = 'ProcessFailure';
  /**
   * The exit code; absent when a signal ended the program. `captureProcessOutput` also uses 'timeout' and 'aborted'.
   */
  code?: number | 'timeout' | 'aborted';
  /** How the program ended, such as "exited with code 1". Absent after `captureProcessOutput`. */
  end?: string;
  stdout?: string;
  stderr?: string;
  /** The command line that failed. Only for logs, never for texts that users read. */
  command?: string;
  args?: readonly string[];

  constructor(
    message: string,
    fields: Partial<Pick<ProcessFailure, 'code' | 'end' | 'stdout' | 'stderr' | 'command' | 'args'>> = {},
  ) {
    super(message);
    Object.assign(this, fields);
  }
}

/** The signals of a program that crashed. All others come from outside. */
const CRASHED = /SIG(SEGV|ABRT|BUS|FPE|ILL|TRAP)$/;

/**
 * Whether a program refused its input or crashed on it. One that was stopped, or for which the computer had no room, says
 * nothing about its input.
 */
export const hasRefused = (error: unknown): boolean =>
  error instanceof ProcessFailure &&
  (typeof error.code === 'number' || CRASHED.test(error.end ?? '')) &&
  errorFailCode(error) === 'failed';

/**
 * The time limit in milliseconds for programs that usually need a few seconds. An old or busy computer may take a hundred
 * times as long, so the limit only ends a program that hangs.
 */
export const HANG_MS = 10 * 60_000;

export interface RunOptions {
  /** The program's working directory. */
  cwd?: string;
  /** The longest run in milliseconds. Undefined or 0 means no limit. */
  timeoutMs?: number;
  /** `timeoutMs` counts from the program's last output. For programs that report their progress. */
  timesSilence?: boolean;
  signal?: AbortSignal;
  /**
   * The signal that is sent to the program when the call is aborted. The call then fails only after the program has
   * ended, so that it no longer writes to files that the caller deletes. Without this option an aborted call fails
   * immediately.
   */
  killSignal?: NodeJS.Signals;
  killGraceMs?: number;
  /** Called with each piece of output. Characters are never split between two pieces. */
  onStdout?: (text: string) => void;
  onStderr?: (text: string) => void;
  /** Keeps only this many characters from the end of each output. */
  keepLast?: number;
  /** Lets programs go first for whose result the user waits. */
  givesWay?: boolean;
  /** Called with the program's input stream before `runProcess` returns. Without it the input is closed. */
  feed?: (input: Writable) => void;
}

/**
 * Matches the line with which ffmpeg reports that a file couldn't be completed. ffmpeg exits with 0 even when the disk
 * was too full for the last bytes.
 */
export const UNFINISHED_OUTPUT = /^(\[.*\] )?Error (writing trailer|closing file)/m;

const KILL_GRACE_MS = 5000;
/** Longer timers than this would fire immediately. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

function lowerPriority(pid: number | undefined): void {
  try {
    if (pid) setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL);
  } catch {
    // The program has already ended.
  }
}

/** Runs a program that outputs text. Resolves when it exits with code 0 and has completed its files. */
export function runProcess(
  command: string,
  args: readonly string[],
  options: RunOptions = {},
): Promise<ProcessResult> {
  const { signal, killSignal, onStdout, onStderr, keepLast = Infinity, timesSilence, feed } = options;
  const timeoutMs = options.timeoutMs || 0;
  const killGraceMs = options.killGraceMs || KILL_GRACE_MS;

  return new Promise((resolve, reject) => {
    const child = ownChild(
      spawnProgram(command, args, {
        cwd: options.cwd,
        stdio: [feed ? 'pipe' : 'ignore', 'pipe', 'pipe'],
      }),
      killSignal,
    ) as ChildProcessByStdio<Writable | null, Readable, Readable>;
    if (options.givesWay) lowerPriority(child.pid);
    // Errors of the input are ignored. When a program ends before reading everything, its exit code tells why.
    feed?.(child.stdin!.on('error', () => {}));
    let stdout = '';
    let stderr = '';
    let stopping: ProcessFailure | null = null;
    let settled = false;
    let limit: ReturnType<typeof startLimit> | undefined;

    const settle = (complete: () => void) => {
      settled = true;
      limit?.stop();
      signal?.removeEventListener('abort', onAbort);
      complete();
    };

    const afterGrace = (step: () => void) => {
      setTimeout(step, killGraceMs).unref();
    };

    const stop = (end: string) => {
      if (settled || stopping) return;
      const failure = new ProcessFailure(`${command} ${end}`, { end, stdout, stderr, command, args });
      stopping = failure;
      if (!killSignal) {
        signalChild(child, 'SIGTERM');
        afterGrace(() => signalChild(child, 'SIGKILL'));
        settle(() => reject(failure));
        return;
      }
      signalChild(child, killSignal);
      afterGrace(() => {
        signalChild(child, 'SIGTERM');
        afterGrace(() => {
          signalChild(child, 'SIGKILL');
          if (!settled) settle(() => reject(failure));
        });
      });
    };
    const onAbort = () => stop('cancelled');

    if (timesSilence)
      for (const stream of [child.stdout, child.stderr]) stream.on('data', () => limit?.restart());
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      stdout += text;
      if (stdout.length > keepLast) stdout = stdout.slice(-keepLast);
      onStdout?.(text);
    });
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      stderr += text;
      if (stderr.length > keepLast) stderr = stderr.slice(-keepLast);
      onStderr?.(text);
    });
    child.on('error', (error) => {
      // While a program is being stopped it may still write, so only its end or the grace periods settle the call.
      if (!settled && !stopping) settle(() => reject(error));
    });
    child.on('close', (code, signalName) => {
      if (settled) return;
      if (stopping) return settle(() => reject(stopping));
      if (code === 0 && !UNFINISHED_OUTPUT.test(stderr)) return settle(() => resolve({ stdout, stderr }));
      const end = signalName ? `was ended by ${signalName}` : `exited with code ${code ?? 'unknown'}`;
      const message = stderr.trim() || `${command} ${end}`;
      const failure = new ProcessFailure(message, {
        code: code ?? undefined,
        end,
        stdout,
        stderr,
        command,
        args,
      });
      settle(() => reject(failure));
    });

    if (timeoutMs > 0) {
      limit = startLimit(Math.min(timeoutMs, LONGEST_TIMER_MS), () =>
        stop(`timed out after ${Math.round(timeoutMs / 1000)}s`),
      );
    }
    if (signal?.aborted) onAbort();
    else signal?.addEventListener('abort', onAbort, { once: true });
  });
}

export interface CaptureOptions {
  /** The largest output. A program that writes more is killed, and the call fails. */
  maxBytes?: number;
  /** Gets the output piece by piece. Its length is then unlimited, nothing is kept, and the result is empty. */
  onStdout?: (chunk: Buffer) => void;
  timeoutMs?: number;
  signal?: AbortSignal;
  /** When this is above 0, the result also contains standard error, up to about this size. */
  stderrBytes?: number;
  /** The content of the program's standard input. */
  input?: Uint8Array;
}

const CAPTURE_MAX_BYTES = 64 * 1024 * 1024;
const STDERR_TAIL_LENGTH = 2000;

/** Runs a program that outputs binary data, and returns the bytes. When the call is aborted, the program is killed. */
export function captureProcessOutput(
  command: string,
  args: readonly string[],
  options: CaptureOptions & { stderrBytes: number },
): Promise<{ stdout: Buffer; stderr: string }>;
export function captureProcessOutput(
  command: string,
  args: readonly string[],
  options?: CaptureOptions & { stderrBytes?: undefined },
): Promise<Buffer>;
export function captureProcessOutput(
  command: string,
  args: readonly string[],
  {
    maxBytes = CAPTURE_MAX_BYTES,
    onStdout,
    timeoutMs = 0,
    signal,
    stderrBytes = 0,
    input,
  }: CaptureOptions = {},
): Promise<Buffer | { stdout: Buffer; stderr: string }> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) {
      reject(new ProcessFailure('aborted', { code: 'aborted' }));
      return;
    }
    const child = ownChild(spawnProgram(command, args, { stdio: 'pipe' }));
    // Errors of the input are ignored. When a program ends before reading everything, its exit code tells why.
    if (input) child.stdin.on('error', () => {}).end(input);
    const output: Buffer[] = [];
    let outputBytes = 0;
    const errors: Buffer[] = [];
    let errorBytes = 0;
    let tail = '';
    const tailDecoder = new StringDecoder('utf8');
    let stopped: 'timeout' | 'aborted' | null = null;

    const stop = (word: 'timeout' | 'aborted') => {
      stopped ??= word;
      signalChild(child, 'SIGKILL');
    };
    const onAbort = () => stop('aborted');
    const limit =
      timeoutMs > 0 ? startLimit(Math.min(timeoutMs, LONGEST_TIMER_MS), () => stop('timeout')) : undefined;
    signal?.addEventListener('abort', onAbort, { once: true });
    const release = () => {
      limit?.stop();
      signal?.removeEventListener('abort', onAbort);
    };

    child.stdout.on('data', (chunk: Buffer) => {
      if (onStdout) return onStdout(chunk);
      outputBytes += chunk.length;
      if (outputBytes <= maxBytes) output.push(chunk);
      else signalChild(child, 'SIGKILL');
    });
    child.stderr.on('data', (chunk: Buffer) => {
      tail = (tail + tailDecoder.write(chunk)).slice(-STDERR_TAIL_LENGTH);
      if (errorBytes >= stderrBytes) return;
      errors.push(chunk);
      errorBytes += chunk.length;
    });
    child.on('error', (error) => {
      release();
      reject(error);
    });
    child.on('close', (code) => {
      release();
      if (stopped) {
        reject(new ProcessFailure(stopped, { code: stopped }));
      } else if (code === 0 && outputBytes <= maxBytes) {
        const stdout = Buffer.concat(output);
        resolve(stderrBytes > 0 ? { stdout, stderr: Buffer.concat(errors).toString('utf8') } : stdout);
      } else {
        reject(new ProcessFailure(`${basename(command)} ${code}: ${tail.slice(-300).trim()}`));
      }
    });
  });
}

export type BinaryCheck =
  | { available: true; command: string; version: string }
  | { available: false; command: string; error: string };

/** Whether a media program can be started, and its version. `onAnswer` gets everything that it says about itself. */
export async function checkBinary(
  name: string,
  path = name,
  onAnswer: (text: string) => void = () => {},
): Promise<BinaryCheck> {
  try {
    const { stdout, stderr } = await runProcess(path, ['-version']);
    const text = stdout || stderr;
    onAnswer(text);
    const [firstLine = ''] = text.split('\n');
    return { available: true, command: path, version: firstLine.trim() || name };
  } catch (error) {
    const message = error instanceof Error ? error.message : '';
    return { available: false, command: path, error: message || `${name} is not available` };
  }
}
