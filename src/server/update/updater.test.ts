import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Updater, UpdaterEvents } from '#platform/types.ts';
import { sanitizeReleaseNotes, sanitizeUpdateError } from './feed-texts.ts';
import { createShortsUpdaterController } from './updater.ts';

const MINUTE = 60_000;
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function setUp({ isPackaged = true, updateFeedUrl = 'https://feed.invalid/', folder = process.cwd() } = {}) {
  const told = {} as UpdaterEvents;
  const world = { newest: '2.0.0', error: null as Error | null, isBusy: false, isUpdating: false };
  const component = {
    configure: vi.fn(),
    on: (name, listener) => void Object.assign(told, { [name]: listener }),
    check: vi.fn(async () => {
      told.checking();
      await Promise.resolve();
      if (world.error) throw world.error;
      told[world.newest === '1.0.0' ? 'up-to-date' : 'available']({ version: world.newest, bytes: 9 });
    }),
    download: vi.fn(async () => told.downloaded({ version: world.newest })),
    quitAndInstall: vi.fn(),
  } satisfies Updater;
  const updater = createShortsUpdaterController({
    app: { isPackaged, version: '1.0.0', appId: 'a', installRoot: folder },
    config: { updateFeedUrl, updatePublicKey: '', updateChannel: 'production', releaseChannel: 'stable' },
    component,
    isBusy: () => world.isBusy,
    onState() {},
    setUpdating: (isUpdating) => Object.assign(world, { isUpdating }),
  });
  const checkByHand = () => updater.checkForUpdates({ manual: true });
  return { updater, component, world, told, checkByHand };
}

test.each([
  [{ isPackaged: false }, null],
  [{ updateFeedUrl: 'http://feed.invalid' }, null],
  [{ folder: join(tmpdir(), 'no such disk') }, 'read-only-location'],
])('with %j nothing is ever asked', async (options, disabledReason) => {
  const { updater, component } = setUp(options);
  updater.initialize();
  expect(await updater.forceUpdate()).toMatchObject({
    phase: 'disabled',
    disabledReason,
    installStarted: false,
  });
  expect([component.check.mock.calls.length, vi.getTimerCount()]).toEqual([0, 0]);
});

test('checks come by themselves until there is an offer, and only errors that were asked for show', async () => {
  const { updater, component, world, checkByHand } = setUp();
  const after = async (ms: number, act?: () => unknown) => {
    await vi.advanceTimersByTimeAsync(ms);
    await act?.();
    const { phase, errorAsked } = updater.getState();
    return [component.check.mock.calls.length, phase === 'error' ? errorAsked : phase];
  };
  updater.initialize();
  world.error = new Error('net::ERR_FAILED');
  expect(await after(8000)).toEqual([1, false]);
  expect(await after(0, () => Promise.all([updater.checkForUpdates(), checkByHand()]))).toEqual([2, true]);
  Object.assign(world, { error: null, newest: '1.0.0' });
  expect(await after(0, checkByHand)).toEqual([3, 'up-to-date']);
  expect(await after(20_000, checkByHand)).toEqual([3, 'up-to-date']);
  world.newest = '2.0.0';
  expect(await after(60 * MINUTE)).toEqual([4, 'available']);
  expect(await after(0, checkByHand)).toEqual([5, 'available']);
  expect(component.download).not.toHaveBeenCalled();
});

test.each([
  [5, 'downloaded'],
  [11, 'up-to-date'],
])('an offer that is withdrawn and taken up after %i minutes ends as "%s"', async (minutes, phase) => {
  const { updater, world, checkByHand } = setUp();
  await checkByHand();
  world.newest = '1.0.0';
  vi.advanceTimersByTime(minutes * MINUTE);
  const answers = await Promise.all([updater.downloadUpdate(), updater.downloadUpdate()]);
  expect(answers).toMatchObject([{ phase }, { phase }]);
});

test('no restart cuts work of the core or the page, also work that began during the download', async () => {
  const { updater, component, world, told } = setUp();
  component.download.mockImplementation(async () => {
    world.isBusy = true;
    told.downloaded({ version: 'x' });
  });
  const held = { phase: 'downloaded', latestVersion: '2.0.0', installStarted: false, installBlocked: true };
  expect(await updater.forceUpdate()).toMatchObject(held);
  world.isBusy = false;
  updater.setActivity({ busy: true, reason: 'other' });
  expect(updater.installUpdate()).toMatchObject({ ...held, activityReason: 'saving' });

  updater.setActivity({ busy: false });
  for (const _ of [1, 2]) expect(updater.installUpdate().installStarted).toBe(true);
  vi.runAllTimers();
  expect([component.quitAndInstall.mock.calls.length, world.isUpdating]).toEqual([1, true]);
  told.error(new Error('bad signature of /Users/a'));
  expect([updater.getState().errorCode, world.isUpdating]).toEqual(['INTEGRITY_ERROR', false]);
});

test('an install that failed is told until the user tries again', async () => {
  const { updater, told, checkByHand } = setUp();
  updater.initialize();
  told['install-failed']();
  await vi.advanceTimersByTimeAsync(20 * MINUTE);
  expect(updater.getState()).toMatchObject({ phase: 'error', errorCode: 'INSTALL_FAILED', errorAsked: true });
  expect(await checkByHand()).toMatchObject({ phase: 'available', errorCode: null });
});

test("the feed's texts reach the page plain and short", () => {
  const long = '😀'.repeat(61);
  const notes = [
    {
      note: '<script>bad()</script><ul><li>- 빨라요 &amp;lt; 좋아요</li><LI>•  빨라요 &amp;lt; 좋아요</li ></ul>',
    },
    7,
    `## <b>제목</b>\r\n1) ${long}<br/>넷째`,
  ];
  expect(sanitizeReleaseNotes(notes)).toEqual(['빨라요 &lt; 좋아요', '제목', `${'😀'.repeat(59)}…`]);
  const errors = ['network 404', Object.assign(new Error('/Users/a'), { code: 'EPERM' })];
  expect(errors.map((error) => sanitizeUpdateError(error).errorCode)).toEqual(['FEED_NOT_READY', 'EPERM']);
});
