import {
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  realpathSync,
  rmSync,
  symlinkSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createSourceActivity } from './source-activity.ts';
import { usageFinder } from './source-names.ts';
import { createSourceStore, trashSources } from './source-store.ts';

let userDataDir: string;
let dir: string;
let now: number;
const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
beforeEach(() => {
  warn.mockClear();
  now = Date.now();
  userDataDir = realpathSync(mkdtempSync(join(tmpdir(), 'clean-')));
  dir = join(userDataDir, 'shorts-source-media');
  mkdirSync(join(dir, '.source-cache'), { recursive: true });
  mkdirSync(join(userDataDir, 'projects'));
});
afterEach(() => rmSync(userDataDir, { recursive: true }));

const nameOf = (digit: string) => `${digit.repeat(64)}-100.mp4`;
const [a, b, c] = [nameOf('a'), nameOf('b'), nameOf('c')] as [string, string, string];
const put = (...names: string[]) => {
  for (const name of names) writeFileSync(join(dir, name), name);
};
function project(id: string, text: string | object): void {
  const folder = join(userDataDir, 'projects', `${id}.tessaline`);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'project.json'), typeof text === 'string' ? text : JSON.stringify(text));
}
function open() {
  const activity = createSourceActivity(dir, () => now);
  const store = createSourceStore({
    sourceMediaDir: dir,
    userDataDir,
    projectsDir: join(userDataDir, 'projects'),
    refFiles: [join(userDataDir, 'keep.json')],
    isRecent: activity.isRecent,
  });
  const clean = (names: string[], held: string[] = [], isBusy = () => false) =>
    store.clean(names, held, isBusy, unlinkSync);
  return { activity, store, clean };
}

test('a name is found however a project writes it', () => {
  const korean = 'scratch-가나 #1.mp4';
  const digits = 'https://x/1-2-3-44.mp4 '.repeat(20);
  const found: [name: string, text: string][] = [
    [a, JSON.stringify({ path: `C:\\data\\${a}` })],
    [a, `${digits}${a.toUpperCase()}${digits}`],
    [korean, JSON.stringify({ playbackUrl: `qx-media://local/${encodeURIComponent(`/d/${korean}`)}` })],
    [korean, JSON.stringify({ path: korean.normalize('NFD') })],
    [korean, encodeURI(korean.normalize('NFD'))],
    [korean, `{"path":"scratch-\\uac00\\ub098 #1.mp4"}`],
  ];
  for (const [name, text] of found) expect(usageFinder(text)(name), text).toBe(true);
  expect(usageFinder(`${digits}${a}`)(b)).toBe(false);
  expect(usageFinder('x-1.mp4')(b)).toBe(false);
});

test('the list tells who uses a copy, by which name, and why it must stay', async () => {
  put(a, b, c, nameOf('d'), 'scratch-x.mp4', 'notes.txt', `${a}.silence.json`, '.incoming-1.part');
  symlinkSync(join(dir, a), join(dir, 'link.mp4'));
  project('one', { name: '첫 작업', source: { path: `/x/${a}`, name: '강의.mp4' } });
  project('two', { source: {}, angles: [{ path: `D:\\${a}`, name: '옆.mp4' }] });
  writeFileSync(join(userDataDir, 'keep.json'), JSON.stringify({ look: { intro: a } }));
  writeFileSync(
    join(dir, '.source-cache', '1.json'),
    JSON.stringify({ fileName: `/x/${b}`, originalName: 'B' }),
  );
  const { store, activity } = open();
  activity.noteSourceHandedOut(join(dir, b));

  const { items, ...rest } = await store.list(null, [`{"path":"${c}"}`]);
  expect(rest).toMatchObject({ unsure: false, reason: null });
  expect(items.map(({ file, label, users, projects, keep }) => [file, label, users, projects, keep])).toEqual(
    [
      [b, 'B', 0, [], 'recent'],
      [c, null, 0, [], 'held'],
      [nameOf('d'), null, 0, [], null],
      ['scratch-x.mp4', null, 0, [], null],
      [a, expect.any(String), 3, expect.arrayContaining(['첫 작업', 'two']), 'used'],
    ],
  );
  expect(store.summary().count).toBe(5);
  expect(store.mentionedIn(`${c} and ${a}`)).toEqual([a, c]);
  expect((await store.list([a, 'other'], [])).items).toHaveLength(1);
  expect((await store.list([], [])).items).toEqual([]);

  // A copy that no project uses may be deleted after ten minutes.
  now += 10 * 60_000 - 1;
  expect((await store.list([b], [])).items[0]?.keep).toBe('recent');
  now += 1;
  expect((await store.list([b], [])).items[0]?.keep).toBeNull();
});

test('cleaning removes what nobody uses, with all that belongs to it', async () => {
  put(a, b, c, `${b}.silence.json`, `${b}.levels.json`, 'notes.txt');
  const entry = join(dir, '.source-cache', '1.json');
  writeFileSync(entry, JSON.stringify({ fileName: b }));
  project('one', { source: { path: a } });
  const answer = await open().clean([b, a, b.toUpperCase(), 'notes.txt', '../x.mp4', c, b], [c]);
  expect(answer).toEqual({
    ok: true,
    removed: [b],
    freedBytes: b.length,
    unsure: false,
    reason: null,
    kept: [a, b.toUpperCase(), 'notes.txt', '../x.mp4', c],
  });
  expect(readdirSync(dir).sort()).toEqual(['.source-cache', a, c, 'notes.txt'].sort());
  expect(existsSync(entry)).toBe(false);
});

test('in any doubt nothing is removed', async () => {
  put(a);
  const kept = (reason: string) => ({
    ok: true,
    removed: [],
    kept: [a],
    freedBytes: 0,
    unsure: true,
    reason,
  });
  const { clean, store } = open();
  project('broken', '{"source":');
  expect(await clean([a])).toEqual(kept('corrupt:broken.tessaline'));
  expect((await store.list(null, [])).items[0]?.keep).toBe('unsure');
  rmSync(join(userDataDir, 'projects', 'broken.tessaline', 'project.json'));
  expect(await clean([a])).toEqual(kept('unreadable:broken.tessaline'));
  rmSync(join(userDataDir, 'projects', 'broken.tessaline'), { recursive: true });
  mkdirSync(join(userDataDir, 'keep.json'));
  expect(await clean([a])).toEqual(kept('unreadable:keep.json'));
  rmSync(join(userDataDir, 'keep.json'), { recursive: true });
  expect(await clean([a], ['x'.repeat(2 ** 25), 'x'])).toEqual(kept('held-too-large'));

  // A video that is being imported during the search may be the one that would be deleted.
  const { activity } = open();
  const isBusy = activity.watchSources();
  const cleaning = clean([a], [], isBusy);
  await activity.sourceWrite(() => {});
  expect(await cleaning).toEqual(kept('busy'));

  rmSync(join(userDataDir, 'projects'), { recursive: true });
  expect(await clean([a])).toEqual(kept('projects-missing'));
  const elsewhere = `${userDataDir}-elsewhere`;
  mkdirSync(elsewhere);
  linkSync(join(dir, a), join(elsewhere, a));
  rmSync(dir, { recursive: true });
  symlinkSync(elsewhere, dir);
  expect(await clean([a])).toEqual(kept('outside-user-data'));
  expect(existsSync(join(elsewhere, a))).toBe(true);
  rmSync(elsewhere, { recursive: true });
});

test('when the trash refuses, every copy returns, and none over one that was taken again', async () => {
  put(a, b, c);
  const { store } = open();
  const clean = (trash: (path: string) => Promise<void>, ...names: string[]) =>
    trashSources((remove) => store.clean(names, [], () => false, remove), dir, trash);

  const trash = vi.fn(async (path: string) => rmSync(path, { recursive: true }));
  expect(await clean(trash, a)).toMatchObject({ ok: true, removed: [a] });
  expect(await clean(trash, 'gone.mp4')).toMatchObject({ ok: true, removed: [] });
  expect(trash).toHaveBeenCalledOnce();

  const refused = await clean(
    async () => {
      writeFileSync(join(dir, b), 'taken again');
      throw new Error('no trash');
    },
    b,
    c,
  );
  const [staging] = readdirSync(dir).filter((name) => name.startsWith('.source-trash-'));
  expect(refused).toEqual({ ok: false, reason: 'trash-failed', recoveryPath: join(dir, staging!) });
  expect(readdirSync(join(dir, staging!))).toEqual([b]);
  expect(readdirSync(dir)).toContain(c);
});

test('what unfinished work needs stays, and so does everything while it cannot tell', async () => {
  put(a, b);
  const { store, clean } = open();
  store.users.set('work', () => Promise.reject(new Error('unreadable')));
  expect(await clean([a, b])).toMatchObject({ removed: [], reason: 'unreadable:work' });
  store.users.set('work', async () => [join(dir, a)]);
  expect(await clean([a, b])).toMatchObject({ removed: [b], kept: [a] });
});
