import { createHash, randomBytes } from 'node:crypto';
import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { type DownloadOptions, downloadModel, getModelState, type ModelManifest } from './model-store.ts';

const CONTENT = randomBytes(300_000);
const HEADROOM = 1000;

let server: Server;
/** How the server responds to the next request. */
let behaviour: 'ranges' | 'ignores ranges' | 'breaks off' | 'refuses' = 'ranges';
let ranges: (string | undefined)[] = [];

beforeAll(async () => {
  server = createServer(({ headers }, response) => {
    ranges.push(headers.range);
    const from = behaviour === 'ignores ranges' ? 0 : Number(/\d+/.exec(headers.range ?? '0'));
    if (behaviour === 'refuses') {
      response.writeHead(416).end();
      return;
    }
    response.writeHead(from > 0 ? 206 : 200, { 'content-length': CONTENT.length - from });
    if (behaviour === 'breaks off') response.write(CONTENT.subarray(from, -10), () => response.socket?.end());
    else response.end(CONTENT.subarray(from));
  });
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
});
afterAll(() => {
  server.close();
  server.closeAllConnections();
});

let dir: string;
let manifest: ModelManifest;
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), 'models-'));
  behaviour = 'ranges';
  ranges = [];
  manifest = {
    fileName: 'model.bin',
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/model.bin`,
    sizeBytes: CONTENT.length,
    sha256: createHash('sha256').update(CONTENT).digest('hex'),
    diskHeadroomBytes: HEADROOM,
    minTotalMemoryBytes: 0,
  };
});
afterEach(() => rm(dir, { recursive: true }));

const download = (options: Partial<DownloadOptions> = {}) => downloadModel({ manifest, dir, ...options });
const part = () => join(dir, 'model.bin.part');

test('a download goes on where it broke off, and the file gets its name only when it is whole', async () => {
  behaviour = 'breaks off';
  expect(await download()).toMatchObject({ ok: false, reason: 'network' });
  const { status, partBytes } = await getModelState({ manifest, dir });
  expect(status).toBe('partial');

  behaviour = 'refuses';
  expect(await download()).toMatchObject({ reason: 'network', detail: 'status 416' });

  behaviour = 'ranges';
  const reports: number[] = [];
  const onProgress = ({ receivedBytes }: { receivedBytes: number }) => reports.push(receivedBytes);
  expect(await download({ onProgress })).toEqual({ ok: true, path: join(dir, 'model.bin') });
  expect(ranges.at(-1)).toBe(`bytes=${partBytes}-`);
  expect([reports[0], reports.at(-1)]).toEqual([partBytes, CONTENT.length]);
  expect(await readdir(dir)).toEqual(['model.bin']);
  expect(CONTENT.equals(await readFile(join(dir, 'model.bin')))).toBe(true);
  expect(await download()).toMatchObject({ ok: true, reason: 'already' });
  expect(ranges).toHaveLength(3);
});

test('a server that ignores the range sends everything once, not twice', async () => {
  await writeFile(part(), CONTENT.subarray(0, 100));
  behaviour = 'ignores ranges';
  expect((await download()).ok).toBe(true);
  expect((await stat(join(dir, 'model.bin'))).size).toBe(CONTENT.length);
});

test('a damaged file is never used, and a complete partial file needs no network', async () => {
  await writeFile(part(), Buffer.alloc(CONTENT.length));
  expect(await download()).toMatchObject({ ok: false, reason: 'hash-mismatch' });
  expect(await readdir(dir)).toEqual([]);
  await writeFile(part(), CONTENT);
  expect((await download()).ok).toBe(true);
  expect(ranges).toEqual([]);
});

test('a stop keeps what has arrived', async () => {
  const hand = new AbortController();
  const onProgress = ({ receivedBytes }: { receivedBytes: number }) => receivedBytes > 0 && hand.abort();
  const answer = await download({ signal: hand.signal, onProgress });
  expect(answer).toMatchObject({ ok: false, reason: 'cancelled' });
  expect((await stat(part())).size).toBe((answer as { receivedBytes: number }).receivedBytes);
});

test('the disk must hold the rest and its headroom; a file that can not be written is no network fault', async () => {
  const measureFreeBytes = async () => CONTENT.length + HEADROOM - 1;
  expect(await download({ measureFreeBytes })).toMatchObject({ reason: 'insufficient-disk' });
  expect(ranges).toEqual([]);
  await writeFile(part(), CONTENT.subarray(0, 1));
  expect((await download({ measureFreeBytes })).ok).toBe(true);

  await rm(join(dir, 'model.bin'));
  await mkdir(part());
  expect(await download()).toMatchObject({ ok: false, reason: 'failed' });
});

test('older versions go, the files of others stay', async () => {
  for (const name of ['old.bin', 'old.bin.part', 'other.bin', 'model.bin'])
    await writeFile(join(dir, name), 'x');
  const state = await getModelState({
    manifest: { ...manifest, staleFileNames: ['old.bin', 'model.bin'] },
    dir,
  });
  expect(state).toMatchObject({ status: 'missing', reason: 'size-mismatch', sizeBytes: 1 });
  expect((await readdir(dir)).sort()).toEqual(['model.bin', 'other.bin']);
});
