// A packaged copy ignores the harness's switches, so it runs on a display of its own and is watched from the stand-in.
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, symlinkSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { type Event, parseEnvelope } from '@sentry/core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { writeUserOff } from '#diagnostics/telemetry/gate.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { newFolder, spawnCore } from './harness.ts';

const WAIT = { timeout: 30_000 };
const hasDisplayServer = !spawnSync('Xvfb', ['-help']).error;

async function startDisplay(): Promise<string> {
  const server = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1440x900x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  onTestFinished(() => void server.kill());
  const [number] = await once(server.stdout, 'data');
  return `:${String(number).trim()}`;
}

test.runIf(hasDisplayServer)(
  'a packaged copy reports from its second run on, until the user or the server says no',
  async () => {
    const standIn = await startStandIn();
    onTestFinished(standIn.close);
    const { reports } = standIn;
    const root = newFolder('packaged');
    const buildDir = join(root, 'resources', 'app');
    const userDataDir = join(root, 'data');
    cpSync('build', buildDir, {
      recursive: true,
      filter: (path) => !path.startsWith(join('build', 'assets')),
    });
    symlinkSync(resolve('node_modules'), join(buildDir, 'node_modules'));
    writeFileSync(join(buildDir, 'build-config.json'), JSON.stringify(reports.buildConfig));
    const env = {
      ...standIn.env,
      DISPLAY: await startDisplay(),
      QX_POSTHOG_HOST: standIn.baseUrl,
      QX_TELEMETRY_SELFTEST: '1',
    };

    /** Answers how many error reports and events it sent. A run that starts its client raises the self test's error. */
    async function run(raisesError: boolean) {
      reports.envelopes.length = 0;
      reports.events.length = 0;
      const asked = standIn.requests('/api/app/hello').length;
      const core = spawnCore({ buildDir, userDataDir, env });
      await vi.waitUntil(() => standIn.requests('/api/app/hello').length > asked, WAIT);
      await vi.waitUntil(() => existsSync(join(userDataDir, 'app-hello.json')), WAIT);
      if (raisesError) await vi.waitUntil(() => core.output().includes('오류 수집 시험'), WAIT);
      core.child.kill('SIGTERM');
      await core.ended;
      return [reports.envelopes.length, reports.events.map(({ event }) => event)];
    }

    standIn.app.hello.telemetry = true;
    expect(await run(false)).toEqual([0, []]);
    expect(await run(true)).toEqual([1, ['app_opened']]);
    const [, [item]] = parseEnvelope(reports.envelopes[0]!);
    const error = (item![1] as Event).exception!.values![0]!;
    expect(error.value).toBe('오류 수집 시험(본체) — <path>');
    expect(error.stacktrace!.frames!.at(-1)!.filename).toMatch(/^app:\/\/\/core\//);
    expect([homedir(), root].filter((name) => reports.envelopes[0]!.includes(name))).toEqual([]);

    writeUserOff(userDataDir, true);
    expect(await run(false)).toEqual([0, []]);
    writeUserOff(userDataDir, false);
    standIn.app.hello.telemetry = false;
    expect(await run(true)).toEqual([0, []]);
  },
);
