/*
 * Starts the whole application, core and browser window, and checks how it begins, runs and ends.
 * The ways of ending get the most attention: closing the window, the quit key and a signal must
 * lose no data and leave no process. For that, `saveWhileLeaving` starts writes at the last
 * moment, the test ends the application in its own way, and `expectSaved` reads the folder
 * afterwards. Other tests use `spawnCore` for starts that are meant to stop early, where no page
 * can be driven.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { BRIDGE } from '#bridge/bridge-table.ts';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { endlessFilm } from './endless-film.ts';
import { sendGarbage } from './garbage.ts';
import { handsOn } from './hands.ts';
import { type App, newFolder, processesOn, spawnCore, startApp } from './harness.ts';

/** Makes the page save at the last moment: a large value just before it is closed, and a mark while it unloads. */
async function saveWhileLeaving({ page }: App): Promise<void> {
  await page.evaluate(() => {
    const { held, shorts } = qxDesktop!;
    // This save starts only while the page unloads, so the core must still accept calls after the
    // window has begun to close.
    addEventListener('pagehide', () => void shorts.onboarding.coach({ panel: 'on-leaving' }));
    // The text takes three bytes a character in UTF-8, about 3 MB, so the write is likely to be
    // under way still when the closing begins. Its promise is left alone on purpose.
    void held.put({ projectId: 'one', kind: 'recommend', value: '가'.repeat(1_000_000) });
  });
}

async function expectSaved({ userDataDir, ended }: App): Promise<void> {
  // Waiting for the end comes first, since the files are final only then.
  expect(await ended).toBe(0);
  const read = (...path: string[]) => JSON.parse(readFileSync(join(userDataDir, ...path), 'utf8'));
  // A file cut short would already fail as JSON, and the length shows that no character is
  // missing.
  expect(read('held-results', 'one.recommend.json')).toHaveLength(1_000_000);
  expect(read('onboarding.json').coach).toEqual(['on-leaving']);
  // Processes of the browser may need a moment longer than the core, so this is retried.
  await vi.waitFor(() => expect(processesOn(userDataDir)).toEqual([]));
}

test('the page calls the core, plays a local video, and its window closes without a loss or an orphan', async () => {
  const app = await startApp({ env: { QX_REHEARSAL_NO_OPEN: '1' } });
  const { page, userDataDir } = app;
  expect(app.output()).not.toContain('without a handler');
  expect(await page.title()).toBe('Tessaline');
  expect(await page.evaluate(() => qxDesktop!.shorts.getRuntimeInfo())).toMatchObject({
    flavor: 'pomka',
    packaged: false,
    appVersion: expect.stringMatching(/-dev$/),
  });
  expect(await page.evaluate(() => qxDesktop!.shorts.checkFfmpeg())).toMatchObject({
    ffmpeg: { available: true },
  });
  expect(await page.evaluate(() => qxDesktop!.shorts.fontStep.get())).toMatchObject({ step: 'normal' });
  const pushed = await page.evaluate(async () => {
    // The listener is registered before the job starts, or the first push could go by unheard. The
    // video doesn't exist, but even a job that is bound to fail must show up.
    const rows = new Promise((heard) => qxDesktop!.jobs.onState(heard));
    await qxDesktop!.transcribe.start({ videoPath: '/nowhere.mp4' });
    return rows;
  });
  expect(pushed).toEqual([expect.objectContaining({ kind: 'transcribe' })]);

  // Errors of the page reach the log, up to a limit.
  const reports = await page.evaluate(() => {
    const { report } = qxDesktop!.shorts.diag;
    return Promise.all(Array.from({ length: 21 }, (_, at) => report({ message: `오류 ${at}` })));
  });
  // The reports are numbered 0 to 20. Twenty are accepted and the last is dropped, which is why
  // the log below ends with number 19.
  expect(reports.filter(({ ok }) => !ok)).toEqual([{ ok: false, dropped: true }]);
  expect(readFileSync(join(userDataDir, 'logs', 'app-0.log'), 'utf8')).toMatch(/Z \[renderer\] 오류 19\n$/);

  const opened = await page.evaluate(async () => {
    const { openPrivacy, openLink } = qxDesktop!.shorts;
    // Awaited one after the other, so that the lines in the file of opened links have a fixed
    // order. The refused address must be absent there.
    return [
      await openPrivacy(),
      await openLink('https://youtu.be/a'),
      await openLink('https://youtube.com/shorts/a'),
    ];
  });
  expect(opened).toEqual([{ ok: true }, { ok: false }, { ok: true }]);
  expect(readFileSync(join(userDataDir, 'rehearsal-opened.txt'), 'utf8')).toBe(
    'https://tessaline.invalid/privacy\nhttps://youtube.com/shorts/a\n',
  );

  // The name holds characters that mean something in a URL or need escaping: with a bare `#`, for
  // example, the rest of the path would be taken for a fragment.
  const video = join(userDataDir, 'assets', "한글 영상 #1, 100% it's.mp4");
  mkdirSync(join(userDataDir, 'assets'));
  // A key frame every 30 frames is one a second, so the seek to 4.5 lands between two of them.
  const source = ['-f', 'lavfi', '-i', 'testsrc2=s=320x568:r=30:d=6', '-pix_fmt', 'yuv420p', '-g', '30'];
  execFileSync('ffmpeg', ['-loglevel', 'error', ...source, video]);
  const played = await page.evaluate(
    async (src) => {
      const element = document.createElement('video');
      const next = (name: string) =>
        new Promise((done) => element.addEventListener(name, done, { once: true }));
      // Browsers let a muted video play without a click by the user.
      element.muted = true;
      element.src = src;
      await element.play();
      await next('timeupdate');
      element.pause();
      // The listener for `seeked` is added right after this, in the same turn, so the event can't
      // come before it.
      element.currentTime = 4.5;
      await next('seeked');
      return { at: element.currentTime, length: element.duration, width: element.videoWidth };
    },
    mediaSrc(createMediaProtocolUrl(video)),
  );
  expect(played).toEqual({ at: 4.5, length: 6, width: 320 });
  // The address is built the same way as the video's, so the 403 is about the file and not about a
  // malformed address.
  const secret = mediaSrc(createMediaProtocolUrl('/etc/hostname'));
  expect(await page.evaluate(async (src) => (await fetch(src)).status, secret)).toBe(403);

  // The user has lost sight of the window and starts the application once more.
  const session = await page.createCDPSession();
  const { windowId } = await session.send('Browser.getWindowForTarget');
  const windowState = async () =>
    (await session.send('Browser.getWindowBounds', { windowId })).bounds.windowState;
  await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } });
  expect(await windowState()).toBe('minimized');
  // The second start uses the same data folder. It has to hand over to the first one and end with
  // success, and the window that was minimised comes back.
  const second = spawnCore({ userDataDir });
  expect(await second.ended).toBe(0);
  expect(second.output()).toBe('앱이 이미 열려 있어요. 그 창을 써 주세요.\n');
  await vi.waitFor(async () => expect(await windowState()).toBe('normal'));

  await saveWhileLeaving(app);
  // The page may be gone before the call is answered, so its error is ignored.
  await page.close({ runBeforeUnload: true }).catch(() => {});
  await expectSaved(app);
});

test('the church edition has its own name, and quitting by its key loses nothing', async () => {
  const app = await startApp({ env: { QX_FLAVOR: 'church' } });
  const { page } = app;
  // The title may change after the page has loaded, hence the retry.
  await vi.waitFor(async () => expect(await page.title()).toBe('Tessaline 교회'));
  expect(await page.evaluate(() => qxDesktop!.shorts.getRuntimeInfo())).toMatchObject({ flavor: 'church' });
  expect(await page.evaluate(() => typeof qxDesktop!.church?.sermons)).toBe('function');
  expect(app.output()).toContain('[판 진단]');
  // Stopping, closing or dropping something that doesn't exist counts as a success.
  expect(await sendGarbage(app, { church: BRIDGE.church })).toEqual([
    'church:drama-stop',
    'church:photo-beat',
    'church:photo-close',
    'church:photo-render-drop',
    'church:song-drop',
  ]);

  // Reloading a page that is too busy to answer must not count as closing the window.
  await page.evaluate(() =>
    addEventListener('beforeunload', () => {
      // Blocks the page's only thread for a second and a half, so it can answer nothing while it
      // is being left.
      for (const until = Date.now() + 1500; Date.now() < until; );
    }),
  );
  await page.reload();

  // This also shows that the application survived the reload, since it calls the core from the
  // page.
  await saveWhileLeaving(app);
  await page.keyboard.down('Control');
  // The application may quit before it confirms the key press, so the promise may never settle.
  void page.keyboard.press('q').catch(() => {});
  await expectSaved(app);
});

// Both ways must lead to the same result, the empty list from `film.left()` at the end.
test.each(['by a signal', 'by its window, once the question is answered'])(
  'the application ends %s during a render, and leaves nothing of it',
  async (way) => {
    const film = endlessFilm();
    const app = await startApp(film.start);
    await film.begin(app);
    if (way === 'by a signal') await app.quit();
    else {
      const { press, sees, picture } = handsOn(app);
      // Does what the window's close button does.
      const close = () => void app.page.close({ runBeforeUnload: true }).catch(() => {});
      // The first close is called off with the button that goes on with the render. The two after
      // it come in quick succession and must still end in a question that can be answered.
      close();
      await sees('영상을 만들고 있어요');
      await picture('close question');
      await press('계속하기');
      close();
      close();
      await sees('영상을 만들고 있어요');
      // While the question is open the render still has its things in place; without this check,
      // the empty list at the end would prove little.
      expect(film.left()).not.toEqual([]);
      // Answering ends the application, possibly before the click is confirmed, so the press isn't
      // awaited.
      void press('그냥 끄기').catch(() => {});
      expect(await app.ended).toBe(0);
    }
    expect(film.left()).toEqual([]);
  },
);

test('an earlier folder is moved in whole before the start, and a signal loses nothing', async () => {
  const base = newFolder('moved');
  const earlier = join(base, 'tessaline-desktop');
  // With 200 folders, a start that didn't wait for the move would be likely to show up in the
  // count.
  for (let project = 0; project < 200; project++) {
    mkdirSync(join(earlier, 'projects', `project-${project}`), { recursive: true });
    writeFileSync(join(earlier, 'projects', `project-${project}`, 'project.json'), '{}');
  }
  const app = await startApp({ userDataDir: join(base, 'Tessaline') });
  // Checked once and without a retry: the move has to be complete when `startApp` returns.
  expect(existsSync(earlier)).toBe(false);
  expect(readdirSync(join(app.userDataDir, 'projects'))).toHaveLength(200);
  await saveWhileLeaving(app);
  app.child.kill('SIGTERM');
  await expectSaved(app);
});

test('while the earlier application runs, a notice says so and nothing is written', async () => {
  const base = newFolder('blocked');
  const temp = newFolder('temp');
  const earlier = join(base, 'tessaline-desktop');
  mkdirSync(join(earlier, 'projects', 'one'), { recursive: true });
  // Chromium marks a profile in use by a link named after the host and the process id. The id of
  // the test itself belongs to a live process, so the earlier application seems to be running.
  symlinkSync(`${hostname()}-${process.pid}`, join(earlier, 'SingletonLock'));
  const userDataDir = join(base, 'Tessaline');
  const { child, ended, output } = spawnCore({ userDataDir, env: { TMPDIR: temp } });
  await vi.waitFor(() => expect(output()).toMatch(/^ready data:text\/html/m));
  // The dot stops at the end of the line, so this takes the address and no later output. The wait
  // above guarantees a match.
  const [address] = /data:.*/.exec(output())!;
  expect(decodeURIComponent(address)).toContain('예전 앱(tessaline-desktop)을 닫고 다시 켜 주세요');
  child.kill('SIGTERM');
  expect(await ended).toBe(0);
  // The new folder wasn't even created, so the next start finds everything as it was.
  expect(readdirSync(base)).toEqual(['tessaline-desktop']);
  expect(readdirSync(temp).filter((name) => name.includes('closing'))).toEqual([]);
});

test('a start that leads nowhere tells the reason and what to do', async () => {
  // A path below a plain file fails with ENOTDIR for any user, whereas missing permissions
  // wouldn't stop an administrator.
  const taken = join(newFolder('taken'), 'file');
  writeFileSync(taken, '');
  const starts = [
    spawnCore({ userDataDir: join(taken, 'data') }),
    spawnCore({ env: { QX_DESKTOP_BROWSER: '/gone' } }),
  ];
  expect(await Promise.all(starts.map(({ ended }) => ended))).toEqual([1, 1]);
  // The patterns are anchored at both ends, and a dot matches no line break, so each start prints
  // exactly two lines: the reason, then the advice.
  expect(starts.map(({ output }) => output())).toEqual([
    expect.stringMatching(/^The application's data can't be written\. \(ENOTDIR.*\)\n앱의 데이터를 .*\n$/),
    expect.stringMatching(/^No Chromium, Chrome or Edge was found\.\n창을 띄우려면 .*\n$/),
  ]);
});
