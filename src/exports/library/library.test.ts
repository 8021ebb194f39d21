import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { quickFingerprint } from '#kit/quick-fingerprint.ts';
import { posixTest } from '../../../test/posix.ts';
import { createExportLibraryStore, LIBRARY_MAX } from './export-library-store.ts';
import { fileStateOf, scanFolder } from './files.ts';
import { cleanMeta, libraryView } from './rows.ts';
import { createLibraryThumbs } from './thumbs.ts';

let root = '';
const at = (...path: string[]) => join(root, ...path);
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'export-library-'));
  mkdirSync(at('work'));
});
afterEach(() => rmSync(root, { recursive: true }));

/** `stored` contains the entries of the file. New ones get the ids r1, r2 and so on. */
function open(stored?: object[]) {
  if (stored) writeFileSync(at('list.json'), JSON.stringify({ version: 1, entries: stored }));
  let [ids, time] = [0, Date.UTC(2026, 0)];
  const store = createExportLibraryStore({
    filePath: at('list.json'),
    excludeRoots: () => [at('work')],
    randomId: () => `r${++ids}`,
    now: () => ++time,
  });
  return { ...store, view: async () => libraryView((await store.snapshot()).entries) };
}
const meta = { projectId: 'p', clipId: 'c' };
const print = (digit: string) => `1:${digit.repeat(64)}`;
const storedRow = (id: string, more?: object) => ({
  id,
  path: at(`${id}.mp4`),
  size: 1,
  doneAt: '2025-01-01',
  origin: 'export',
  ...more,
});

test('the films of a clip are its versions: hidden together, back together, and one path has one owner', async () => {
  const library = open();
  for (const name of ['a', 'b', 'b']) await library.record({ path: at(`${name}.mp4`), meta });
  await library.importFile({ path: at('old.MP4'), modifiedAt: '2020-01-01' });
  await library.hide('r1');
  expect(await library.view()).toMatchObject([
    { id: 'r3', version: 3, versions: 3, latest: true, hidden: true, overwritten: false },
    { id: 'r2', latest: false, hidden: true, overwritten: true },
    { id: 'r1', version: 1, hidden: true, overwritten: false },
    { id: 'r4', title: 'old', origin: 'import', latest: true, hidden: false },
  ]);
  expect(await library.importFile({ path: at('b.mp4') })).toMatchObject({ known: true, entry: { id: 'r3' } });
  expect((await library.view()).filter(({ hidden }) => hidden)).toEqual([]);
  await library.moved(at('a.mp4'), at('old.MP4'));
  expect(await library.byId('r4')).toMatchObject({ overwritten: true });

  const share = { id: 'a'.repeat(16), url: 'https://example.test/a', expiresAt: '2027-01-01T00:00:00.000Z' };
  expect(await library.setShare('r1', { ...share, url: 'javascript:1' })).toEqual({ ok: false });
  await library.setShare('r1', share);
  expect(await library.byId('r1')).toMatchObject({ share });
  await library.clearShare(share.id);
  expect(await library.byId('r1')).not.toHaveProperty('share');
});

test('a file that is found again keeps its first fingerprint, and takes no other row’s path', async () => {
  const library = open([storedRow('a', { fingerprint: print('a'), width: 720 }), storedRow('b')]);
  const relink = (name: string, digit: string) =>
    library.relink('a', { path: at(name), fingerprint: print(digit) });
  expect(await relink('b.mp4', 'a')).toEqual({ ok: false, reason: 'taken' });
  expect(await relink('c.mp4', 'c')).toMatchObject({
    entry: { differs: true, fingerprint: print('a'), width: 720 },
  });
  expect(await relink('d.mp4', 'a')).toMatchObject({ entry: { differs: false } });
});

test('a full list drops rows of overwritten files, then its oldest, never the new one; rows that can’t be trusted go without a fuss', async () => {
  const rows = Array.from({ length: LIBRARY_MAX }, (_, place) =>
    storedRow(`s${place}`, { 5: { doneAt: '2024-01-01' }, 7: { overwritten: true } }[place]),
  );
  const faults = [
    { projectId: 5 },
    { path: 'relative.mp4' },
    { size: -1 },
    { fingerprint: 'x' },
    { title: 1 },
    { doneAt: 'x' },
  ];
  const library = open([...rows, ...faults.map((fault) => storedRow('bad', fault))]);
  await library.importFile({ path: at('old.mp4'), modifiedAt: '2000-01-01' });
  const lacking = async () => {
    const kept = (await library.snapshot()).entries.map(({ id }) => id);
    return [...rows.map(({ id }) => id), 'r1', 'r2'].filter((id) => !kept.includes(id));
  };
  expect(await lacking()).toEqual(['s7', 'r2']);
  await library.importFile({ path: at('older.mp4'), modifiedAt: '1999-01-01' });
  expect(await lacking()).toEqual(['s7', 'r1']);
});

test('a list that merely can’t be read is never replaced', async () => {
  mkdirSync(at('list.json'));
  await expect(open().record({ path: at('a.mp4') })).rejects.toThrow();
  expect(readdirSync(root)).toEqual(['list.json', 'work']);
});

posixTest('work folders stay out also through a link, and a scan finds only plain films', async () => {
  symlinkSync(at('work'), at('link'));
  for (const name of ['나.mp4', '가.MP4', '.a.mp4', 'a.mov', 'work/a.mp4']) writeFileSync(at(name), 'film');
  writeFileSync(at('empty.mp4'), '');
  mkdirSync(at('folder.mp4'));
  expect(await open().record({ path: at('link', 'a.mp4') })).toEqual({ ok: false, reason: 'skipped' });
  const scan = (folder: string) =>
    scanFolder({ folder, known: new Set([at('나.mp4')]), excludeRoots: [at('work')] });
  expect((await scan(at('link'))).candidates).toEqual([]);
  expect((await scan(root)).candidates).toMatchObject([
    { name: '가.MP4', known: false },
    { name: '나.mp4', known: true },
  ]);
  const paths = [at('나.mp4'), at('folder.mp4'), '/Volumes/No such disk/a.mp4'];
  expect(await Promise.all(paths.map(fileStateOf))).toEqual(['ok', 'gone', 'unmounted']);
});

test('only known fields of the page’s record are kept', () => {
  const sent = {
    clipId: '../x',
    language: 'Korean',
    credit: '  ',
    digest: 'XYZ',
    scratchAi: true,
    stockPaths: ['/a', 'b', '/a'],
    aiMarks: ['user:a', 'user:../a', 'a'],
    aiKinds: ['music', 'image', 'image', 'robot'],
  };
  expect(cleanMeta(sent)).toEqual({
    ...cleanMeta(null),
    stockPaths: ['/a'],
    aiMarks: ['user:a'],
    aiKinds: ['image', 'music'],
  });
});

test('a long file’s fingerprint is that of its two ends', async () => {
  const [head, middle, tail] = [1, 2, 3].map((byte) => Buffer.alloc(1024 * 1024, byte));
  writeFileSync(at('a'), Buffer.concat([head!, middle!, tail!]));
  expect(await quickFingerprint(at('a'))).toBe(
    `3145728:${createHash('sha256').update(head!).update(tail!).digest('hex')}`,
  );
});

test('a thumbnail waits for exports, is made once, and replaces only its own row’s older ones', async () => {
  let looks = 0;
  const ffmpeg = vi.fn(async (args: string[]) => {
    expect(looks).toBeGreaterThan(5);
    // There is no frame at 0.8 s, because the film is shorter.
    writeFileSync(args.at(-1)!, args.includes('0.8') ? '' : 'picture');
  });
  const thumbs = createLibraryThumbs({
    dir: at('work'),
    ffmpeg,
    isExporting: () => ++looks <= 5,
    log() {},
    waitMs: 1,
  });
  const others = ['a-b-1-10.jpg', 'notes.txt'];
  for (const name of [...others, 'a-1-1.jpg', 'a-b-1-9.jpg', 'gone-1-1.jpg', 'a.0123abcd.part.jpg'])
    writeFileSync(at('work', name), 'old');
  writeFileSync(at('a.mp4'), 'film');
  const ask = () => thumbs.libraryThumbFor(at('a.mp4'), 'a');
  const paths = [...(await Promise.all([ask(), ask()])), await ask()];
  expect(new Set(paths).size).toBe(1);
  expect(ffmpeg).toHaveBeenCalledTimes(2);
  await thumbs.sweepLibraryThumbsOnce([{ id: 'a' }, { id: 'a-b' }]);
  expect(readdirSync(at('work'))).toEqual([expect.stringMatching(/^a-4-\d+\.jpg$/), ...others]);
});
