import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { pathToFileURL } from 'node:url';
import { expect, onTestFinished, test } from 'vitest';
import { newFolder } from './harness.ts';

const SCRIPT = `const { isOnlyStart } = await import(${JSON.stringify(pathToFileURL('scripts/only-start.mjs').href)});
console.log(await isOnlyStart());
setInterval(() => {}, 1000);`;

test('one start at a time may change the folder, also after one was killed', async () => {
  const cwd = newFolder('한글 폴더');
  const start = async () => {
    const child = spawn(process.execPath, ['--input-type=module', '-e', SCRIPT], { cwd });
    onTestFinished(() => void child.kill('SIGKILL'));
    return { child, isAlone: String((await once(child.stdout, 'data'))[0]).trim() };
  };
  const first = await start();
  expect([first.isAlone, (await start()).isAlone]).toEqual(['true', 'false']);
  first.child.kill('SIGKILL');
  await once(first.child, 'exit');
  expect([(await start()).isAlone, (await start()).isAlone]).toEqual(['true', 'false']);
});
