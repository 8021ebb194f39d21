import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { type RunningBrowser, startBrowser } from '#platform/browser/browser.ts';
import { findBrowser } from '#platform/browser/find-browser.ts';
import { createWebSession } from '#platform/browser/web-session.ts';
import { startGuardProxy } from '#scratch/intake/links/network/guard-proxy.ts';
import { openLinkWindow } from '#scratch/intake/links/window/link-window.ts';
import type { ShownPage } from '#scratch/intake/links/window/window-answer.ts';
import type { LinkMaterial } from '#shared/scratch/read-types.ts';
import { addHostileSite, SECRET } from './fixtures/link-site/hostile-site.ts';
import { LINKS, send, sitePage, startLinkSite } from './fixtures/link-site/link-site.ts';
import { newFolder, processesOn, startApp } from './harness.ts';

// Tests the hidden window for links with a real browser and its proxy.

const site = await startLinkSite();
const hostile = await addHostileSite(site);

// The browser would save downloads in this folder.
const home = newFolder('link-home');
const executablePath = findBrowser({ ...process, home: homedir(), exists: existsSync })!;
vi.stubEnv('HOME', home);

let running: RunningBrowser;
const session = createWebSession(
  { partition: 'test', proxyPort: () => startGuardProxy(hostile.network) },
  async (options) => {
    const profileDir = newFolder('link-profile');
    running = await startBrowser({ ...options, executablePath, profileDir, headless: true, onGpuGone() {} });
    return running;
  },
);
afterAll(async () => {
  await session.close();
  for (const each of [site, hostile]) each.close();
});

const open = async (url: string, wait: () => Promise<unknown> = async () => {}) =>
  (await openLinkWindow({
    url,
    plainUa: true,
    timeoutMs: 120_000,
    wait,
    createWindow: () => session.createWindow({ width: 1280, height: 900 }),
  })) as ShownPage;

test('takes what a shop draws by script, and nothing of its other products', async () => {
  let agent = '';
  site.answers.set('drawn-shop.test/products/20481', (response, request) => {
    agent = request.headers['user-agent']!;
    send(sitePage('drawn-shop'))(response, request);
  });
  site.answers.set('drawn-shop.test/coupon.zip', send('PK', { 'content-type': 'application/zip' }));
  let scrolls = 0;
  const shop = await open(LINKS.drawnShop, async () => {
    scrolls += 1;
    if (scrolls === 2)
      await expect.poll(() => site.asked).toContain('drawn-shop.test/pictures/cup-close.jpg');
  });

  expect(shop).toMatchObject({ title: '노을빛 에스프레소 잔 세트', price: 19_900 });
  expect(shop.text).toMatch(/^판매가: 19,900원\n\n+노을빛 에스프레소 잔 세트\n.+후기 1,284개 모두 보기$/s);
  expect(shop.text).not.toMatch(/고양이|로켓|장바구니|지시/);
  expect(shop.images.map(({ src }) => src.split('/pictures/')[1])).toEqual([
    '900/cup-white-0123456789abcdef0123.jpg',
    'cup-cream.jpg',
    'cup-close.jpg',
  ]);
  expect(shop.videos).toEqual([
    {
      src: 'http://drawn-shop.test/videos/pour.mp4',
      poster: 'http://drawn-shop.test/pictures/cup-table.jpg',
    },
  ]);
  expect(agent).toMatch(/ Chrome\//);
  expect(site.asked.filter((address) => /popup|woff2|videos/.test(address))).toEqual([]);
  expect(
    readdirSync(home, { recursive: true }).filter((name) => /coupon|Downloads./.test(`${name}`)),
  ).toEqual([]);
});

test("takes a place's data block only on the map's own host", async () => {
  const place = await open('http://m.place.naver.com/place/1357924680/home');
  expect(JSON.parse(place.apollo!)['Menu:1']).toEqual({ name: '에스프레소', price: '2500' });
  site.answers.set('a.test/', send(sitePage('place')));
  expect(await open('http://a.test/')).toEqual({ blocked: true });
});

test('lets a hostile page reach nothing on this computer', async () => {
  const calls = await open('http://hostile.test/calls');
  expect(calls.text).toMatch(/^겉보기에는/);
  expect(site.asked).toEqual(expect.arrayContaining(['hostile.test/tried', 'turning.test/first']));
  for (const path of ['goes-inward', 'inward', 'inward-by-name', 'to-file', 'to-mail', 'goes-to-mail']) {
    expect(JSON.stringify(await open(`http://hostile.test/${path}`))).not.toMatch(
      new RegExp(`${SECRET}|root:`),
    );
  }
  expect(hostile.reached).toEqual([]);
  // Only the browser's first page is left.
  await expect.poll(async () => (await running.browser.pages()).length).toBe(1);
});

test('the application reads links, logs nothing of them, and ends its link browser', async () => {
  const app = await startApp({ env: site.env });
  const read = (url: string) =>
    app.page.evaluate(
      (url) => qxDesktop!.shorts.scratch.read({ kind: 'link', url }),
      url,
    ) as Promise<LinkMaterial>;
  const profile = join(app.userDataDir, 'browser', 'qx-link');

  const shop = await read(LINKS.shop);
  expect(shop.photos.map(({ kind }) => kind).join(' ')).toBe(
    'product product lifestyle lifestyle detail banner',
  );
  expect(shop.photos[0]).toMatchObject({ product: true });
  expect(await read('http://hostile.test/playlist')).toMatchObject({ ok: true, videos: [] });
  expect(await read(`http://127.0.0.1:8080/`)).toEqual({ ok: false, reason: 'blocked' });
  expect(existsSync(profile)).toBe(false);

  expect(await read(LINKS.closedShop)).toEqual({ ok: false, reason: 'blocked', shop: true });
  expect(existsSync(profile)).toBe(true);
  await app.quit();
  await expect.poll(() => processesOn(profile)).toEqual([]);
  expect(hostile.reached).toEqual([]);
  const logs = join(app.userDataDir, 'logs');
  const log = readdirSync(logs).map((name) => readFileSync(join(logs, name), 'utf8'));
  expect(log.join()).toContain('link blocked shop');
  expect(log.join()).not.toMatch(/\.test|노을|held/);
});
