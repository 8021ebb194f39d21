/*
 * Runs real programs, mostly Node with a short script, and checks what the calls return, how they
 * fail and when the programs are gone. Many tests use a program that prints its id and then runs
 * until it is stopped; the id lets `isRunning` ask the system about it, apart from what the call
 * reports. The last tests end the parent process instead, to see that its programs go with it.
 */
import { spawnSync } from 'node:child_process';
import type { Writable } from 'node:stream';
import { expect, test } from 'vitest';
import { nodeProgram } from '../../../test/node-program.ts';
import { posixTest } from '../../../test/posix.ts';
import { stopChildren } from './children.ts';
import {
  captureProcessOutput,
  checkBinary,
  type ProcessFailure,
  type ProcessResult,
  runProcess,
} from './run-process.ts';

const node = process.execPath;
const script = (code: string) => ['-e', code];

/** A program that reports its start and then keeps running. It ignores the given signals. */
const stubborn = (...signals: string[]) =>
  script(`${signals.map((name) => `process.on('${name}', () => console.log('${name}'));`).join('')}
    setInterval(() => {}, 1000); console.log(process.pid)`);

const isWindows = process.platform === 'win32';

/** A process that has ended can remain listed as "Z" for a while when its parent has ended, too. */
function isRunning(pid: number): boolean {
  // Signal 0 sends nothing. The call returns true for a running process and throws for a missing
  // one.
  if (isWindows) {
    try {
      return process.kill(pid, 0);
    } catch {
      return false;
    }
  }
  const { stdout } = spawnSync('ps', ['-o', 'stat=', '-p', String(pid)], { encoding: 'utf8' });
  // "Ss" counts as running. "Z+" doesn't, nor does the empty output for an unknown id.
  return /^[^Z]/.test(stdout.trim());
}

/**
 * Starts a program and aborts the call as soon as it runs. Returns how the call failed and which signals the program
 * got.
 */
async function abortWhenUp(args: string[], options: { killSignal?: NodeJS.Signals; killGraceMs: number }) {
  const abort = new AbortController();
  let said = '';
  let aborted = 0;
  // The first output proves that the program has set up its signal handlers, since it prints its
  // id last. Only then is the call aborted, or the signal could arrive too early to be ignored.
  const onStdout = (text: string) => {
    said += text;
    // Keeps the time of the first abort, because the names of caught signals arrive here later,
    // too.
    aborted ||= Date.now();
    abort.abort();
  };
  const failure = await runProcess(node, args, { ...options, signal: abort.signal, onStdout }).then(
    () => expect.unreachable(),
    (error: ProcessFailure) => error,
  );
  // The id is the first line, and each line after it names a signal that the program caught.
  const [pid, ...heard] = said.trim().split('\n');
  return { failure, pid: Number(pid), heard, ms: Date.now() - aborted };
}

test('Korean output that arrives in torn bytes stays whole', async () => {
  // Each syllable takes three bytes in UTF-8, so the first four bytes are '안' and one byte of '녕'.
  const text = '안녕하세요 — 자막';
  // The program writes half of the second syllable, and waits until the first has arrived on both outputs.
  const torn = script(`const bytes = Buffer.from('${text}');
    const write = (part) => [process.stdout, process.stderr].forEach((out) => out.write(part));
    process.stdin.on('data', () => {}).on('end', () => write(bytes.subarray(4)));
    write(bytes.subarray(0, 4));`);
  const heard = { stdout: '', stderr: '' };
  let input: Writable | undefined;
  // Lets the program go on once both outputs have given exactly '안'. If the torn byte were passed
  // on as a broken character, the texts would differ, the input would stay open and the test would
  // time out.
  const hear = (output: keyof typeof heard) => (piece: string) => {
    heard[output] += piece;
    if (heard.stdout === '안' && heard.stderr === '안') input!.end();
  };
  const result = await runProcess(node, torn, {
    feed: (stream) => {
      input = stream;
    },
    onStdout: hear('stdout'),
    onStderr: hear('stderr'),
  });
  expect(result).toEqual({ stdout: text, stderr: text });
  expect(heard).toEqual(result);
});

test('a failed program tells what it wrote and how it was called', async () => {
  // The message is the trimmed error output, while `stdout` keeps its line end.
  const args = script(`console.log('half'); console.error(' no such stream '); process.exitCode = 3`);
  await expect(runProcess(node, args)).rejects.toMatchObject({
    message: 'no such stream',
    code: 3,
    stdout: 'half\n',
    command: node,
    args,
  });
  // Without error output, the message names the program and its code instead.
  await expect(runProcess(node, script('process.exit(4)'))).rejects.toThrow(`${node} exited with code 4`);
  await expect(runProcess('/no/such/program', [])).rejects.toMatchObject({ code: 'ENOENT' });
  // A missing program is an answer here, not a failure, so the promise resolves.
  await expect(checkBinary('ffmpeg', '/no/such/program')).resolves.toMatchObject({
    available: false,
    command: '/no/such/program',
  });
  await expect(checkBinary('ffmpeg')).resolves.toMatchObject({
    available: true,
    version: expect.stringContaining('ffmpeg version'),
  });
});

posixTest(
  'a stop without a signal of its own fails at once, and the program is gone soon after',
  async () => {
    const { failure, pid } = await abortWhenUp(stubborn('SIGTERM'), { killGraceMs: 1000 });
    expect(failure.message).toBe(`${node} cancelled`);
    expect(failure.stdout).toBe(`${pid}\n`);
    // The program ignores SIGTERM, so it is still there when the call has failed. It goes only
    // after the grace period.
    expect(isRunning(pid)).toBe(true);
    await expect.poll(() => isRunning(pid)).toBe(false);
  },
);

// `graces` counts the grace periods that a program outlives. One that ignores both signals has to
// last through two of 200 ms, so its call takes about 400 ms. The first case has a grace of a
// minute, which would show at once if the call waited it out.
posixTest.each([
  { name: 'closes at once', ignored: [], graceMs: 60_000, graces: 0 },
  { name: 'needs SIGTERM', ignored: ['SIGINT'], graceMs: 200, graces: 1 },
  { name: 'ignores both', ignored: ['SIGINT', 'SIGTERM'], graceMs: 200, graces: 2 },
])('a stop with SIGINT waits for a program that $name', async ({ ignored, graceMs, graces }) => {
  const options = { killSignal: 'SIGINT', killGraceMs: graceMs } as const;
  const { failure, pid, heard, ms } = await abortWhenUp(stubborn(...ignored), options);
  expect(failure.message).toBe(`${node} cancelled`);
  // Programs report just the signals that they ignore, so this also checks that SIGINT came before
  // SIGTERM.
  expect(heard).toEqual(ignored);
  // Timers and clock may differ by a few milliseconds, so two graces of 200 ms pass from 395 ms
  // on.
  expect(ms).toBeGreaterThanOrEqual(graces * graceMs - 5);
  await expect.poll(() => isRunning(pid)).toBe(false);
});

test('the first stop is the one that is told', async () => {
  // The timeout comes at 500 ms, and its SIGINT is ignored. The abort follows at about 1500 ms,
  // before the grace ends at 2000 ms, and must not replace the first reason. Half a second is told
  // as 1s.
  const seconds = runProcess(node, stubborn('SIGINT'), {
    timeoutMs: 500,
    killSignal: 'SIGINT',
    killGraceMs: 1500,
    signal: AbortSignal.timeout(1500),
  });
  await expect(seconds).rejects.toThrow(`${node} timed out after 1s`);
  await expect(runProcess(node, stubborn(), { signal: AbortSignal.abort() })).rejects.toThrow('cancelled');
});

test('captured data ends at its cap, its limit and its signal', async () => {
  const bytes = (count: number) => script(`process.stdout.write(Buffer.alloc(${count}, 7))`);
  // The cap is inclusive: 100,000 bytes pass, and one more makes the call fail.
  await expect(captureProcessOutput(node, bytes(100_000), { maxBytes: 100_000 })).resolves.toHaveLength(
    100_000,
  );
  await expect(captureProcessOutput(node, bytes(100_001), { maxBytes: 100_000 })).rejects.toThrow(
    /^node(\.exe)? /,
  );
  await expect(captureProcessOutput(node, stubborn(), { timeoutMs: 100 })).rejects.toMatchObject({
    message: 'timeout',
    code: 'timeout',
  });
  await expect(captureProcessOutput(node, stubborn(), { signal: AbortSignal.abort() })).rejects.toMatchObject(
    {
      code: 'aborted',
    },
  );
  const both = script(`process.stdout.write('a'); process.stderr.write('설명')`);
  // Asking for error output changes the result from a plain buffer to an object with both outputs.
  await expect(captureProcessOutput(node, both, { stderrBytes: 1000 })).resolves.toEqual({
    stdout: Buffer.from('a'),
    stderr: '설명',
  });
  // The message keeps the end of the error output: 298 of the 3000 syllables, '끝' and the space
  // make 300 characters, and the space is then trimmed.
  const failing = script(`process.stderr.write('가'.repeat(3000) + '끝 '); process.exitCode = 2`);
  await expect(captureProcessOutput(node, failing)).rejects.toThrow(/^node(\.exe)? 2: 가{298}끝$/);
});

test('ending this process ends its programs, on every road', async () => {
  const pids: number[] = [];
  // One program ends at SIGINT, its stop signal. The other ignores that and has to be killed after
  // the grace period of `stopChildren`.
  const calls = ['SIGTERM', 'SIGINT'].map((ignored) =>
    runProcess(node, stubborn(ignored), {
      killSignal: 'SIGINT',
      // Skips the signal names that the programs print later, which are no ids.
      onStdout: (text) => text.trim().match(/^\d+$/) && pids.push(Number(text)),
    }).catch((error: unknown) => error),
  );
  await expect.poll(() => pids.length).toBe(2);
  await stopChildren(200);
  expect(pids.map(isRunning)).toEqual([false, false]);
  // The calls reject when their programs are stopped. The `catch` above turns that into a value,
  // so that it doesn't fail the test.
  await Promise.all(calls);

  // Two ways in which the core can end without stopping its programs: it exits, or it is killed.
  for (const end of ['process.exit(0)', 'process.kill(process.pid, 9)']) {
    // This core starts a program of its own, passes on its id and ends in the callback of that
    // write, so that the id is out before the process is gone.
    const program = await nodeProgram(
      `import { runProcess } from './run-process.ts';
    runProcess(process.execPath, ['-e', 'console.log(process.pid); setInterval(() => {}, 1000)'], {
      killSignal: 'SIGINT', onStdout: (pid) => process.stdout.write(pid, () => ${end}) })`,
      import.meta.dirname,
    );
    // A killed core makes the call reject, but the failure carries `stdout` as a result does, so
    // the id can be read either way.
    const core = await runProcess(node, ['--input-type=module', '-e', program]).catch(
      (killed: ProcessResult) => killed,
    );
    expect(Number(core.stdout)).toBeGreaterThan(0);
    // After an exit the core has signalled the program itself; after a kill only the watcher
    // script is left to do it.
    await expect.poll(() => isRunning(Number(core.stdout)), { timeout: 90_000 }).toBe(false);
  }
});

test.runIf(process.platform === 'linux')(
  'ffmpeg that finds no room for the end of its file has failed',
  async () => {
    // Each write to /dev/full fails as on a full disk. Without flushing, the short sound can stay
    // in ffmpeg's buffer until the file is closed, so the error comes at the very end.
    const args = [
      '-v',
      'error',
      '-y',
      '-f',
      'lavfi',
      '-i',
      'sine=d=0.1',
      '-f',
      'wav',
      '-flush_packets',
      '0',
      '/dev/full',
    ];
    await expect(runProcess('ffmpeg', args)).rejects.toThrow('No space left on device');
  },
);
