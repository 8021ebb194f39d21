import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, beforeEach, expect, it, vi } from 'vitest';
import { addHostileSite } from '../../../../test/fixtures/link-site/hostile-site.ts';
import { LINKS, send, startLinkSite } from '../../../../test/fixtures/link-site/link-site.ts';
import { type LinkMediaOptions, type ReadLink, readLink } from './read-link.ts';
import { saveLinkMedia } from './save-media.ts';
import type { ShownPage, WindowAnswer } from './window/window-answer.ts';

const site = await startLinkSite();
const hostile = await addHostileSite(site);
const deps = { ...hostile.network, productName: 'Test', timeoutMs: 60_000 };
const root = mkdtempSync(join(tmpdir(), 'links-'));
let dir: string;
beforeEach(() => {
  dir = mkdtempSync(join(root, 'held-'));
  site.asked.length = 0;
});
afterAll(() => {
  for (const each of [site, hostile]) each.close();
  rmSync(root, { recursive: true });
});

const read = async (link: string, media: Partial<LinkMediaOptions> = {}) =>
  (await readLink(link, { ...deps, media: { dir, stamp: '../ab', ...media } })) as ReadLink;
const showing = (answer: WindowAnswer) => ({ windowOn: true, openWindow: vi.fn(async () => answer) });
const shown = (fields: Partial<ShownPage>) =>
  showing({ title: '', text: '', images: [], videos: [], ...fields });
const askedPictures = () => site.asked.flatMap((address) => address.split('/pictures/')[1] ?? []);
const photo = (name: string) => ({ src: `http://a.test/pictures/${name}.jpg`, w: 0, h: 0, alt: '' });

it("reads a shop's facts and its own photos, without a window", async () => {
  const window = shown({});
  const shop = await read(LINKS.shop, window);
  expect(shop).toMatchObject({ via: 'fetch', facts: { price: 19_900, rating: 4.8, reviews: 1284 } });
  expect(shop.text).toMatch(/^손으로 빚어 .+세트예요\.\n\n노을빛 에스프레소 잔 세트\n정가 29,000원/);
  const names = ['cup-white', 'cup-cream', 'cup-table', 'cup-close', 'detail', 'banner'];
  expect(askedPictures()).toEqual(names.map((name) => `${name}.jpg`));
  expect(shop.images[4]).toEqual({ path: join(dir, 'link-ab-4.jpg'), w: 860, h: 4200 });
  expect(readdirSync(dir)).toHaveLength(6);
  expect(window.openWindow).not.toHaveBeenCalled();
});

it("reads a blog's body in its code page, with photos in full width", async () => {
  const article = await read(LINKS.article);
  expect(article.title).toBe('집에서 에스프레소를 맛있게 내리는 세 가지 방법');
  expect(article.text).toMatch(/^똠얌꿍 가게.+“집에서는.+꼭 해 보세요\.$/s);
  expect(askedPictures()).toEqual(['cup-table', 'cup-close', 'cat'].map((name) => `${name}.jpg?type=w966`));
});

it('follows a short link to a place, and reads its data block', async () => {
  const place = await read(LINKS.place);
  expect(place).toMatchObject({ title: '카페 노을', place: true, via: 'fetch' });
  expect(place.text.split('\n')).toEqual([
    '가게 이름: 카페 노을',
    '분류: 카페, 디저트',
    '주소: 서울 마포구 노을길 12',
    '가게 소개: 붉은 벽돌집을 고친 작은 에스프레소 바예요. 고양이 "호두"가 손님을 맞아요 :}',
    '메뉴와 값:',
    '- 에스프레소 2,500원',
    '- 노을 크림 라테 5,800원',
    '- 오늘의 케이크',
    '영업시간:',
    '- 월 정기 휴무',
    '- 화·수 08:00~19:00 (쉬는 시간 14:00~15:00)',
    '- 토 10:00~21:00',
    '편의: 포장, 반려동물 동반',
    '사진: 가게 사진 4장(가게 안·밖 2장)',
  ]);
  expect(askedPictures()).toEqual(['cup-table.jpg', 'cat.jpg', 'wall.jpg', 'cup-close.jpg']);
  expect(place.images.map(({ space }) => space)).toEqual([undefined, true, true, undefined]);
});

it('reads a place without its block from the window or not at all, and as plain text without media', async () => {
  const link = 'https://m.place.naver.com/place/2222/home';
  site.answers.set(link.slice(8), send('<p>홈 소식 메뉴'));
  expect(await read(link)).toEqual({ ok: false, reason: 'blocked', place: true });
  const apollo = JSON.stringify({ 'PlaceDetailBase:1': { name: '국숫집' } });
  expect(await read(link, shown({ apollo }))).toMatchObject({ title: '국숫집', via: 'window' });
  expect(await readLink(link, deps)).toEqual({ ok: true, url: link, title: '', text: '홈 소식 메뉴' });
});

const LONG = '긴 글이에요. '.repeat(80).trim();
const priced = (photos: string[]) =>
  `<script type="application/ld+json">${JSON.stringify({ '@type': 'Product', image: photos, offers: { price: 1 } })}</script>${LONG}`;

it.each([
  ['a thin page', 'a.test', send('짧은 글'), 'window', { via: 'fetch' }],
  ['a shop host', 'www.coupang.com', send(LONG), 'window', { via: 'fetch' }],
  ['a price with two photos', 'a.test', send(priced(['/1', '/2'])), 'window', { via: 'fetch' }],
  ['a price with three photos', 'a.test', send(priced(['/1', '/2', '/3'])), 'fetch', { via: 'fetch' }],
  ['an app store', 'play.google.com', send(LONG), 'fetch', { app: true }],
  ['a refusal', 'a.test', send('', {}, 429), 'window', { reason: 'blocked', shop: true }],
  ['a shop without text', 'smartstore.naver.com', send('<div>'), 'window', { reason: 'blocked', shop: true }],
  ['a login', 'login.test', send('아이디 찾기'), 'window', { reason: 'blocked' }],
  ['a page without text', 'a.test', send('<div>'), 'window', { reason: 'failed' }],
  ['a missing page', 'a.test', send(LONG, {}, 404), undefined, { reason: 'failed' }],
])('chooses the stage for %s', async (_name, host, answer, via, withoutWindow) => {
  site.answers.set(`${host}/`, answer);
  const link = `https://${host}/`;
  expect((await read(link, shown({ images: [photo('cat')] }))).via).toBe(via);
  // A window that shows almost no text counts as blocked.
  expect(await read(link, shown({ text: '글'.repeat(150) }))).toMatchObject(withoutWindow);
});

it('keeps the longer text, and gives a host one window in ten seconds', async () => {
  site.answers.set('coupang.com/', send(`<title>가게</title>${LONG}`));
  const window = { ...shown({ text: '짧은', price: 9.6, images: [photo('cat')] }), seen: new Map() };
  const at = (now: number) => read('https://coupang.com/', { ...window, now: () => now });
  expect(await at(0)).toMatchObject({ via: 'window', title: '가게', text: LONG, facts: { price: 10 } });
  expect([(await at(9999)).via, (await at(10_000)).via]).toEqual(['fetch', 'window']);
});

it('saves thirty usable photos without a gap, and none from inside', async () => {
  const huge = Buffer.from('GIF89a\x10\x27\x70\x17\0\0\0', 'latin1');
  site.answers.set('a.test/huge', send(huge, { 'content-type': 'image/gif' }));
  site.answers.set('a.test/broken', send('no picture', { 'content-type': 'image/png' }));
  const useless = [
    'a.test/huge',
    'a.test/broken',
    'a.test/pictures/icon.jpg',
    'inside.test/a',
    'hostile.test/inward',
  ];
  const entries = [photo('cat'), ...useless.map((rest) => `http://${rest}`), ...Array(34).fill(photo('cat'))];
  const { images } = await saveLinkMedia(entries, [], deps, { dir, stamp: 's' });
  expect(images.map(({ path, w }) => [basename(path), w])).toEqual(
    Array.from({ length: 30 }, (_, at) => [`link-s-${at}.jpg`, 860]),
  );
  expect(hostile.reached).toEqual([]);
});

it('stops at a video that never ends, and fails when the folder takes no file', async () => {
  site.answers.set('a.test/endless', (response) =>
    response.writeHead(200, { 'content-type': 'video/mp4' }).write('x'),
  );
  const saved = await saveLinkMedia([], ['http://a.test/endless'], deps, { dir, timeoutMs: 200 });
  expect([saved.videos, readdirSync(dir)]).toEqual([[], []]);
  await expect(read(LINKS.shop, { dir: 'package.json' })).rejects.toThrow('EEXIST');
});
