// A packaged copy ignores the test switches, so it runs on a virtual display, and the stand-in records what it sends.
import { spawnSync } from 'node:child_process';
import { appendFileSync, cpSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { type Event, parseEnvelope } from '@sentry/core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { writeUserOff } from '#diagnostics/telemetry/gate.ts';
import { startDisplay } from './display.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { newFolder, spawnCore } from './harness.ts';
import { soon } from './soon.ts';

const hasDisplayServer = !spawnSync('Xvfb', ['-help']).error;

/** Throws only after the server's hello has arrived, since the hello decides whether errors are reported. */
const ERRING_PAGE = `setInterval(async () => {
  if ((await qxDesktop.shorts.appHello.get()).fresh) throw new Error('page ${homedir()}/설교 1.mp4');
}, 100);`;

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
    writeFileSync(join(buildDir, 'ui', 'erring.js'), ERRING_PAGE);
    appendFileSync(join(buildDir, 'ui', 'index.html'), '<script src="./erring.js"></script>');
    const display = await startDisplay();
    onTestFinished(display.close);
    const env = {
      ...standIn.env,
      DISPLAY: display.name,
      QX_POSTHOG_HOST: standIn.baseUrl,
    };

    const logFile = join(userDataDir, 'logs', 'app-0.log');
    const pageErrors = () => readFileSync(logFile, 'utf8').split('Error: page ').length - 1;

    /** Starts the copy once. Returns the number of error reports and the names of the events that it sent. */
    async function run({ sends }: { sends: boolean }) {
      reports.envelopes.length = 0;
      reports.events.length = 0;
      rmSync(logFile, { force: true });
      const core = spawnCore({
        buildDir,
        userDataDir,
        env: { ...env, QX_TELEMETRY_SELFTEST: sends ? '1' : '' },
      });
      await vi.waitFor(() => expect(pageErrors()).toBeGreaterThan(5), soon);
      if (sends) await vi.waitUntil(() => reports.envelopes.length >= 2, soon);
      core.child.kill('SIGTERM');
      await core.ended;
      if (sends) await vi.waitUntil(() => reports.events.length > 0, soon);
      return [reports.envelopes.length, reports.events.map(({ event }) => event)];
    }

    standIn.app.hello.telemetry = true;
    expect(await run({ sends: false })).toEqual([0, []]);
    expect(await run({ sends: true })).toEqual([2, ['app_opened']]);
    const errors = reports.envelopes.map((envelope) => {
      const [, [item]] = parseEnvelope(envelope);
      const { value, stacktrace } = (item![1] as Event).exception!.values![0]!;
      return [value, stacktrace!.frames!.at(-1)!.filename];
    });
    expect(errors.sort()).toEqual([
      ['page <path>', 'app:///ui/erring.js'],
      ['오류 수집 시험(본체) — <path>', expect.stringMatching(/^app:\/\/\/core\//)],
    ]);
    const sent = reports.envelopes.join();
    expect([homedir(), root, '설교'].filter((name) => sent.includes(name))).toEqual([]);

    writeUserOff(userDataDir, true);
    expect(await run({ sends: false })).toEqual([0, []]);
    writeUserOff(userDataDir, false);
    standIn.app.hello.telemetry = false;
    expect(await run({ sends: false })).toEqual([0, []]);
  },
);
