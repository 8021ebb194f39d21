import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { delimiter, join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import { afterAll, afterEach, test as anyTest, beforeAll, expect, onTestFinished } from 'vitest';
import { posixTest as test } from '../../test/posix.ts';
import type { PageTransport } from './types.ts';

// Tests the desktop layer with a small application that runs as a separate program with a real browser. With DISPLAY
// set and QX_DESKTOP_HEADLESS=0 the tests use a visible window.

declare const bridge: PageTransport;

const APP = resolve('src/platform/fixture');
const VIDEO_NAME = `긴 영상 #1 100% "it's".mp4`;
const env = {
  ...process.env,
  // A language that the machine doesn't have must not keep Korean file names from the browser.
  LANG: 'xx_XX.UTF-8',
  QX_DESKTOP_HEADLESS: process.env.QX_DESKTOP_HEADLESS ?? '1',
  QX_DESKTOP_DEBUG_PORT: '1',
};

let dir: string;
let core: string;
const started = new Set<ChildProcess>();

beforeAll(async () => {
  dir = await mkdtemp(join(tmpdir(), '바탕 '));
  // The folder is inside the project, so that the program finds its packages.
  await mkdir('.cache', { recursive: true });
  core = await mkdtemp(resolve('.cache/desktop-test-'));
  await build({
    entryPoints: [join(APP, 'core.ts')],
    outdir: core,
    outExtension: { '.js': '.mjs' },
    bundle: true,
    splitting: true,
    format: 'esm',
    platform: 'node',
    packages: 'external',
  });
  // Replaces the system's file dialog.
  const dialog = `#!/bin/sh\necho "$@" > asked\necho "$PWD/${VIDEO_NAME.replaceAll('"', '\\"')}"\n`;
  await mkdir(join(dir, 'bin'));
  await writeFile(join(dir, 'bin/zenity'), dialog, { mode: 0o755 });
  await mkdir(join(dir, 'config'));
  await writeFile(join(dir, 'config/user-dirs.dirs'), `XDG_VIDEOS_DIR="${dir}"\n`);
  const source = 'testsrc2=size=180x320:rate=30:duration=8';
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, '-g', '30', join(dir, VIDEO_NAME)]);
});
afterEach(() => {
  // Ends programs that a failed test left running.
  for (const child of started) child.kill('SIGKILL');
  started.clear();
});
afterAll(async () => {
  await Promise.all([dir, core].map((path) => rm(path, { recursive: true, force: true, maxRetries: 5 })));
});

interface Running {
  child: ChildProcess;
  browser: Browser;
  page: Page;
  address: string;
  /** Returns what the application reports next under this name, or has already reported. */
  told(name: string): Promise<unknown[]>;
}

function launch(userData: string, ...args: string[]) {
  const child = spawn(process.execPath, [join(core, 'core.mjs'), APP, join(dir, userData), ...args], {
    env: {
      ...env,
      PATH: join(dir, 'bin') + delimiter + process.env.PATH,
      XDG_CONFIG_HOME: join(dir, 'config'),
    },
    cwd: dir,
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  started.add(child);
  const lines: unknown[][] = [];
  let wake = () => {};
  createInterface({ input: child.stdout }).on('line', (line) => {
    lines.push(JSON.parse(line));
    wake();
  });
  const told = async (name: string): Promise<unknown[]> => {
    for (;;) {
      const at = lines.findIndex(([event]) => event === name);
      if (at >= 0) return lines.splice(at, 1)[0]!.slice(1);
      await new Promise<void>((done) => {
        wake = done;
      });
    }
  };
  return { child, told };
}

async function start(userData: string): Promise<Running> {
  const { child, told } = launch(userData);
  const [address] = (await told('ready')) as [string];
  const [port] = (await readFile(join(dir, userData, 'browser/DevToolsActivePort'), 'utf8')).split('\n');
  const browser = await puppeteer.connect({ browserURL: `http://127.0.0.1:${port}`, defaultViewport: null });
  const page = (await browser.pages()).find((each) => each.url() === address)!;
  return { child, told, browser, page, address };
}

/** All processes that use a user-data folder. */
const processesOf = (userData: string) =>
  execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8', maxBuffer: 1e8 })
    .split('\n')
    .filter((line) => line.includes(join(dir, userData)) && !line.includes('<defunct>'));

async function endsSoon(userData: string): Promise<void> {
  for (let tries = 0; tries < 300 && processesOf(userData).length > 0; tries += 1) await pause(100);
  expect(processesOf(userData)).toEqual([]);
}

test('a page talks with the core, plays local media, and says its last words', async () => {
  const { child, told, page, browser, address } = await start('first');

  const talk = await page.evaluate(async () => {
    const bytes = new Uint8Array([1, 2, 255]);
    const echo = (await bridge.invoke('echo', undefined, null, { 글: '가', absent: undefined }, bytes)) as {
      args: unknown[];
    };
    const counts: unknown[] = [];
    const detach = bridge.on('count', (value) => counts.push(value));
    await bridge.invoke('push', 3);
    detach();
    await bridge.invoke('push', 3);
    // The small request is sent last, but answered first.
    const order: string[] = [];
    const big = bridge.invoke('bytes', 40e6).then((value) => order.push(`${(value as Uint8Array).length}`));
    await Promise.all([big, bridge.invoke('echo').then(() => order.push('small'))]);
    return {
      first: (window as unknown as { bridgeWasFirst: boolean }).bridgeWasFirst,
      frame: { ...echo, args: undefined },
      kinds: echo.args.map((value) =>
        value instanceof Uint8Array ? [...value] : value === undefined ? 'none' : value,
      ),
      counts,
      order,
      failure: await bridge.invoke('fail').catch((error) => error.message),
      sealed: await bridge.invoke('seal', '비밀'),
    };
  });
  expect(talk).toEqual({
    first: true,
    frame: { frameUrl: pathToFileURL(join(APP, 'ui', 'index.html')).href, own: true },
    kinds: ['none', null, { 글: '가' }, [1, 2, 255]],
    counts: [0, 1, 2],
    order: ['small', '40000000'],
    failure: '안 돼요',
    sealed: '비밀',
  });

  const input = (await page.$('input[type=file]'))!;
  const paths = await input.evaluate(async (element) => {
    const field = element as HTMLInputElement;
    const filled = new Promise((done) => field.addEventListener('change', done, { once: true }));
    field.click();
    await filled;
    return [
      await bridge.pathForFile(field.files![0]!),
      await bridge.pathForFile(new File(['x'], 'made-up.txt')),
    ];
  });
  expect(paths).toEqual([join(dir, VIDEO_NAME), '']);
  // The dialog opens in the folder that contains the videos.
  expect(await readFile(join(dir, 'asked'), 'utf8')).toMatch(
    `--title=영상 고르기 --separator=\u001f --filename=${dir}/ --file-filter=MP4, MOV | *.mp4 *.MP4 *.mov *.MOV`,
  );

  // The page explains why no dialog opened.
  for (const program of ['zenity', 'kdialog']) {
    await writeFile(join(dir, 'bin', program), '#!/bin/sh\nexit 9\n', { mode: 0o755 });
  }
  await input.evaluate((element) => (element as HTMLInputElement).click());
  await page.waitForFunction(() => {
    const veil = document.body.lastElementChild?.shadowRoot;
    const isTold = veil?.textContent?.includes('파일 창을 열지 못했어요');
    if (isTold) veil!.querySelector('button')!.click();
    return isTold;
  });

  const media = `/media/local/${encodeURIComponent(join(dir, VIDEO_NAME))}`;
  const frame = await page.evaluate(async (source) => {
    const video = document.querySelector('video')!;
    const heard = (name: string) => new Promise((done) => video.addEventListener(name, done, { once: true }));
    video.src = source;
    await heard('loadeddata');
    video.currentTime = 6;
    await heard('seeked');
    const canvas = new OffscreenCanvas(180, 320).getContext('2d')!;
    canvas.drawImage(video, 0, 0);
    const part = await fetch(source, { headers: { range: 'bytes=1000-' } });
    // Reading the pixels would fail if the picture came from another origin.
    return {
      sum: canvas.getImageData(90, 200, 9, 9).data.some((value) => value > 0 && value < 255),
      status: part.status,
    };
  }, media);
  expect(frame).toEqual({ sum: true, status: 206 });

  const origin = new URL(address).origin;
  const cookie = (await browser.cookies()).map(({ name, value }) => `${name}=${value}`).join();
  const ask = async (path: string, headers: Record<string, string>) =>
    (await fetch(origin + path, { headers })).status;
  expect([
    await ask('/ui/index.html', { cookie }),
    await ask('/ui/index.html', {}),
    await ask('/ui/index.html', { cookie: 'desktop=guess' }),
    await ask('/ui/index.html', { cookie, 'sec-fetch-site': 'same-site' }),
    await ask(media, {}),
    await ask('/..%2f..%2f..%2fpackage.json', { cookie }),
  ]).toEqual([200, 403, 403, 403, 403, 404]);

  // The Korean keyboard layout writes another letter. A key that the page handles itself doesn't run the menu's
  // command.
  const pressFind = { type: 'keyDown', key: 'ㄹ', code: 'KeyF', modifiers: 2 } as const;
  const keyboard = await page.createCDPSession();
  await page.evaluate(() => addEventListener('keydown', (event) => event.preventDefault(), { once: true }));
  await keyboard.send('Input.dispatchKeyEvent', pressFind);
  await keyboard.send('Input.dispatchKeyEvent', pressFind);
  const found = await page.evaluate(async () => {
    await new Promise((done) => setTimeout(done, 50));
    return bridge.invoke('found');
  });
  expect(found).toBe(1);

  // In the middle of a syllable the key belongs to the input method first.
  await page.focus('#text');
  await keyboard.send('Input.imeSetComposition', { text: '하', selectionStart: 1, selectionEnd: 1 });
  await keyboard.send('Input.dispatchKeyEvent', pressFind);
  await expect.poll(() => page.evaluate(() => bridge.invoke('found'))).toBe(2);
  await keyboard.send('Input.imeSetComposition', { text: '', selectionStart: 0, selectionEnd: 0 });

  // Keys that would open browser windows don't reach the browser, but all editing keys do.
  const reachBrowser = await page.evaluate(() =>
    [
      'C-S-KeyC',
      'C-S-KeyN',
      'C-S-KeyT',
      'C-KeyT',
      'S-Escape',
      'F12',
      'C-KeyC',
      'C-S-KeyV',
      'C-S-ArrowLeft',
    ].filter((keys) =>
      dispatchEvent(
        new KeyboardEvent('keydown', {
          ctrlKey: keys.startsWith('C-'),
          shiftKey: keys.includes('S-'),
          code: keys.replace(/^.*-/, ''),
          key: keys.replace(/^.*-(Key)?/, ''),
          cancelable: true,
        }),
      ),
    ),
  );
  expect(reachBrowser).toEqual(['C-KeyC', 'C-S-KeyV', 'C-S-ArrowLeft']);

  await page.click('h1', { button: 'right' });
  await page.waitForSelector('[popover]');
  for (const key of ['ArrowUp', 'ArrowRight', 'ArrowDown', 'Enter'] as const) await page.keyboard.press(key);
  await told('picked');

  await page.click('a');
  expect(await told('new-window')).toEqual(['https://example.invalid/']);
  await page.evaluate(() => {
    location.href = 'https://example.invalid/away';
  });
  expect(await told('navigate')).toEqual(['https://example.invalid/away']);

  await page.evaluate(() => {
    localStorage.setItem('kept', '네');
    addEventListener('pagehide', async () => {
      const project = new Uint8Array(3e6).fill(9);
      await Promise.resolve();
      void bridge.invoke('save', project);
    });
  });
  // Closes the page in the same way as the window's own close button.
  void page.close({ runBeforeUnload: true }).catch(() => {});
  await once(child, 'exit');
  expect([
    await told('close'),
    await told('before-quit'),
    await told('will-quit'),
    await told('quit'),
  ]).toHaveLength(4);
  expect((await stat(join(dir, 'first/saved'))).size).toBe(3e6);
  await endsSoon('first');

  const again = await start('first');
  expect(again.address).toBe(address);
  expect(await again.page.evaluate(() => localStorage.getItem('kept'))).toBe('네');
  again.child.kill('SIGTERM');
  await once(again.child, 'exit');
});

test('the window survives its page, a second start and a power cut', async () => {
  const { told, page, browser, address } = await start('second');
  const win = (...call: unknown[]) => page.evaluate((...call) => bridge.invoke('win', ...call), ...call);
  const becomes = (name: string, value: unknown) => expect.poll(() => win(name)).toEqual(value);
  await win('maximize');
  await becomes('isMaximized', true);
  await win('setFullScreen', true);
  await becomes('isFullScreen', true);
  await win('hide');
  expect(await win('isVisible')).toBe(false);
  await becomes('isMinimized', true);
  await win('show');
  await becomes('isVisible', true);

  for (const factor of [1.25, 1]) {
    await page.evaluate((factor) => bridge.invoke('zoom', factor), factor);
    await page.waitForFunction((factor) => devicePixelRatio === factor, {}, factor);
  }
  // Zooming the tab would show the browser's own message, and only an extension can do it.
  expect(browser.targets().map((each) => each.type())).not.toContain('service_worker');

  const session = await page.createCDPSession();
  session.send('Page.crash').catch(() => {});
  expect(await told('gone')).toMatchObject([{ reason: 'crashed' }]);
  await expect
    .poll(() => page.evaluate(() => bridge.invoke('echo', 'back')).catch(() => null))
    .toMatchObject({ args: ['back'] });

  // Unknown data on the application's socket must not count as a second start or cause a crash.
  const stranger = connect(join(dir, 'second', 'SingletonSocket')).on('error', () => {});
  stranger.end('garbage\n');
  await once(stranger, 'close');
  const second = launch('second', '--열기=길');
  await once(second.child, 'exit');
  expect(await told('second-instance')).toEqual(['--열기=길']);

  // A power cut right after the page has stored something, and another program has the port at the next start.
  await page.evaluate(() => {
    localStorage.setItem('large', 'x'.repeat(3e6));
    localStorage.setItem('removed', '앞');
    localStorage.removeItem('removed');
    localStorage.setItem('typed', '"방금" </script>');
  });
  const keptValues = join(dir, 'second/browser/kept-values.json');
  await expect.poll(() => readFile(keptValues, 'utf8').catch(() => '')).toContain('방금');
  await browser.disconnect();
  for (const line of processesOf('second')) {
    try {
      process.kill(Number.parseInt(line, 10), 'SIGKILL');
    } catch {
      // It has ended with another one.
    }
  }
  await endsSoon('second');
  const other = createServer().listen(Number(new URL(address).port), '127.0.0.1');
  onTestFinished(() => void other.close());
  // Another test may have taken it meanwhile, which serves as well.
  await once(other, 'listening').catch(() => {});

  // The lock of the ended application still exists, but nobody holds it.
  const heir = await start('second');
  expect(heir.address).not.toBe(address);
  const kept = await heir.page.evaluate(() =>
    ['typed', 'removed', 'large'].map((key) => localStorage.getItem(key)?.slice(0, 20) ?? null),
  );
  expect(kept).toEqual(['"방금" </script>', null, 'x'.repeat(20)]);
  // A page that can't ask closes at once. Without a display, as on a Mac, the browser stays open then.
  await heir.page.close();
  await once(heir.child, 'exit');
});

anyTest.runIf(process.platform === 'linux')(
  'without a display there is a reason instead of a window',
  async () => {
    const args = [join(core, 'core.mjs'), APP, join(dir, 'none')];
    const blind = { ...env, QX_DESKTOP_HEADLESS: '0', DISPLAY: '', WAYLAND_DISPLAY: '' };
    const { status, stderr } = spawnSync(process.execPath, args, { env: blind, encoding: 'utf8' });
    expect([status, stderr]).toEqual([1, 'no-display\n']);
  },
);

test('notices come under the window’s name, not the page’s address, and a click finds its own', async () => {
  const { child, told, page, browser } = await start('notices');
  const send = () =>
    page.evaluate(() => Promise.all(['첫째', `'둘째"`].map((body) => bridge.invoke('notify', body))));
  await send();
  const helper = (await (await browser.waitForTarget((each) => each.url().endsWith('/worker.js'))).worker())!;
  let shown: number[] = [];
  // The browser removes notices after a while. On a busy computer that may happen before the test looks, so they are
  // sent again.
  const look = async () => {
    await send();
    shown = Object.keys((await helper.evaluate('chrome.notifications.getAll()')) as object).map(Number);
    return shown.length;
  };
  await expect.poll(look, { timeout: 90_000, interval: 500 }).toBeGreaterThan(1);
  expect(await helper.evaluate('chrome.runtime.getManifest().name')).toBe('시험 창');
  const second = shown.findLast((id) => id % 2 === 0);
  await helper.evaluate(`chrome.notifications.onClicked.dispatch('${second}')`);
  expect(await told('notice-click')).toEqual([`'둘째"`]);
  child.kill('SIGTERM');
  await once(child, 'exit');
});

test('hidden windows draw and print behind a filter, and leave nothing running', async () => {
  const { child, page } = await start('third');
  const made = await page.evaluate(async () => {
    const { said, picture, pdf, left } = (await bridge.invoke('hidden', 'ui/hidden.html')) as {
      said: boolean;
      picture: Uint8Array<ArrayBuffer>;
      pdf: Uint8Array;
      left: number;
    };
    const bitmap = await createImageBitmap(new Blob([picture]));
    const canvas = new OffscreenCanvas(60, 40).getContext('2d')!;
    canvas.drawImage(bitmap, 0, 0);
    const at = (x: number) => [...canvas.getImageData(x, 20, 1, 1).data];
    return {
      said,
      size: [bitmap.width, bitmap.height],
      inside: at(10),
      beside: at(50),
      pdf: pdf.length > 500,
      left,
    };
  });
  expect(made).toEqual({
    said: false,
    size: [60, 40],
    inside: [255, 0, 0, 255],
    beside: [0, 0, 0, 0],
    pdf: true,
    left: 1,
  });
  // A window that serves its own media can read neither the application's media nor its files.
  expect(await page.evaluate(() => bridge.invoke('own-media'))).toEqual({
    read: ['qx-media://local/a', ''],
    begins: [0xff, 0xd8],
  });
  child.kill('SIGTERM');
  await once(child, 'exit');
  await endsSoon('third');
});
