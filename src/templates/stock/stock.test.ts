import { mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { createOwnServer } from '#server/own-server.ts';
import { creditOf, type StockItem } from '#shared/stock.ts';
import { createStockClient } from './stock-client.ts';
import { createStockCredits } from './stock-credits.ts';
import type { DownloadOptions } from './stock-download.ts';

const root = mkdtempSync(join(tmpdir(), 'stock-'));
afterAll(() => rmSync(root, { recursive: true }));

const HOST = 'https://images.unsplash.com';
const JPEG = Buffer.from('ffd8ffe0', 'hex');
const credit = { name: 'Mina', url: 'https://unsplash.com/mina', sourceUrl: 'https://unsplash.com/a' };
const offer = { kind: 'photo', source: 'unsplash' } as const;
const hit = (id: string, more = {}): StockItem => ({
  ...offer,
  id,
  thumb: `${HOST}/small`,
  file: `${HOST}/${id}`,
  width: 4,
  height: 3,
  credit,
  ...more,
});

function clientOf(downloadFetch: DownloadOptions['downloadFetch'], items = [hit('a'), hit('b')]) {
  const asked: string[] = [];
  const fetchImpl = async (url: unknown, init?: RequestInit) => {
    asked.push(`${init?.method} ${url}`);
    return Response.json({ stock: ['unsplash', 'other'], items, next: true });
  };
  const server = createOwnServer({ baseUrl: 'https://s.test', getAccessToken: async () => null, fetchImpl });
  const tmpDir = mkdtempSync(join(root, 'tmp-'));
  return {
    client: createStockClient({ server, downloadFetch, tmpDir }),
    asked,
    tmpDir,
    files: () => readdirSync(tmpDir),
  };
}

test('a search is rebuilt, and only well-formed hits of its own hosts come through', async () => {
  const { client, asked } = clientOf(fetch, [
    hit('good', { downloadPing: 'https://api.unsplash.com/a' }),
    hit('extra', { more: 1 }),
    hit('foreign', { file: 'https://images.unsplash.com.evil.test/a' }),
    hit('port', { thumb: `${HOST}:8443/a` }),
    hit('plain', { file: 'http://images.unsplash.com/a' }),
    hit('ping', { downloadPing: 'https://evil.test/a' }),
    hit('link', { credit: { ...credit, url: 'https://pexels.com/a' } }),
    hit('flat', { height: 0 }),
  ]);
  expect(await client.search({ ...offer, q: ' Blue\0 SEA ', page: 5 })).toMatchObject({
    items: [{ id: 'good' }],
    next: false,
  });
  await client.search(offer);
  expect(asked.slice(1).map((line) => line.split('?')[1])).toEqual([
    'kind=photo&source=unsplash&q=blue+sea&page=5',
    'kind=photo&source=unsplash&page=1',
  ]);
  const answers = await Promise.all([
    client.search({ ...offer, q: 'a' }),
    client.search({ ...offer, kind: 'gif' }),
    client.search({ ...offer, source: 'pexels' }),
    client.fetch({ ...offer, id: 'foreign' }),
  ]);
  expect(answers.map((answer) => !answer.ok && answer.reason)).toEqual([
    'invalid',
    'invalid',
    'off',
    'unknown',
  ]);
});

const redirect = (location: string) => new Response(null, { status: 302, headers: { location } });
const endless = () => new ReadableStream({ pull: (stream) => stream.enqueue(Buffer.alloc(1 << 20, JPEG)) });
const broken = () =>
  new ReadableStream({ start: (s) => s.enqueue(JPEG), pull: (s) => s.error(new Error('cut')) });

test.each<[string, () => Response, string, number]>([
  ['a foreign redirect', () => redirect('https://evil.test/a'), 'host', 1],
  ['a fourth redirect', () => redirect('/again'), 'host', 4],
  [
    'a declared excess',
    () => new Response(JPEG, { headers: { 'content-length': '30000000' } }),
    'too-large',
    1,
  ],
  ['a stream without an end', () => new Response(endless()), 'too-large', 1],
  ['a broken stream', () => new Response(broken()), 'failed', 1],
  ['a file of another kind', () => new Response('GIF89a'), 'failed', 1],
])('%s leaves no file', async (_, respond, reason, requests) => {
  const downloadFetch = vi.fn(async () => respond());
  const { client, files } = clientOf(downloadFetch);
  await client.search(offer);
  expect(await client.fetch({ ...offer, id: 'a' })).toEqual({ ok: false, reason });
  expect([files(), downloadFetch.mock.calls.length, client.busy()]).toEqual([[], requests, false]);
});

test("a start clears old downloads away, and spares another run's", async () => {
  const { client, tmpDir, files } = clientOf(fetch);
  for (const name of ['left.part', 'running.part']) writeFileSync(join(tmpDir, name), '');
  utimesSync(join(tmpDir, 'left.part'), 1, 1);
  await client.sweep();
  expect(files()).toEqual(['running.part']);
});

test('one download runs at a time; it is announced, shared and can be stopped', async () => {
  const { client, asked, files } = clientOf(async (url, { signal }) => {
    const stalling = new ReadableStream({
      start(stream) {
        stream.enqueue(Buffer.alloc(300_000, JPEG));
        signal!.addEventListener('abort', () => stream.error(signal!.reason));
      },
    });
    return new Response(url.endsWith('a') ? stalling : JPEG);
  });
  await client.search(offer);
  const onProgress = vi.fn();
  const both = [client.fetch({ ...offer, id: 'a' }, { onProgress }), client.fetch({ ...offer, id: 'a' })];
  expect(await client.fetch({ ...offer, id: 'b' })).toEqual({ ok: false, reason: 'busy' });
  await vi.waitUntil(() => onProgress.mock.calls.length > 0, 90_000);
  expect([files().length, client.cancel()]).toEqual([1, true]);
  expect(await Promise.all(both)).toMatchObject([{ reason: 'canceled' }, { reason: 'canceled' }]);
  expect(await client.fetch({ ...offer, id: 'b' })).toMatchObject({
    credit: { text: 'Photo by Mina on Unsplash' },
  });
  expect([files(), asked.filter((line) => line.startsWith('POST')).length]).toEqual([
    ['stock-unsplash-b.jpg'],
    2,
  ]);
  writeFileSync(join(root, 'other'), '');
  await client.discard(join(root, 'other'));
  expect(readdirSync(root)).toContain('other');
});

test('credits keep the newest lines, and a broken file is set aside', async () => {
  const [file, line] = [join(root, 'credits.json'), creditOf(hit('a'))];
  const credits = createStockCredits(file);
  const items = Object.fromEntries(Array.from({ length: 10_000 }, (_, at) => [`/${at}`, line]));
  writeFileSync(file, JSON.stringify({ items: { ...items, relative: line } }));
  await Promise.all([credits.put('/0', line), credits.put('/new', line)]);
  const paths = Object.keys(await credits.read());
  expect([paths.length, paths[0], ...paths.slice(-2)]).toEqual([10_000, '/2', '/0', '/new']);
  writeFileSync(file, '{"items":');
  await credits.put('/a', line);
  expect([await credits.read(), readFileSync(`${file}.bad`, 'utf8')]).toEqual([{ '/a': line }, '{"items":']);
  expect(await createStockCredits(root).put('/a', line)).toBe(false);
});
