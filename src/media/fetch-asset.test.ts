import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, expect, test } from 'vitest';
import { type AssetDownload, createFetchAsset } from './fetch-asset.ts';

const server = createServer(({ url = '' }, response) => {
  const [, path, hops] = url.split('/');
  const redirect = (location: string) => response.writeHead(302, { location }).end();
  if (path === 'file' || hops === '0') response.end('bytes');
  else if (path === 'hops') redirect(`/hops/${Number(hops) - 1}`);
  else if (path === 'plain') redirect('http://cdn.example/file');
  else if (path === 'foreign') redirect('https://other.example/file');
  else if (path === 'dead') response.destroy();
  else if (path === 'silent') response.write('b');
  else if (path === 'endless') {
    const pour = setInterval(() => response.write('more'), 1);
    response.on('close', () => clearInterval(pour));
  } else response.writeHead(404).end();
}).listen(0, '127.0.0.1');
await once(server, 'listening');
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

const fetchAsset = createFetchAsset({
  devHost: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
});
const digestOf = (text: string) =>
  ({ algorithm: 'sha1', hex: createHash('sha1').update(text).digest('hex') }) as const;

test.each<[string, Partial<AssetDownload>, string]>([
  ['file', { digest: digestOf('bytes') }, 'bytes'],
  ['file', { digest: digestOf('other') }, 'changed'],
  ['file', { maxBytes: 4 }, 'too-large'],
  ['file', { accepts: () => false }, 'bad-content'],
  ['gone file', {}, 'bytes'],
  ['dead gone', {}, 'http-404'],
  ['dead', {}, 'offline'],
  ['endless', {}, 'too-large'],
  ['silent', { timeoutMs: 50 }, 'timeout'],
  ['hops/5', {}, 'bytes'],
  ['hops/6', {}, 'blocked'],
  ['plain', {}, 'blocked'],
  ['foreign', { allowsRedirect: (url) => url.host === 'cdn.example' }, 'blocked'],
])('a download of %s with %o gives %s', async (paths, options, expected) => {
  const urls = paths.split(' ').map((path) => `https://cdn.example/${path}`);
  const answer = await fetchAsset({ urls, maxBytes: 5, timeoutMs: 30_000, ...options });
  expect(answer.ok ? answer.bytes.toString() : answer.reason).toBe(expected);
});
