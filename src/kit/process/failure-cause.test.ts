/*
 * Makes real programs and calls fail, and checks the line that `causeOf` makes of each error. The
 * inputs carry Korean words and home paths, and the anchored patterns leave no room for them where
 * they end in `$`.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { causeOf } from './failure-cause.ts';
import { runProcess } from './run-process.ts';

/**
 * Turns a rejection into a value to inspect. Work that succeeds fails the test.
 */
const thrownBy = (work: () => Promise<unknown>) =>
  work().then(
    () => expect.unreachable(),
    (error: unknown) => error,
  );

test('the log learns what failed, and no file name or text of the user', async () => {
  const drawText = "drawtext=text='비밀':fontfile=/home/kim/none.ttf";
  const refused = await thrownBy(() =>
    runProcess('ffmpeg', ['-i', '/home/kim/비밀.mp4', '-vf', drawText, '-f', 'null', '-']),
  );
  // Versions of ffmpeg end with different codes.
  expect(causeOf(refused)).toMatch(/^ffmpeg exited with code \d+ No such file or directory$/);
  const stopped = await thrownBy(() =>
    runProcess(process.execPath, ['-e', 'setInterval(() => {}, 1000)'], { timeoutMs: 1 }),
  );
  expect(causeOf(stopped)).toMatch(/^node(\.exe)? timed out/);
  expect(causeOf(await thrownBy(() => readFile('/home/kim/비밀.mp4')))).toMatch(/^ENOENT open/);
  function planCuts() {
    // The second line of the message imitates a stack frame. `causeOf` searches the stack after
    // the message, so `planCuts` is the first function it finds.
    throw new TypeError("비밀\n    at 비밀 isn't a word");
  }
  expect(causeOf(await thrownBy(async () => planCuts()))).toBe('TypeError in planCuts');
});
