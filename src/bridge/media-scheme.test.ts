/*
 * Sends requests to the media handler for real files in a temporary folder and checks the status,
 * headers and bytes of its answers. The handler is built before `dir` and `root` have values,
 * which works because its callbacks read them only when a request arrives, after `beforeAll` has
 * filled them. All tests share that handler, and with it one registry of open reads, as well as
 * the files. Order matters: the last test enlarges `made.mp4`, which the first test compares with
 * the original 1000 bytes.
 */
import { mkdir, mkdtemp, realpath, rm, symlink, truncate, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, normalize } from 'node:path';
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { MediaAnswer } from '#platform/types.ts';
import { isPosix } from '../../test/posix.ts';
import { createMediaProtocolHandler } from './media-scheme.ts';
import { createMediaProtocolUrl } from './media-url.ts';

let dir: string;
let root: string;
const made = new Set<string>();
/**
 * The pattern repeats every 251 bytes, so a slice taken from the wrong offset shows up as
 * different content: byte 300 is 49, while byte 0 is 0.
 */
const video = Buffer.from(Array.from({ length: 1000 }, (_, index) => index % 251));

const handle = createMediaProtocolHandler({
  // The third folder is never created. Its real path can't be resolved, and the resolver must pass
  // over it without failing the request.
  getRoots: () => [root, join(dir, 'other root'), join(dir, 'not made yet')],
  // Requests join `dir` and the name with a slash, whereas `made` holds paths from `join`, so the
  // path is normalized before the lookup.
  resolveGenerated: async (path) => (made.has(normalize(path)) ? path : null),
  playedColoursOf: async (path) =>
    path.endsWith('odd colours.mp4') ? { offset: 300, bytes: Buffer.from('other bytes') } : null,
  decorPath: () => null,
  emoji: {
    ensure: async (code) =>
      code === '1f600' ? { ok: true, path: join(root, 'a.png') } : { ok: false, reason: 'unknown-emoji' },
  },
});

function ask(url: string, range?: string, signal = new AbortController().signal): Promise<MediaAnswer> {
  return handle({ url, method: 'GET', headers: new Headers(range ? { range } : {}), signal });
}

const askFile = (path: string, range?: string) => ask(createMediaProtocolUrl(path), range);

async function bytesOf(answer: MediaAnswer): Promise<Buffer> {
  return answer.body instanceof Readable ? buffer(answer.body) : Buffer.from(answer.body ?? []);
}

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  dir = await realpath(await mkdtemp(join(tmpdir(), 'media-')));
  root = join(dir, 'root');
  // `root-2` begins with the name of an allowed folder, so comparing paths as plain text prefixes
  // would wrongly let it in.
  for (const name of ['root', 'root-2', 'other root', 'outside']) await mkdir(join(dir, name));
  for (const path of [
    "root/여름 영상 #1 100% 'a'.MP4",
    'root/a.avi',
    'root/a.png',
    'root/empty.mp4',
    'root-2/a.mp4',
    'other root/a.mp4',
    'outside/a.mp4',
    'outside/made.mp4',
    'outside/made.xml',
  ]) {
    await writeFile(join(dir, path), path.includes('empty') ? '' : video);
  }
  // By their own paths all three links are media inside `root`. Only their targets tell them
  // apart: outside the allowed folders, inside another allowed one, and a file of a refused type.
  await symlink(join(dir, 'outside/a.mp4'), join(root, 'leads out.mp4'));
  await symlink(join(dir, 'other root/a.mp4'), join(root, 'leads into another.mp4'));
  await symlink(join(root, 'a.avi'), join(root, 'hides its kind.mp4'));
  // The XML file is known to this run too, yet must be refused, because the handler also checks
  // the type of generated files.
  made.add(join(dir, 'outside/made.mp4')).add(join(dir, 'outside/made.xml'));
});
afterAll(() => rm(dir, { recursive: true }));

test('the page reads media of the allowed folders and of this run, and nothing else', async () => {
  const cases: [path: string, status: number][] = [
    ["root/여름 영상 #1 100% 'a'.MP4", 200],
    ['root/empty.mp4', 200],
    ['root/leads into another.mp4', 200],
    ['outside/made.mp4', 200],
    ['root/leads out.mp4', 403],
    ['root/hides its kind.mp4', 403],
    ['root/a.avi', 403],
    ['root/missing.mp4', 403],
    ['root/../outside/a.mp4', 403],
    ['root-2/a.mp4', 403],
    ['outside/made.xml', 403],
    ['root', 403],
  ];
  for (const [path, status] of cases) {
    const isLink = /leads|hides/.test(path);
    if (isLink && !isPosix) continue;
    // `join` would collapse the `..` of one case before the handler saw it.
    const answer = await askFile(`${dir}/${path}`);
    const body = await bytesOf(answer);
    expect(answer.status, path).toBe(status);
    if (status === 200 && !path.includes('empty')) expect(body.equals(video), path).toBe(true);
  }
  // The incomplete escape makes `decodeURIComponent` throw, and the handler turns that into a 500
  // answer instead of a rejected promise.
  expect((await ask('qx-media://local/%E0%A4%A')).status).toBe(500);
  expect((await askFile('/etc/passwd\0.mp4')).status).toBe(403);
});

test('ranges are served as the page engine needs them to seek', async () => {
  // An undefined content range means that the header can't be used and the whole file is sent with
  // status 200. Ends and suffixes beyond the file are cut to it: 300-5000 becomes 300-999, which
  // is 700 bytes.
  const cases: [range: string, contentRange: string | undefined, first: number, length: number][] = [
    ['bytes=0-', 'bytes 0-999/1000', 0, 1000],
    ['bytes=300-5000', 'bytes 300-999/1000', 300, 700],
    ['bytes=10-19', 'bytes 10-19/1000', 10, 10],
    ['bytes=-500', 'bytes 500-999/1000', 500, 500],
    ['bytes=-5000', 'bytes 0-999/1000', 0, 1000],
    ['bytes=2000-', undefined, 0, 1000],
    ['bytes=20-10', undefined, 0, 1000],
    ['bytes=0-1,5-6', undefined, 0, 1000],
    ['bytes=-', undefined, 0, 1000],
    ['bytes=-0', undefined, 0, 1000],
  ];
  for (const [range, contentRange, first, length] of cases) {
    const answer = await askFile(join(dir, 'other root/a.mp4'), range);
    expect([answer.status, answer.headers['Content-Range']], range).toEqual([
      contentRange ? 206 : 200,
      contentRange,
    ]);
    expect(answer.headers['Content-Length'], range).toBe(String(length));
    expect((await bytesOf(answer)).equals(video.subarray(first, first + length)), range).toBe(true);
  }

  // Some videos get other bytes than those in the file, whichever part of them is asked for.
  const played = Buffer.from(video);
  played.write('other bytes', 300);
  await writeFile(join(root, 'odd colours.mp4'), video);
  // The replacement covers bytes 300 to 310. These ranges contain it whole, start inside it, end
  // inside it after `other`, and start just behind it.
  for (const [start, end] of [
    [0, 999],
    [305, 999],
    [290, 304],
    [311, 400],
  ] as const) {
    const answer = await askFile(join(root, 'odd colours.mp4'), `bytes=${start}-${end}`);
    expect((await bytesOf(answer)).equals(played.subarray(start, end + 1)), `${start}`).toBe(true);
  }
});

test('pictures come whole unless they are huge', async () => {
  const small = await askFile(join(root, 'a.png'), 'bytes=0-9');
  expect([small.status, small.headers['Cache-Control']]).toEqual([200, 'no-cache']);
  await writeFile(join(root, 'huge.jpg'), '');
  // Extends the empty file to 40 MiB, above the 32 MiB up to which pictures are sent whole, so the
  // range is honoured here.
  await truncate(join(root, 'huge.jpg'), 40 * 1024 * 1024);
  const huge = await askFile(join(root, 'huge.jpg'), 'bytes=0-9');
  expect([huge.status, (await bytesOf(huge)).length]).toEqual([206, 10]);

  const emoji: [url: string, status: number][] = [
    ['qx-media://emoji/3d/72/1f600', 200],
    ['qx-media://emoji/3d/72/1f601', 404],
    ['qx-media://emoji/3d/512/1f600', 404],
    ['qx-media://emoji/flat/72/1f600', 404],
    ['qx-media://emoji/3d/72/1F600', 404],
  ];
  for (const [url, status] of emoji) expect((await ask(url)).status, url).toBe(status);
});

test('dropped and forgotten reads are closed', async () => {
  await truncate(join(dir, 'outside/made.mp4'), 50 * 1024 * 1024);
  const drop = new AbortController();
  const url = createMediaProtocolUrl(join(dir, 'outside/made.mp4'));
  const reads: Readable[] = [];
  // Nobody consumes these bodies, so they stay open. The registry allows four, and the fifth read
  // therefore destroys the first.
  for (let index = 0; index < 5; index++) {
    const answer = await ask(url, undefined, drop.signal);
    if (answer.body instanceof Readable) reads.push(answer.body);
  }
  expect(reads.map((read) => read.destroyed)).toEqual([true, false, false, false, false]);
  drop.abort();
  expect(reads.every((read) => read.destroyed)).toBe(true);
});
