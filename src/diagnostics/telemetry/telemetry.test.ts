import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Event, parseEnvelope } from '@sentry/core';
import { expect, onTestFinished, test } from 'vitest';
import { startStandIn } from '../../../test/fixtures/stand-in/stand-in.ts';
import { initSentry } from './error-client.ts';
import { readUserOff, writeUserOff } from './gate.ts';
import { createProductEvents } from './product-events.ts';

async function start() {
  const standIn = await startStandIn();
  const folder = mkdtempSync(join(tmpdir(), 'telemetry-'));
  onTestFinished(() => {
    standIn.close();
    rmSync(folder, { recursive: true });
  });
  return { standIn, folder, gate: { isOpen: true } };
}

test('settings in doubt count as the user’s no, and a write keeps their other fields', async () => {
  const { folder } = await start();
  const file = join(folder, 'settings.json');
  expect(readUserOff(folder)).toBe(false);
  for (const text of ['[]', '{"telemetryOff":', '{"telemetryOff":null}', '{"telemetryOff":"no","other":1}']) {
    writeFileSync(file, text);
    expect(readUserOff(folder), text).toBe(true);
  }
  expect(writeUserOff(folder, 'false')).toEqual({ ok: false, off: true });
  expect(writeUserOff(folder, false)).toEqual({ ok: true, off: false });
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ telemetryOff: false, other: 1 });
});

test('only the table’s events and values leave, and nothing once the gate has closed', async () => {
  const { standIn, gate } = await start();
  const { capture, flush } = createProductEvents({
    key: standIn.reports.buildConfig.posthogKey,
    host: `${standIn.baseUrl}/`,
    installId: 'install',
    version: '1.2',
    platform: 'darwin',
    flavor: 'church',
    isOn: () => gate.isOpen,
  });
  capture('toString');
  capture('video_imported', { source: '/home/kim/설교.mp4', title: '설교' });
  capture('export_done', { seconds: 47.3 });
  for (let count = 0; count < 250; count += 1) capture('app_opened');
  await flush();
  const base = {
    app_version: 'unknown',
    os: 'mac',
    $process_person_profile: false,
    $geoip_disable: true,
    flavor: 'church',
  };
  const { events } = standIn.reports;
  expect(events.slice(0, 2).map(({ properties }) => properties)).toEqual([base, { ...base, seconds: 50 }]);

  capture('app_opened');
  for (const isOpen of [false, true]) {
    gate.isOpen = isOpen;
    capture('app_opened');
    await flush();
  }
  expect(events).toHaveLength(200);
});

test('each error is reported once, twenty in a run, errors only, and what could not be sent waits on the disk', async () => {
  const { standIn, folder, gate } = await start();
  const queueFile = join(folder, 'queue.json');
  const client = initSentry({
    dsn: standIn.reports.buildConfig.sentryDsn,
    release: 'pomka@1.0.0',
    version: '1.0.0',
    appRoot: process.cwd(),
    queueFile,
    liveOk: () => gate.isOpen,
  });
  const arrived = () =>
    standIn.reports.envelopes.flatMap((text) => parseEnvelope(text)[1].map(([, item]) => item as Event));

  // The library tries again by itself, so the report may leave the disk for a moment.
  const goOnline = standIn.fail('POST /api/1/envelope/', 'drop');
  client.captureEvent({ message: 'while offline' });
  await expect.poll(() => readFileSync(queueFile, 'utf8')).toContain('while offline');
  goOnline();

  client.captureEvent({ type: 'transaction', transaction: '설교' });
  for (const user of ['kim', 'lee'])
    client.captureError(new Error(`no /home/${user}/a.mp4`, { cause: new Error('why') }), 'test');
  for (let count = 0; count < 25; count += 1) client.captureEvent({ message: `error ${count}` });
  await expect.poll(() => arrived().map(({ message }) => message)).toContain('while offline');
  await client.flush(20_000);

  expect(arrived()).toHaveLength(20);
  const errors = arrived().flatMap(({ exception }) => exception?.values ?? []);
  expect(errors.map(({ value }) => value)).toEqual(['why', 'no <path>']);
  expect(errors[1]!.stacktrace!.frames!.at(-1)!.filename).toBe(
    'app:///src/diagnostics/telemetry/telemetry.test.ts',
  );
  expect(standIn.reports.envelopes.join()).not.toMatch(/설교|kim/);
});
