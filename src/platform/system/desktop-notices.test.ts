/*
 * Puts a shell script named `gdbus` first in the PATH, so that real child processes run without a
 * desktop's notification service. The script first fails, then plays both the call and the
 * monitor.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createDesktopNotices } from './desktop-notices.ts';

test.runIf(process.platform === 'linux')(
  'a notice comes under the application’s name, and a click finds its own',
  async () => {
    const dir = await mkdtemp(join(tmpdir(), 'notices-'));
    onTestFinished(() => rm(dir, { recursive: true }));
    onTestFinished(() => void vi.unstubAllEnvs());
    vi.stubEnv('PATH', [dir, process.env.PATH].join(delimiter));
    const stand = (script: string) => writeFile(join(dir, 'gdbus'), `#!/bin/sh\n${script}`, { mode: 0o755 });

    await stand('exit 1');
    const tell = createDesktopNotices('/앱/icon.svg');
    const clicked = vi.fn();
    expect(await tell({ title: '앱', body: '없음' }, clicked)).toBe(false);

    // Notice 6 has no handler, so its closing must be skipped; the click on 7 matches the id in
    // the answer. The sleep keeps the monitor alive until it is killed.
    await stand(`if [ "$1" = monitor ]; then
  echo "/org: org.freedesktop.Notifications.NotificationClosed (uint32 6, uint32 1)"
  echo "/org: org.freedesktop.Notifications.ActionInvoked (uint32 7, 'default')"
  exec sleep 60
fi
printf '%s\\n' "$@" > '${dir}/asked'
echo '(uint32 7,)'`);
    expect(await tell({ title: '앱', body: '"다" <b>&됐어요' }, clicked)).toBe(true);
    await vi.waitFor(() => expect(clicked).toHaveBeenCalledOnce(), { timeout: 30_000 });
    const asked = (await readFile(join(dir, 'asked'), 'utf8')).split('\n');
    // The file has one argument per line and ends with an empty piece. Counting from the end, the
    // slice leaves out that piece, the duration, the hints and the actions.
    expect(asked.slice(-9, -4)).toEqual([
      '"앱"',
      '0',
      '"/앱/icon.svg"',
      '"앱"',
      String.raw`"\"다\" &lt;b&gt;&amp;됐어요"`,
    ]);
  },
);
