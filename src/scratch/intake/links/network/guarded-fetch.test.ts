import { brotliCompressSync, deflateSync } from 'node:zlib';
import { afterAll, expect, it } from 'vitest';
import { addHostileSite } from '../../../../../test/fixtures/link-site/hostile-site.ts';
import {
  type Answer,
  redirect,
  send,
  startLinkSite,
} from '../../../../../test/fixtures/link-site/link-site.ts';
import { fetchPage } from './guarded-fetch.ts';
import { pinnedConnect, pinnedFetch } from './pinned-fetch.ts';

const site = await startLinkSite();
const hostile = await addHostileSite(site);
const deps = { ...hostile.network, productName: 'Test', timeoutMs: 60_000 };
afterAll(() => [site, hostile].map((each) => each.close()));

function fetchAnswer(answer: Answer) {
  site.answers.set('a.test/', answer);
  return fetchPage(' http://a.test/ ', deps);
}

it.each([
  ['http://2130706433/', 'blocked'],
  ['http://[::ffff:127.0.0.1]:8080/', 'blocked'],
  ['http://half-inside.test/', 'blocked'],
  ['http://hostile.test/inward', 'blocked'],
  ['http://hostile.test/inward-by-name', 'blocked'],
  ['http://hostile.test/to-file', 'blocked'],
  ['http://hostile.test/bomb', 'size'],
  ['https://m.youtube.com/watch?v=1', 'video'],
  ['http://a.test/film.MP4?x=1', 'video'],
])('answers %s with "%s" and never reaches this computer', async (link, reason) => {
  expect(await fetchPage(link, deps)).toEqual({ ok: false, reason });
  expect(hostile.reached).toEqual([]);
});

it('connects to the address that it has tested, though the name has another by then', async () => {
  expect(await fetchPage('http://turning.test/first', deps)).toMatchObject({ ok: true });
  expect(await fetchPage('http://turning.test/first', deps)).toEqual({ ok: false, reason: 'blocked' });
  expect(hostile.reached).toEqual([]);

  // This name exists in no DNS.
  const addresses = [{ address: '127.0.0.1', family: 4 as const }];
  const { signal } = new AbortController();
  const response = await pinnedFetch(new URL(`http://pinned.invalid:${site.port}/`), {
    addresses,
    headers: {},
    signal,
  });
  response.body.destroy();
  expect(site.asked).toContain(`pinned.invalid:${site.port}/`);
  const socket = pinnedConnect(addresses, site.port);
  await expect.poll(() => socket.remotePort).toBe(site.port);
  socket.destroy();
});

it('gives up on a trickle and on a lookup that never answers', async () => {
  const hasty = { ...deps, timeoutMs: 200 };
  const failure = { ok: false, reason: 'failed' };
  expect(await fetchPage('http://hostile.test/trickle', hasty)).toEqual(failure);
  expect(await fetchPage('http://a.test/', { ...hasty, lookup: () => new Promise(() => {}) })).toEqual(
    failure,
  );
});

it('follows three redirects and no fourth', async () => {
  for (const hop of [1, 2, 3, 4]) site.answers.set(`hops.test/${hop}`, redirect(`/${hop - 1}`));
  site.answers.set('hops.test/0', send('<p>도착'));
  expect(await fetchPage('http://hops.test/3', deps)).toMatchObject({
    url: 'http://hops.test/0',
    text: '도착',
  });
  expect(await fetchPage('http://hops.test/4', deps)).toEqual({ ok: false, reason: 'failed' });
});

const text = (expected: string) => ({ ok: true, text: expected });
it.each<[string, Answer, object]>([
  ['Brotli', send(brotliCompressSync('<p>가'), { 'content-encoding': 'br' }), text('가')],
  ['deflate', send(deflateSync('<p>나'), { 'content-encoding': 'deflate' }), text('나')],
  ['a broken archive', send('<p>다', { 'content-encoding': 'gzip' }), { reason: 'failed' }],
  [
    'plain text',
    send(' <b>라</b> \n\n마', { 'content-type': 'text/plain; charset=x-odd' }),
    text('<b>라</b>\n마'),
  ],
  [
    'the Korean code page',
    send(Buffer.from('8c63', 'hex'), { 'content-type': 'text/html; charset="KS_C_5601-1987"' }),
    text('똠'),
  ],
  ['JSON', send('{}', { 'content-type': 'application/json' }), { reason: 'type' }],
  ['a declared 3 MiB', send('', { 'content-length': `${3 * 2 ** 20}` }), { reason: 'size' }],
  [
    'a body that breaks off',
    send('<p>반', { 'content-length': '99', connection: 'close' }),
    { reason: 'failed' },
  ],
  ['a refusal', send('', {}, 403), { reason: 'failed', status: 403, url: 'http://a.test/' }],
  ['a redirect to a video', redirect('https://youtu.be/x'), { reason: 'video' }],
  [
    'a redirect to a desktop blog',
    redirect('https://blog.naver.com/PostView.naver?blogId=noeul&logNo=223344'),
    { url: 'https://m.blog.naver.com/noeul/223344' },
  ],
])('meets %s', async (_name, answer, expected) => expect(await fetchAnswer(answer)).toMatchObject(expected));
