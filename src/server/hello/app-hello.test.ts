/*
 * Tests the hello to the server, what is kept of its answer, and the list of seen notices. Each
 * `start` from one `setUp` shares the same data folder and mocked clock, so a later `start` acts
 * like a restart that finds what an earlier one stored. The last two tests call `resultOf` and
 * `createNoticesSeen` directly.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startStandIn } from '../../../test/fixtures/stand-in/stand-in.ts';
import { createOwnServer } from '../own-server.ts';
import { createAppHello } from './app-hello.ts';
import { createNoticesSeen } from './notices-seen.ts';
import { resultOf } from './stored-hello.ts';

const WEEK_MS = 604_800_000;
const NOTICE = { id: 'n:1', title: ' 소식 ', body: '', level: 'warn' };

async function setUp() {
  const standIn = await startStandIn();
  const userDataDir = mkdtempSync(join(tmpdir(), 'hello-'));
  onTestFinished(() => {
    standIn.close();
    rmSync(userDataDir, { recursive: true });
  });
  const now = vi.fn(() => 0);
  const onChange = vi.fn();
  const start = ({ version = '1.0.0', baseUrl = standIn.baseUrl } = {}) => {
    const server = createOwnServer({ baseUrl, getAccessToken: async () => 'token' });
    return createAppHello({
      server,
      userDataDir,
      version,
      platform: 'win',
      isSignedIn: () => true,
      onChange,
      now,
    });
  };
  return { standIn, userDataDir, now, onChange, start };
}

test('an answer holds for a week without the server, and never against the version that it asked for', async () => {
  const { standIn, now, onChange, start } = await setUp();
  Object.assign(standIn.app.hello, {
    minVersion: '1.1.0',
    telemetry: true,
    inviteOnly: true,
    notices: [NOTICE],
  });
  const held = { mustUpdate: true, telemetry: true, inviteOnly: true, notices: [NOTICE], stale: false };
  expect(await start().run()).toMatchObject(held);

  // The runs below must still give `held` after this answer, so what the first start stored at
  // time 0 has to survive it.
  standIn.fail('/api/app/hello', { json: { minVersion: 2 } });
  onChange.mockClear();
  now.mockReturnValue(WEEK_MS);
  const hello = start();
  expect(hello.settled()).toBe(false);
  for (const _ of [1, 2]) expect(await hello.run()).toMatchObject(held);
  expect([hello.settled(), onChange.mock.calls.length]).toEqual([true, 1]);
  // `mustUpdate` is worked out for the version that is running now: 1.1.0 meets the stored minimum
  // of 1.1.0, while 1.0.0 didn't.
  expect(start({ version: '1.1.0' }).last()).toMatchObject({ ...held, mustUpdate: false });

  // Exactly one week still counted above; one millisecond more makes the answer stale.
  now.mockReturnValue(WEEK_MS + 1);
  const nothing = { mustUpdate: false, telemetry: false, inviteOnly: false, notices: [], stale: true };
  expect(hello.last()).toMatchObject(nothing);
});

test('a hello names the installation and nobody else, and a burst of refusals makes one', async () => {
  const { standIn, userDataDir, now, start } = await setUp();
  writeFileSync(join(userDataDir, 'install-id'), 'C56A4180-65AA-42EC-A945-5FD21DEC0538\n');
  const hello = start();
  await Promise.all([hello.run(), hello.signedIn()]);
  const install = readFileSync(join(userDataDir, 'install-id'), 'utf8').trim();
  expect(install).toBe(install.toLowerCase());
  expect(start().installId()).toBe(install);
  const json = { install, version: '1.0.0', platform: 'win', signedIn: true };
  // The array's length is compared too, so the two overlapping calls must have made one request.
  // The empty `bearer` shows that the token isn't sent, although `getAccessToken` would give one.
  expect(standIn.requests()).toMatchObject([{ bearer: '', json }]);

  const call = vi.fn(async () => ({ kind: 'never-sent' }) as const);
  const server = { isConfigured: true, call };
  const refused = createAppHello({
    ...json,
    platform: 'win',
    server,
    userDataDir,
    isSignedIn: () => true,
    onChange() {},
    now,
  });
  // The two expected calls fit the times 0 and 60_000, as the other two lie within a minute of the
  // first. Waiting for `setImmediate` lets each call finish, so that the clock and not a running
  // request holds the next one back.
  for (const time of [0, 1, 59_999, 60_000]) {
    now.mockReturnValue(time);
    refused.updateRequired();
    await new Promise(setImmediate);
  }
  expect(call).toHaveBeenCalledTimes(2);
});

test('without a server the run is settled at once', async () => {
  const { onChange, start } = await setUp();
  const hello = start({ baseUrl: '' });
  expect([await hello.run(), hello.settled(), onChange.mock.calls.length]).toEqual([null, true, 1]);
});

test('what is wrong in an answer costs only itself', () => {
  const link = { linkLabel: '보기', linkUrl: 'https://a.invalid/' };
  // Each of these faults drops its whole notice. The http link below costs only the link, so that
  // notice comes back as plain `NOTICE`. It and 19 of the 25 good ones make 20, so dropped notices
  // don't use up the limit.
  const faults = [{ id: 'a b' }, { title: ' ' }, { body: null }, { level: 'loud' }];
  const notices = [
    ...faults.map((fault) => ({ ...NOTICE, ...fault })),
    { ...NOTICE, ...link, linkUrl: 'http://a.invalid/' },
    ...Array(25).fill({ ...NOTICE, ...link, more: 1 }),
  ];
  expect(resultOf({ minVersion: 'v2', mustUpdate: 1, telemetry: 'true', notices })).toEqual({
    minVersion: null,
    mustUpdate: false,
    telemetry: false,
    inviteOnly: false,
    notices: [NOTICE, ...Array(19).fill({ ...NOTICE, ...link })],
  });
});

test('the last two hundred notices are remembered as seen', async () => {
  const { userDataDir } = await setUp();
  const ids = Array.from({ length: 200 }, (_, index) => `n${index}`);
  writeFileSync(join(userDataDir, 'notices-seen.json'), JSON.stringify({ v: 1, ids: [...ids, 7] }));
  const { add, list } = createNoticesSeen(userDataDir);
  // Adding 'n0' again moves it to the end. 'new' would then be number 201, so the oldest, 'n1',
  // goes, and the list starts with 'n2'. The stored 7 is no text and is left out.
  expect(['n0', 'new', 'no id'].map(add)).toEqual([true, true, false]);
  expect(list()).toEqual([...ids.slice(2), 'n0', 'new']);
  // A file's path is given as the folder here, so nothing can be stored, and `add` has to return
  // false instead of throwing.
  expect(createNoticesSeen(join(userDataDir, 'notices-seen.json')).add('n0')).toBe(false);
});
