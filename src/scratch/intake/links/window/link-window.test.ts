import { expect, it, vi } from 'vitest';
import { openLinkWindow } from './link-window.ts';
import { cleanWindowResult } from './window-answer.ts';

const page = { title: '잔', text: '글'.repeat(2000), href: 'https://shop.test/' };

it.each([
  { title: 'NAVER 로그인' },
  { title: ' Sign in to go on' },
  { title: '[에러] 잠시 후에' },
  { text: `Access Denied ${page.text}` },
  { href: 'https://shop.test/go?to=/login?x' },
  { href: 'https://accounts.shop.test/' },
  { href: 'chrome-error://chromewebdata/' },
  { text: '글'.repeat(150) },
])('takes nothing from a wall or an empty page (%#)', (fields) =>
  expect(cleanWindowResult({ ...page, ...fields })).toEqual({ blocked: true }),
);

it('lets through what only looks like one', () => {
  const pages = [
    { text: `${page.text} Access Denied` },
    { title: '로그인 없이 사는 법' },
    { title: '로봇청소기' },
    { text: '', apollo: '{}' },
  ];
  expect(pages.filter((fields) => cleanWindowResult({ ...page, ...fields }).blocked)).toEqual([]);
});

it("rebuilds a page's answer from what is sound in it", () => {
  const picture = { src: 'HTTP://a.test/1.jpg', w: 10.6, h: -1, alt: 7, more: true };
  const answer = cleanWindowResult({
    ...page,
    images: [{ src: 'file:///etc/passwd' }, null, ...Array(70).fill(picture)],
    videos: [{ src: 'https://a.test/live.m3u8?x' }, { src: 'https://a.test/1.mp4', poster: 'data:,' }],
    price: '9900',
    rating: 7,
    reviews: 12.6,
  });
  expect(answer).toEqual({
    title: page.title,
    text: page.text,
    images: Array(58).fill({ src: 'http://a.test/1.jpg', w: 11, h: 0, alt: '' }),
    videos: [{ src: 'https://a.test/1.mp4' }],
    reviews: 13,
  });
});

it('destroys a window that never loads, and makes none after a stop', async () => {
  const never = () => new Promise<never>(() => {});
  const window = { userAgent: never, setUserAgent: never, load: never, run: never, destroy: vi.fn() };
  const options = { createWindow: vi.fn(() => window), url: page.href, timeoutMs: 10 };
  expect(await openLinkWindow({ ...options, signal: AbortSignal.abort() })).toEqual({ blocked: true });
  expect(options.createWindow).not.toHaveBeenCalled();
  expect(await openLinkWindow(options)).toEqual({ blocked: true });
  expect(window.destroy).toHaveBeenCalledOnce();
});
