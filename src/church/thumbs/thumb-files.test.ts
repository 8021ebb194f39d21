import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { link } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { portrait } from './testing/stand-ins.ts';
import { good, thumbFolder } from './testing/thumb-folder.ts';
import { createThumbExport, thumbFileBody } from './thumb-export.ts';

const png = await portrait();
const look = (id: string, doc: object = {}) => ({ id, name: id, doc, at: 1 });
const preacher = (photoId: string) => ({ id: 'p', role: '목사', name: '김', photoId, at: 1 });

/** Creates photos "photo-old-0" and so on, the oldest first. */
function fillPhotos(dir: string, count: number) {
  mkdirSync(dir, { recursive: true });
  for (let index = 0; index < count; index++) {
    const stem = join(dir, `photo-old-${String(index).padStart(2, '0')}`);
    for (const ending of ['.png', '.cut.png', '.cut.json']) writeFileSync(stem + ending, png);
    utimesSync(`${stem}.png`, index + 1, index + 1);
  }
}

test('beyond the newest sixty only photos in use stay, and all do while that is in doubt', async () => {
  const { files, cards, photosDir, inData } = thumbFolder();
  const oldOnes = () => readdirSync(photosDir).filter((name) => /old-0[0-4]/.test(name));
  fillPhotos(photosDir, 64);
  await good(cards.save({ id: 'card-0001', doc: { photos: { cutout: 'photo-old-02.cut' } } }));
  const kept = { looks: [look('a', { deep: ['photo-old-00'] })], preachers: [preacher('photo-old-01')] };
  await good(files.store({ action: 'set', ...kept }));

  for (const path of [inData('church-thumb', 'store.json'), inData('church-thumbs', 'index.json')]) {
    const whole = readFileSync(path);
    writeFileSync(path, '{');
    await good(files.photo({ bytes: png, kind: 'photo' }));
    expect(oldOnes()).toHaveLength(15);
    writeFileSync(path, whole);
  }
  await good(files.photo({ bytes: png, kind: 'bg' }));
  expect(new Set(oldOnes().map((name) => name.slice(10, 12)))).toEqual(new Set(['00', '01', '02']));
  expect(readdirSync(photosDir).filter((name) => /^\w+-[\w-]+\.png$/.test(name))).toHaveLength(63);
});

test('pictures are taken and read only where they may be', async () => {
  const { files, photosDir, inData } = thumbFolder({ isAllowedMarkPath: (path) => path.includes('mark') });
  const huge = Buffer.from(png);
  huge.writeUInt32BE(4097, 16);
  expect(await files.photo({ bytes: huge, kind: 'photo' })).toMatchObject({ reason: 'too-big' });
  expect(await files.photo({ bytes: 'text', kind: 'photo' })).toMatchObject({ reason: 'invalid' });
  expect(await files.photo({ bytes: png, kind: '../x' })).toMatchObject({ reason: 'invalid' });
  const { id } = await good(files.photo({ bytes: png, kind: 'photo' }));
  for (const name of ['secret.png', 'mark.png']) writeFileSync(inData(name), png);
  writeFileSync(inData('mark.txt'), 'no picture');
  symlinkSync(inData('secret.png'), join(photosDir, 'photo-link.png'));

  const cases: [Record<string, unknown>, string][] = [
    [{ id }, 'image/png'],
    [{ path: join(photosDir, `${id}.png`) }, 'image/png'],
    [{ path: inData('mark.png') }, 'image/png'],
    [{ id: 'photo-none' }, 'missing'],
    [{ id: '../../secret' }, 'invalid'],
    [{ path: join(photosDir, 'photo-link.png') }, 'invalid'],
    [{ path: inData('secret.png') }, 'invalid'],
    [{ path: `${inData('mark')}/../secret.png` }, 'invalid'],
    [{ path: inData('mark.txt') }, 'invalid'],
  ];
  for (const [request, expected] of cases) {
    const answer = await files.read(request);
    expect([request, answer.ok ? answer.mime : answer.reason]).toEqual([request, expected]);
  }
});

test("a still comes only from a project's own video, and a failed one leaves nothing", async () => {
  const { files, photosDir } = thumbFolder({ sourceAllowed: async (projectId) => projectId === 'mine' });
  const request = { projectId: 'mine', videoPath: resolve('assets/sample/ko-talk.mp4'), second: 1 };
  expect(await files.frame({ ...request, projectId: 'other' })).toMatchObject({ reason: 'invalid' });
  expect(await files.frame({ ...request, second: '1' })).toMatchObject({ reason: 'invalid' });
  expect(await files.frame({ ...request, second: 86_400 })).toMatchObject({ reason: 'failed' });
  const { id } = await good(files.frame(request));
  expect(readdirSync(photosDir)).toEqual([`${id}.png`]);
});

test('the store takes whole lists only, and keeps a broken file', async () => {
  const { files, inData } = thumbFolder();
  const set = (change: object) => files.store({ action: 'set', ...change });
  const cut = { ...preacher('photo-0001'), cutoutId: 'photo-0001.cut' };
  await good(set({ looks: [look('a'), look('b')], defaultLookId: 'a' }));
  for (const change of [
    { defaultLookId: 'c' },
    { looks: [look('a'), look('a')] },
    { looks: [look('a', { text: '가'.repeat(22_000) })] },
    { looks: Array.from({ length: 21 }, (_, index) => look(`n${index}`)) },
    { preachers: [preacher('photo-0001.cut')] },
  ]) {
    expect(await set(change)).toEqual({ ok: false, reason: 'invalid' });
  }
  await good(set({ preachers: [{ ...cut, box: { x: 0, y: 0, w: 2, h: 1 }, other: 1 }] }));
  expect(await set({ looks: [look('b')] })).toEqual({
    ok: true,
    looks: [look('b')],
    preachers: [cut],
    defaultLookId: null,
  });

  writeFileSync(inData('church-thumb', 'store.json'), '{"looks');
  await good(set({ looks: [] }));
  expect(readFileSync(inData('church-thumb', 'store.json.bak'), 'utf8')).toBe('{"looks');
  // Reading a folder fails like a file that another program holds. Empty lists would be sent back with the next look.
  rmSync(inData('church-thumb', 'store.json'));
  mkdirSync(inData('church-thumb', 'store.json'));
  expect(await files.store({ action: 'get' })).toEqual({ ok: false, reason: 'unreadable' });
});

test.each([
  [' ../:*? . ', '썸네일_유튜브'],
  [`${'가'.repeat(18)}. 나다라`, `썸네일_${'가'.repeat(18)}_유튜브`],
  ['은혜\ud800'.normalize('NFD'), '썸네일_은혜\ufffd_유튜브'],
])('the file name of %j', (title, body) => expect(thumbFileBody(title, 'wide')).toBe(body));

test.each([
  ['with hard links', link],
  ['without', () => Promise.reject(new Error('EPERM'))],
])('a save overwrites nothing, %s', async (_, hardLink) => {
  const dir = thumbFolder().inData();
  const { save, reveal } = createThumbExport({ exportDir: async () => dir, reveal() {}, hardLink });
  const foreign = join(dir, '썸네일_빛_유튜브.png');
  writeFileSync(foreign, 'theirs');
  const request = { title: '빛', format: 'png', files: [{ size: 'wide', bytes: png }] };
  const [first] = await Promise.all([good(save(request)), good(save(request))]);
  expect(readdirSync(dir).sort()).toEqual(
    [' (2)', ' (3)', ''].map((number) => `썸네일_빛_유튜브${number}.png`),
  );
  expect([readFileSync(foreign, 'utf8'), readFileSync(first.paths[0]!)]).toEqual(['theirs', png]);
  expect([(await reveal({ path: first.paths[0] })).ok, (await reveal({ path: foreign })).ok]).toEqual([
    true,
    false,
  ]);
  expect(await save({ ...request, format: 'jpg' })).toMatchObject({ reason: 'invalid' });
  expect(await save({ ...request, files: [...request.files, ...request.files] })).toMatchObject({
    reason: 'invalid',
  });
});

test('a save whose last file fails leaves none', async () => {
  const dir = thumbFolder().inData();
  // Makes every name for the square thumbnail fail.
  const hardLink: typeof link = (from, to) =>
    String(to).includes('정사각') ? Promise.reject({ code: 'EEXIST' }) : link(from, to);
  const { save } = createThumbExport({ exportDir: async () => dir, reveal() {}, hardLink });
  const files = ['wide', 'tall', 'square'].map((size) => ({ size, bytes: png }));
  expect(await save({ title: '', format: 'png', files })).toEqual({ ok: false, reason: 'write' });
  expect(readdirSync(dir)).toEqual([]);
});

test('the sweep takes only its own leftovers from before its start', async () => {
  const { files, photosDir, inData } = thumbFolder();
  const gone = [join(photosDir, '.frame-1.7.tmp.png'), inData('out', '.썸네일_쇼츠.7.0123456789ab.part')];
  const [fresh, foreign] = [join(photosDir, '.a.png.7.1.tmp'), inData('out', '.film.part')];
  for (const dir of [photosDir, inData('out')]) mkdirSync(dir, { recursive: true });
  for (const path of [...gone, fresh, foreign]) writeFileSync(path, '');
  for (const path of [...gone, foreign]) utimesSync(path, 1, 1);
  await files.sweepLeftovers(5000);
  expect([...gone, fresh, foreign].filter(existsSync)).toEqual([fresh, foreign]);
});
