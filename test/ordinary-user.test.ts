// Tests usually run as root, for whom the browser hides some warnings. This one runs as an ordinary user, who must not
// see any either.
import { execFileSync, spawnSync } from 'node:child_process';
import { chownSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { startDisplay } from './display.ts';
import { newFolder, startApp } from './harness.ts';

const NOBODY = { uid: 65534, gid: 65534 };
const ordinary = process.getuid?.() === 0 ? NOBODY : undefined;

/** Returns why this machine can't run the application as an ordinary user, or null. */
function obstacle(): string | null {
  const fails = (program: string, ...args: string[]) => spawnSync(program, args, ordinary).status !== 0;
  if (spawnSync('Xvfb', ['-help']).error) return 'there is no Xvfb';
  if (fails(process.execPath, '--check', 'build/core/main.mjs')) return 'that user may not read the checkout';
  if (fails('unshare', '-Ur', 'true')) return 'the browser’s sandbox needs user namespaces';
  return null;
}

test('an ordinary user sees the page on the whole window, and the browser calls nobody', async ({ skip }) => {
  const reason = obstacle();
  if (reason) console.warn(`not tried as an ordinary user: ${reason}`);
  skip(reason !== null, reason ?? '');

  const display = await startDisplay();
  onTestFinished(display.close);
  const called: string[] = [];
  const proxy = createServer((request, response) => {
    called.push(request.url!);
    response.writeHead(502).end();
  });
  proxy.on('connect', (request, socket) => {
    called.push(request.url!);
    socket.end('HTTP/1.1 502 Nobody\r\n\r\n');
  });
  await new Promise<void>((done) => proxy.listen(0, '127.0.0.1', done));
  onTestFinished(() => void proxy.close());
  const proxyUrl = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`;

  const home = newFolder('home');
  if (ordinary) chownSync(home, ordinary.uid, ordinary.gid);
  const app = await startApp({
    userDataDir: `${home}/data`,
    user: ordinary,
    env: {
      HOME: home,
      TMPDIR: home,
      XDG_CONFIG_HOME: home,
      XDG_CACHE_HOME: home,
      DISPLAY: display.name,
      QX_DESKTOP_HEADLESS: '0',
      http_proxy: proxyUrl,
      https_proxy: proxyUrl,
    },
  });
  // Covers the page with a form, since the browser might show suggestions for its fields and offer to save the
  // password.
  await app.page.evaluate(() => {
    const cover = document.createElement('form');
    cover.id = 'cover';
    cover.innerHTML =
      '<input name="email"><input name="address"><input type="password"><button>확인</button>';
    cover.style.cssText = 'position: fixed; inset: 0; margin: 0; border: 0; width: 100%; height: 100%';
    cover.popover = 'manual';
    cover.onsubmit = (event) => {
      event.preventDefault();
      void fetch('icon.svg').then(() => cover.replaceChildren());
    };
    document.body.append(cover);
    cover.showPopover();
  });
  await app.page.type('#cover [name=email]', 'sori@example.com');
  await app.page.type('#cover [type=password]', 'a long secret');
  await app.page.keyboard.press('Enter');
  const window = await app.page.evaluate(async () => {
    const cover = document.getElementById('cover')!;
    await new Promise((done) => setTimeout(done, 3000));
    cover.style.background = '#f0f';
    await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
    return { width: outerWidth, height: outerHeight };
  });

  const grab = [
    '-f',
    'x11grab',
    '-draw_mouse',
    '0',
    '-i',
    display.name,
    '-frames:v',
    '1',
    '-pix_fmt',
    'rgb24',
    '-f',
    'rawvideo',
    '-',
  ];
  const ownPixels = () => {
    const screen = execFileSync('ffmpeg', ['-v', 'error', ...grab], { maxBuffer: 1e8 });
    let count = 0;
    for (let at = 0; at < screen.length; at += 3) {
      if (screen[at] === 255 && screen[at + 1] === 0 && screen[at + 2] === 255) count += 1;
    }
    return count;
  };
  // There is no window manager, so the page fills the whole window.
  await expect.poll(ownPixels, { timeout: 20_000 }).toBe(window.width * window.height);
  expect(called).toEqual([]);
  await app.quit();
});
