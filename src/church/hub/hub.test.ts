import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { runProcess } from '#kit/process/run-process.ts';
import { createChurchAssets } from './assets/church-assets.ts';
import { installDeepLinkReceiver } from './deep-link.ts';
import { droppedPathOk } from './dropped-path.ts';
import { createChurchMarkCache, MARK_BUCKET_PATH } from './server/mark-cache.ts';
import { createTemplateSampleHandler } from './template-sample.ts';

const SHIPPED = resolve('assets/church');
let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'church-'));
});
afterEach(() => rmSync(root, { recursive: true }));

function put(name: string, content: unknown = 'picture'): string {
  const path = join(root, name);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content));
  return path;
}

const assetsOf = (isPackaged: boolean, shippedAssetsDir = join(root, 'app')) =>
  createChurchAssets({ userDataDir: join(root, 'data'), isPackaged, shippedAssetsDir, mediaUrl: String });

test('four backdrops and seven marks ship', async () => {
  const { backdrops, marks } = await assetsOf(false, SHIPPED).assetsAnswer();
  expect([backdrops.length, marks.length]).toEqual([4, 7]);
});

test('only the pictures of the edition pass, and an own mark is no background', () => {
  const { isAllowedPath, isAllowedMarkPath } = assetsOf(false);
  const backdrop = put('app/canvas-backgrounds/a.PNG');
  const ownMark = put(`data/church/mark-${'a'.repeat(64)}.png`);
  const link = join(dirname(backdrop), 'link.png');
  symlinkSync(put('secret.png'), link);
  expect([backdrop, put('app/thumb-art/lent-a.webp')].map(isAllowedPath)).toEqual([true, true]);
  expect([isAllowedPath(ownMark), isAllowedMarkPath(ownMark)]).toEqual([false, true]);
  const others = [
    link,
    `${dirname(backdrop)}/../canvas-backgrounds/a.PNG`,
    put('app/canvas-backgrounds/deep/a.png'),
    put('app/thumb-stickers/Fig.webp'),
    put('app/denomination-marks/labels.json'),
    put('data/church/other.png'),
  ];
  expect(others.filter(isAllowedMarkPath)).toEqual([]);
});

test('an installed application lists copies, and keeps them in step with each version', async () => {
  const index = (...items: object[]) => put('app/thumb-stickers/index.json', { items });
  const fig = { id: 'fig', label: ' 무화과 ', w: 2, h: 2 };
  const shipped = put('app/thumb-stickers/fig.webp', 'old');
  put('app/thumb-stickers/acorn.webp');
  index({ ...fig, w: 1.5 }, fig, { ...fig, label: '둘째' }, { ...fig, id: 'missing' });
  const copies = join(root, 'data/church-assets/thumb-stickers');
  const path = join(copies, 'fig.webp');
  const first = assetsOf(true);
  expect((await first.assetsAnswer()).stickers).toEqual([{ ...fig, label: '무화과', path, url: path }]);
  expect([path, shipped].map(first.isAllowedPath)).toEqual([true, false]);

  put('app/thumb-stickers/fig.webp', 'new');
  rmSync(join(dirname(shipped), 'acorn.webp'));
  writeFileSync(`${path}.1.2.part`, '');
  index(fig);
  await assetsOf(true).assetsAnswer();
  expect([readdirSync(copies), readFileSync(path, 'utf8')]).toEqual([['fig.webp', 'index.json'], 'new']);

  for (const name of readdirSync(dirname(shipped))) rmSync(join(dirname(shipped), name));
  expect((await assetsOf(true).assetsAnswer()).stickers).toHaveLength(1);
});

test('a mark is fetched once, only from its bucket, and a bad answer leaves the earlier copy', async () => {
  const origin = 'https://auth.test';
  const url = `${origin}${MARK_BUCKET_PATH}a.png`;
  const png = (bytes: number) => Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex')], bytes);
  let body = Buffer.from('<html>');
  const fetchImpl = vi.fn(async () => new Response(body));
  const newCache = () => createChurchMarkCache({ dir: root, supabaseUrl: origin, fetchImpl });
  const { save } = newCache();
  const foreign = [
    url.replace('auth', 'other'),
    url.replace('https', 'http'),
    url.replace('//', '//me@'),
    url.replace('a.png', '%2e%2e/a.png'),
    url.replace('a.png', '..%2Fa.png'),
  ];
  for (const address of foreign) expect(await save(address)).toBeNull();
  expect(fetchImpl).not.toHaveBeenCalled();

  expect(await save(url)).toBeNull();
  body = png(9);
  const [path, again] = await Promise.all([save(url), save(url)]);
  expect([again, fetchImpl.mock.calls.length]).toEqual([path, 2]);
  body = png(2 * 1024 * 1024 + 1);
  expect(await newCache().save(url)).toBe(path);
  expect(readFileSync(path!)).toEqual(png(9));
});

test('the template sample is made once, after a failure too, in the colours of its clip', async () => {
  const stale = put('church-template-sample/sample-v2.mp4');
  const runFfmpeg = vi.fn((args: readonly string[]) =>
    runProcess(
      'ffmpeg',
      args.map((arg) => (arg === '30' ? '0.2' : arg)),
    ),
  );
  runFfmpeg.mockRejectedValueOnce(new Error('no room'));
  const ask = createTemplateSampleHandler({
    userDataDir: root,
    shippedAssetsDir: SHIPPED,
    runFfmpeg,
    mediaUrl: String,
  });
  expect(await ask()).toEqual({ ok: false });
  const [made] = await Promise.all([ask(), ask()]);
  if (!made.ok) throw new Error('no sample');
  expect([runFfmpeg.mock.calls.length, existsSync(stale)]).toEqual([3, false]);

  const told = execFileSync('ffprobe', ['-v', 'error', '-show_streams', made.path], { encoding: 'utf8' });
  for (const line of ['color_space=bt709', 'color_primaries=bt709', 'codec_type=audio'])
    expect(told).toContain(line);
  const wallOf = (path: string) => [
    ...execFileSync('ffmpeg', [
      '-v',
      'error',
      '-i',
      path,
      ...'-vf crop=16:16:20:400,format=rgb24,scale=1:1 -frames:v 1 -f rawvideo -'.split(' '),
    ]),
  ];
  const wanted = wallOf(join(SHIPPED, 'template-sample/pulpit.mp4'));
  expect(Math.max(...wallOf(made.path).map((value, at) => Math.abs(value - wanted[at]!)))).toBeLessThan(4);
});

test('a dropped path names a file with content, and no link', async () => {
  const file = put('a.mp4');
  symlinkSync(file, join(root, 'link.mp4'));
  const others = [
    join(root, 'link.mp4'),
    put('empty.mp4', ''),
    root,
    `${root}/x/../a.mp4`,
    'package.json',
    `${file}\0`,
    7,
  ];
  expect(await Promise.all([file, ...others].map(droppedPathOk))).toEqual([true, ...others.map(() => false)]);
});

const [EARLIER, ID] = ['11111111-1111-4111-8111-111111111111', '3f2b8c1e-5a47-4d09-9c61-0b7e2d4a8f13'];

test.each([
  [`CHURCH://open/?from=mail&sermon=${ID.toUpperCase()}#top`, true, ID],
  ['church://open', true, EARLIER],
  [`church://open?sermon=${ID}&sermon=${ID}`, true, EARLIER],
  [`church://open#?sermon=${ID}`, true, EARLIER],
  ['church://open?sermon=abc', true, EARLIER],
  [`church://Open?sermon=${ID}`, false, EARLIER],
  [`church://open/x?sermon=${ID}`, false, EARLIER],
  [`other://open?sermon=${ID}`, false, EARLIER],
])('the link %s', (link, shows, sermon) => {
  const [on, registerHandle, showWindow] = [vi.fn(), vi.fn(), vi.fn()];
  const canShowWindow = vi.fn(() => true).mockReturnValueOnce(false);
  installDeepLinkReceiver({ app: { on }, scheme: 'church', registerHandle, canShowWindow, showWindow });
  for (const each of [`church://open?sermon=${EARLIER}`, link]) on.mock.calls[0]![1](each);
  expect([showWindow.mock.calls.length, registerHandle.mock.calls[0]![1]()]).toEqual([Number(shows), sermon]);
});
